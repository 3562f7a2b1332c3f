#pragma once

#include "lumbra/dataio/migration/SQLiteScriptToSQLite.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteDb.h"
#include "lumbra/dataio/migration/SQLiteToSQLiteScript.h"
#include "lumbra/schema/model/Metadata.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QBuffer>

/// A file that the shell has filled, or a copy of another, open and with its model.
class TSourceDatabase : public TTestDatabase {
public:
    explicit TSourceDatabase(const QString& script, const QString& copyOf = {});

    /// Objects that the grammar doesn't know are in it all the same.
    void RefreshModel();

    TDLSQLiteMetadata Model;
};

/// Keeps what a service reports: its log, then "complete", "aborted" or "error: …".
struct TReport {
    void Observe(TDataMigrationService& service);

    QStringList Lines;
};

/// The transfer of all objects, ready to be adjusted and executed.
struct TCopy : TSQLiteToSQLiteDb, TReport {
    TCopy(TSourceDatabase& source, TTestDatabase& dest);
    TObjectOption& Option(const QString& name);
    void Untick(const QStringList& names);
};

/// With comments.
struct TExport : TSQLiteToSQLiteScript, TReport {
    TExport(TSourceDatabase& source, QIODevice& stream, const TEncoding& encoding = TEncoding::UTF8());
};

struct TImport : TSQLiteScriptToSQLite, TReport {
    TImport(const QByteArray& script, TTestDatabase& dest, const TEncoding& encoding = TEncoding::UTF8());

    QBuffer Stream;
};

QByteArray ExportScript(TSourceDatabase& source, const TEncoding& encoding = TEncoding::UTF8());
/// As the shell sees the file: the schema's texts, and the row id, type and bytes of every value.
QStringList ContentOf(const TTestDatabase& database);
/// Compares what ContentOf gave, and shows only the first difference.
testing::AssertionResult IsSameContent(const QStringList& actual, const QStringList& expected);
