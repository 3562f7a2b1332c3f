#pragma once

#include <QFlags>
#include <QStringList>

#include <vector>

class TDLSQLiteDatabase;

enum TPragmaType { ptBoolean, ptEnum, ptInteger, ptString, ptList };
enum TPragmaFlag { pfRead = 1, pfWrite = 2 };
Q_DECLARE_FLAGS(TPragmaFlags, TPragmaFlag)
Q_DECLARE_OPERATORS_FOR_FLAGS(TPragmaFlags)
enum TPragmaCategory { pcLibrary, pcDatabase };

/// One pragma that the program shows and edits. It holds no value: every read asks SQLite.
/// Its connection owns it. An empty schema name means the connection's default.
class TSQLitePragmaOption {
public:
    TSQLitePragmaOption(TDLSQLiteDatabase& database, QString name, TPragmaFlags flags, TPragmaCategory category,
                        TPragmaType type, QStringList values);

    const QString& GetName() const { return FName; }
    TPragmaFlags GetFlags() const { return FFlags; }
    TPragmaType GetPragmaType() const { return FPragmaType; }
    TPragmaCategory GetPragmaCategory() const { return FPragmaCategory; }
    /// The allowed values in SQLite's numbering; empty where any value will do.
    const QStringList& GetValues() const { return FValues; }

    /// A number that stands for an allowed value reads as that value.
    QString GetValue(const QString& schema = {}) const;
    void SetValue(const QString& schema, const QString& value) const;

private:
    QString PragmaSQL(const QString& schema) const;
    QString GetListValue(const QString& schema) const;

    TDLSQLiteDatabase& FDatabase;
    QString FName;
    TPragmaFlags FFlags;
    TPragmaCategory FPragmaCategory;
    TPragmaType FPragmaType;
    QStringList FValues;
};

/// Those of the table, in its order.
QStringList PragmaNames();

/// The fixed table of a connection's pragmas, in the order of their names.
class TSQLitePragmaOptions {
public:
    explicit TSQLitePragmaOptions(TDLSQLiteDatabase& database);

    int Count() const { return int(FItems.size()); }
    const TSQLitePragmaOption* GetItems(int index) const;
    /// Null for a name that is not in the table.
    const TSQLitePragmaOption* GetByName(const QString& name) const;

private:
    std::vector<TSQLitePragmaOption> FItems;
};
