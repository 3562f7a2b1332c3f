#pragma once

#include "lumbra/dataio/migration/SQLiteToSQLite.h"
#include "lumbra/dataio/migration/ScriptWriter.h"

/// With UseTransaction the script begins and commits one.
struct TSQLiteToSQLiteScriptOptions : TSQLiteToSQLiteOptions {
    bool WriteEncodingPreamble = true;
    bool IncludeComments = false;
    /// Must be set.
    std::optional<TEncoding> Encoding;
    /// The list is written anyway where row ids are preserved.
    bool IncludeColumnList = false;
};

/// Writes objects of an open SQLite database to a stream, as a script that makes them again.
/// A QSaveFile is committed, before the transfer is reported as complete, and only when the script is whole.
class TSQLiteToSQLiteScript : public TSQLiteToSQLite {
public:
    TSQLiteToSQLiteScriptOptions& GetOptions() override { return FOptions; }
    TClass DestClass() const override;
    void Execute() override;

protected:
    void ExecuteSQL(const QString& statement) override;
    TRowSink BeginRows(const TQualifiedName& table, const TPlannedRows& rows, qint64 rowCount) override;
    void BeginStep(const char* caption, const TQualifiedName& object) override;

private:
    QIODevice& DestStream() const;
    void WriteScript(const QList<TPlannedObject>& plan);
    void WriteHeading(const QString& comment, const QString& subject);

    TSQLiteToSQLiteScriptOptions FOptions;
    std::optional<TScriptWriter> FWriter;
};
