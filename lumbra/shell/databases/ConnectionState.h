#pragma once

// What it takes to open a database again the way it was. Plain values, which outlive connection and library.

#include <QByteArray>
#include <QList>
#include <QStringList>

inline const QString MemoryDatabaseName = QStringLiteral(":memory:");

struct TDatabaseFile {
    QString FileName;
    /// For an attached file the name of its schema.
    QString Alias = {};
    /// Empty for none.
    QByteArray Key = {};
};

struct TExtensionFile {
    QString FileName;
    /// Empty for the library's default.
    QString EntryPoint;

    bool operator==(const TExtensionFile& other) const;
};

/// What a connection loses when it closes. Automatic extensions are the driver's, and not among them.
struct TConnectionExtras {
    QList<TExtensionFile> Extensions;
    QList<TDatabaseFile> Attached;
};

struct TConnectionState {
    TDatabaseFile File;
    bool ReadOnly = false;
    /// Of the query builder.
    QString Layout = {};
    TConnectionExtras Extras = {};
};

class TDLSQLiteDatabase;
class TDLSQLiteDatabaseExt;

/// The names of all schemas but "main" and "temp".
QStringList AttachedSchemaNames(const TDLSQLiteDatabase& database);
/// Of a closed connection none.
TConnectionExtras ExtrasOf(TDLSQLiteDatabaseExt& database);
