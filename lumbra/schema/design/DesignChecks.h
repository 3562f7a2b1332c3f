#pragma once

#include "lumbra/schema/design/DesignChange.h"
#include "lumbra/sqlite/ConfigScope.h"

#include <QHash>

class TDDLInternalCache;
class TDLSQLiteDatabase;

// Each check is made before a change and verified after it, inside its transaction. Only what the change itself has
// broken raises EDesignRefused: a database that had faults before can still be designed. They ask SQLite, never
// the model, which knows nothing of what did not parse.

/// The other tables that have a foreign key to this one.
QList<TQualifiedName> FindChildTables(TDLSQLiteDatabase& database, const TDDLInternalCache& schema,
                                      const TQualifiedName& parent);

/// Verifies that no foreign key of these children or of the table itself still has the table's former name. Before
/// 3.26 SQLite carries a new name into them only while foreign_keys is on, and building a table needs them off.
void CheckReferencesFollow(TDLSQLiteDatabase& database, const TDesignChange& change,
                           const QList<TQualifiedName>& children);

/// The foreign keys of a table, and those of its children.
/// It reads all their rows, so it is worth making only where a table is built anew.
class TForeignKeyCheck {
public:
    TForeignKeyCheck(TDLSQLiteDatabase& database, const TDesignChange& change, QList<TQualifiedName> children);
    void Verify() const;

private:
    struct TFindings {
        /// A key that fits no key of its parent, after which SQLite counts nothing.
        QString Mismatch;
        /// By the parent's name in small letters; none for the designed table, whose name may change.
        QHash<QString, qint64> Violations;
        qint64 ViolationsOfDesigned = 0;
    };

    TFindings Examine(const TQualifiedName& table, const QString& designedName) const;
    bool HasRowsUnderImpliedKey(const TQualifiedName& child) const;
    static void Compare(const TQualifiedName& table, const TFindings& before, const TFindings& after);

    TDLSQLiteDatabase& FDatabase;
    TQualifiedName FName;
    QList<TQualifiedName> FChildren;
    /// The columns of the former primary key, under their new names.
    QStringList FFormerKey;
    TFindings FOwnBefore;
    QList<TFindings> FChildrenBefore;
};

/// The views, triggers and full-text indexes that may use an object. SQLite lets them break in silence when a column
/// or a view goes, and from then on every statement that reaches them fails.
class TDependantsCheck {
public:
    TDependantsCheck(TDLSQLiteDatabase& database, const TDDLInternalCache& schema, const TDesignChange& change);
    void Verify() const;

private:
    struct TDependant {
        TQualifiedName Name;
        bool IsVirtual = false;
        bool IsDesigned = false;
        /// One for each way of using it; empty where that works.
        QStringList Faults = {};
    };

    QStringList Examine(const TDependant& dependant) const;

    TDLSQLiteDatabase& FDatabase;
    QList<TDependant> FDependants;
};

/// The full-text indexes whose content stands in a table or view. Such an index knows nothing of a change there:
/// with other row ids or texts it finds the wrong rows, and the next deletion damages it.
/// The check reads the whole content twice, but only for a change that can touch it.
class TFullTextCheck {
public:
    TFullTextCheck(TDLSQLiteDatabase& database, const TDDLInternalCache& schema, const TDesignChange& change);
    void Verify() const;

private:
    /// None for content that cannot be read.
    std::optional<size_t> HashContent(const TQualifiedName& index) const;

    TDLSQLiteDatabase& FDatabase;
    QList<std::pair<TQualifiedName, size_t>> FHashes;
};

/// For a virtual table, whose shadow tables take along the indexes and triggers that somebody has put on them.
void CheckAttachmentsAreKept(TDLSQLiteDatabase& database, const TDDLInternalCache& before, const QString& tableName);

/// Refuses a text that holds more than one statement. A ";" that was typed into an expression must not begin one of its
/// own, least of all a COMMIT, nor may whatever a crafted file has stored behind a trigger run.
void ExecuteOne(TDLSQLiteDatabase& database, const QString& sql);

/// While it lives, a name in double quotes that is no column is an error instead of a text.
/// No ALTER TABLE may run meanwhile: it would stumble over every such text in the schema.
class TNoQuotedStrings : private TConfigScope {
public:
    enum class TWhere { Definitions, Queries };

    TNoQuotedStrings(TDLSQLiteDatabase& database, TWhere where);
};
