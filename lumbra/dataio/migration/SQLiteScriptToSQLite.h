#pragma once

#include "lumbra/core/files/Encoding.h"
#include "lumbra/dataio/migration/DataMigration.h"

class QIODevice;
class TDLSQLiteDatabase;
class TStatementList;

struct TSQLiteScriptToSQLiteOptions : TDataMigrationOptions {
    /// Must be set.
    std::optional<TEncoding> Encoding;
};

/// Runs a script of any size from a stream on an open SQLite database, holding little more than one statement.
/// A transaction or savepoint that the script leaves open is rolled back, and is an error at the script's end.
class TSQLiteScriptToSQLite : public TDataMigrationService {
public:
    TSQLiteScriptToSQLiteOptions& GetOptions() { return FOptions; }
    TClass SourceClass() const override;
    TClass DestClass() const override;
    void InitGlobalOptions() override { FOptions.UseTransaction = true; }
    void Execute() override;

private:
    QIODevice& SourceStream() const;
    TDLSQLiteDatabase& DestDatabase() const;
    void ExecuteScript(bool mayInterrupt);
    void ExecuteStatements(TStatementList statements);

    TSQLiteScriptToSQLiteOptions FOptions;
};
