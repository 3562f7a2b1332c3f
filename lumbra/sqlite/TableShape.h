#pragma once

#include <QList>
#include <QStringList>

class TDLSQLiteDatabase;

/// The columns and the key of a table or view, as SQLite itself reports them. It never comes from parsing
/// the CREATE text, so it is right for any syntax that the library knows. All names are bare.
struct TTableShape {
    struct TColumn {
        QString Name;
        QString DeclaredType;
        /// The SQL text of the default.
        QString DefaultValue;
        bool NotNull = false;
        bool Generated = false;
    };

    struct TKeyColumn {
        bool operator==(const TKeyColumn&) const = default;

        QString Name;
        /// Empty for a key that is the row id.
        QString Collation = {};
        bool Descending = false;
    };

    QList<TColumn> Columns;
    QList<TKeyColumn> PrimaryKey;
    /// Empty without a primary key, and for an INTEGER PRIMARY KEY, which is the row id and has no index.
    QString PrimaryIndexName;
    /// The names of the row id that no column has taken; none unless this is an ordinary table with row ids.
    QStringList RowIDNames;
    /// The columns that are a foreign key of their own.
    QStringList References;
    bool WithoutRowID = false;

    /// Null when there is none.
    const TColumn* FindColumn(const QString& name) const;
    QStringList PrimaryKeyNames() const;
    /// None for a key that is the row id.
    QStringList PrimaryKeyCollations() const;
    bool HasIntegerKey() const { return PrimaryKey.size() == 1 && PrimaryIndexName.isEmpty(); }
    bool HasGeneratedColumns() const;
    bool IsRowIDName(const QString& name) const;
    /// Writing this column changes the row id.
    bool HoldsRowID(const QString& name) const;
    bool IsReference(const QString& name) const;
};

/// Has no columns when there is no such table or view.
TTableShape ReadTableShape(TDLSQLiteDatabase& database, const QString& schema, const QString& name);

/// Only the columns, at the price of a single pragma.
QList<TTableShape::TColumn> ReadTableColumns(TDLSQLiteDatabase& database, const QString& schema, const QString& name);
/// `pragma <schema>.<pragma>(<argument>)` from bare names.
QString SchemaPragmaSQL(const QString& schema, const char* pragma, const QString& argument);
