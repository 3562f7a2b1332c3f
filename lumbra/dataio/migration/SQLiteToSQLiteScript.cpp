#include "lumbra/dataio/migration/SQLiteToSQLiteScript.h"

#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/dataio/migration/StoredLiterals.h"
#include "lumbra/schema/items/SQLGen.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sql/SQLBuilder.h"
#include "lumbra/sql/Splitter.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

#include <QSaveFile>

namespace {

QString WithoutMainSchema(const TQualifiedName& name)
{
    return SameText(name.Schema, MainSchemaName) ? QuoteName(name.Name) : QuoteName(name);
}

} // namespace

TClass TSQLiteToSQLiteScript::DestClass() const
{
    return TClass::Of<QIODevice>();
}

QIODevice& TSQLiteToSQLiteScript::DestStream() const
{
    return *static_cast<QIODevice*>(GetDest());
}

void TSQLiteToSQLiteScript::Execute()
{
    Assert(FOptions.Encoding.has_value(), "A script needs an encoding");
    RunAndReport(FOptions, [this] {
        FWriter.emplace(DestStream(), *FOptions.Encoding);
        WriteScript(Plan());
        if (auto* file = qobject_cast<QSaveFile*>(GetDest()))
            CommitFile(*file);
    });
}

void TSQLiteToSQLiteScript::WriteScript(const QList<TPlannedObject>& plan)
{
    const auto writeStep = [this](const char* caption, const QString& statement) {
        BeginStep(caption, {});
        ExecuteSQL(statement);
    };
    if (FOptions.WriteEncodingPreamble)
        FWriter->WritePreamble();
    if (FOptions.IncludeComments)
        FWriter->WriteComment(Localize("Disable foreign keys"));
    ExecuteSQL(SwitchForeignKeysSQL(false));
    if (FOptions.UseTransaction)
        writeStep("Begin transaction", GenerateBeginSQL());
    TransferObjects(plan);
    if (FOptions.UseTransaction)
        writeStep("Commit transaction", GenerateCommitSQL());
    writeStep("Enable foreign keys", SwitchForeignKeysSQL(true));
    FWriter->Flush();
}

void TSQLiteToSQLiteScript::WriteHeading(const QString& comment, const QString& subject)
{
    FWriter->SetSubject(subject);
    FWriter->WriteLine();
    if (FOptions.IncludeComments)
        FWriter->WriteComment(comment);
}

void TSQLiteToSQLiteScript::BeginStep(const char* caption, const TQualifiedName& object)
{
    if (object == TQualifiedName())
        WriteHeading(Localize(caption), Localize(caption));
    else
        WriteHeading(Localize(caption) + u' ' + WithoutMainSchema(object), DisplayName(object));
}

void TSQLiteToSQLiteScript::ExecuteSQL(const QString& statement)
{
    // Whatever a crafted file stores behind an object's statement must not reach the script.
    const std::optional<qsizetype> size = ClosedStatementSize(statement);
    size ? FWriter->WriteLine(statement.first(*size)) : FWriter->Write(ScriptLine(statement));
}

TSQLiteToSQLite::TRowSink TSQLiteToSQLiteScript::BeginRows(const TQualifiedName& table, const TPlannedRows& rows,
                                                           qint64 rowCount)
{
    WriteHeading(
        Format("%s %s %s: %d", Localize("Table data"), WithoutMainSchema(table), Localize("Record count"), rowCount),
        DisplayName(table));
    TSQLBuilder start;
    // With its schema only where it has another, or a temporary table of the script would take its rows.
    start.AppendKeyword("INSERT INTO ").Append(SourceDatabase().QuoteTableName(WithoutMainSchema(table)));
    if (FOptions.PreserveRowID || FOptions.IncludeColumnList || rows.HasHiddenColumn)
        start.Append("(").Append(JoinQuotedNames(rows.Columns)).Append(")");
    start.AppendKeyword(" VALUES(");

    return [this, start = start.ToString().toUtf8(), encoding = SourceDatabase().GetEncoding()](const TSQLHandle& row) {
        QByteArray& line = FWriter->Buffer();
        line += start;
        AppendRowLiterals(line, row, encoding);
        line.append(");", 2);
        FWriter->EndLine();
    };
}
