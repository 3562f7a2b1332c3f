#include "lumbra/dataio/migration/SQLiteToSQLite.h"

#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/dataio/migration/StoredLiterals.h"
#include "lumbra/schema/items/SQLGen.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/schema/model/Metadata.h"
#include "lumbra/schema/model/VirtualTables.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>

#include <map>

namespace {

struct TStepTexts {
    const char* Drop;
    const char* Create;
    const char* Structure;
    const char* Empty;
    const char* Triggers;
};

const TStepTexts& TextsFor(TObjectKind kind)
{
    static constexpr TStepTexts Texts[] = {
        {"Drop table", "Create table", "Table structure", "Empty table", "Table triggers"},
        {"Drop virtual table", "Create virtual table", "Virtual table structure", "Empty virtual table", nullptr},
        {"Drop view", "Create view", "View structure", nullptr, "View triggers"},
    };
    return Texts[int(kind)];
}

QString DropSQL(const TPlannedObject& object)
{
    return object.Kind == TObjectKind::View ? "DROP VIEW IF EXISTS " + QuoteName(object.Name)
                                            : GenerateDropTableByNameSQL(object.Name.Schema, object.Name.Name);
}

/// With these, all tables of a file are read as they were at one moment, whatever other programs write meanwhile.
std::map<QString, std::unique_ptr<TSQLHandle>> LockSchemas(TDLSQLiteDatabase& source, const QList<TPlannedObject>& plan)
{
    std::map<QString, std::unique_ptr<TSQLHandle>> locks;
    for (const TPlannedObject& object : plan) {
        if (!locks.contains(object.Name.Schema))
            locks.emplace(object.Name.Schema, source.LockForReading(object.Name.Schema));
    }
    return locks;
}

} // namespace

void TObjectTransferOptions::InitGlobal()
{
    EmptyDestination = DropDestination = HideExceptions = false;
    UseTransaction = true;
    ObjectOptions.clear();
}

void TSQLiteToSQLite::SetSourceMetadata(TDLSQLiteMetadata* value)
{
    SetSource(value ? value->GetDatabase() : nullptr);
    FSourceMetadata = value;
}

TClass TSQLiteToSQLite::SourceClass() const
{
    return TClass::Of<TDLSQLiteDatabase>();
}

TDLSQLiteDatabase& TSQLiteToSQLite::SourceDatabase() const
{
    return *static_cast<TDLSQLiteDatabase*>(GetSource());
}

void TSQLiteToSQLite::InitGlobalOptions()
{
    GetOptions().InitGlobal();
    GetOptions().IncludeDBProperties = true;
}

void TSQLiteToSQLite::InitDetailOptions()
{
    Assert(FSourceMetadata, "A transfer needs the model of its source");
    TObjectOptions& options = GetOptions().ObjectOptions;
    options.clear();
    for (TBaseTableInfo* table : *FSourceMetadata->GetUserTables())
        options.emplace_back(table);
    for (TSQLiteVirtualTableInfo* table : *FSourceMetadata->GetVirtualTables())
        options.emplace_back(table);
    for (TBaseViewInfo* view : *FSourceMetadata->GetViews())
        options.emplace_back(view);
}

QList<TPlannedObject> TSQLiteToSQLite::Plan()
{
    SourceDatabase().CheckReady();
    SourceDatabase().ForgetStaleSchema();
    return PlanTransfer(SourceDatabase(), GetOptions().ObjectOptions);
}

void TSQLiteToSQLite::TransferObjects(const QList<TPlannedObject>& plan)
{
    const TChangesUnannounced unannounced(SourceDatabase());
    const auto locks = LockSchemas(SourceDatabase(), plan);
    const auto forEachObject = [&](const auto& step) {
        for (const TPlannedObject& object : plan) {
            StopIfAborted();
            step(object);
        }
    };
    const int count = int(plan.size());
    int done = 0;

    FWrittenTables.clear();
    FLeftOut.clear();
    TransferDatabaseProperties();
    OnProgress(this, done, count);
    forEachObject([&](const TPlannedObject& object) {
        if (object.Kind != TObjectKind::VirtualTable)
            TransferStructure(object);
        else if (!object.IsIndex)
            TransferVirtualTable(object);
    });
    WriteRows([&] {
        forEachObject([&](const TPlannedObject& object) {
            if (object.Kind == TObjectKind::Table)
                TransferRows(object);
            OnProgress(this, ++done, count);
        });
    });
    forEachObject([&](const TPlannedObject& object) {
        if (object.IsIndex)
            TransferVirtualTable(object);
    });
    forEachObject([&](const TPlannedObject& object) { CreateTriggers(object); });
    for (const QString& table : std::as_const(FLeftOut))
        DoLog("Left out a virtual table that SQLite cannot make again", table);
    OnProgress(this, 100, 100);
}

void TSQLiteToSQLite::LeaveOut(const TPlannedObject& table, const QString& reason)
{
    FLeftOut.append(Format("%s (%s)", DisplayName(table.Name), reason));
}

void TSQLiteToSQLite::TransferVirtualTable(const TPlannedObject& table)
{
    if (!table.Objection.isEmpty())
        return LeaveOut(table, table.Objection);
    MakeVirtualTable(table, [&] {
        TransferStructure(table);
        TransferVirtualRows(table);
    });
}

void TSQLiteToSQLite::RunStep(const char* caption, const char* logText, const TQualifiedName& object,
                              const QStringList& statements)
{
    if (statements.isEmpty())
        return;
    if (caption)
        BeginStep(caption, object);
    DoLog(logText, DisplayName(object));
    for (const QString& statement : statements)
        ExecuteSQL(statement);
}

void TSQLiteToSQLite::TransferDatabaseProperties()
{
    BeginStep("Database properties", {});
    if (!GetOptions().IncludeDBProperties)
        return;
    const TSQLiteDatabaseParams& params = *SourceDatabase().GetDatabaseParams();
    // Setting auto_vacuum writes the first page, after which the other two are settled.
    ExecuteSQL(GeneratePragmaIntSQL({}, "page_size", params.GetPageSize()));
    ExecuteSQL(GeneratePragmaSQL({}, "encoding", params.GetEncoding()));
    ExecuteSQL(GeneratePragmaIntSQL({}, "auto_vacuum", params.GetAutoVacuum()));
}

void TSQLiteToSQLite::TransferStructure(const TPlannedObject& object)
{
    if (!object.IsCreated())
        return;
    const TStepTexts& texts = TextsFor(object.Kind);
    if (GetOptions().DropDestination) {
        FWrittenTables.append(object.Name);
        RunStep(texts.Drop, texts.Drop, object.Name, {DropSQL(object)});
    }
    RunStep(texts.Structure, texts.Create, object.Name, {object.CreateSQL});
    RunStep(nullptr, "Create indexes", object.Name, object.IndexSQL);
    if (object.Kind == TObjectKind::VirtualTable && IsFts5Table(SourceDatabase(), object.Name))
        CopyFts5Settings(object.Name);
}

void TSQLiteToSQLite::CopyFts5Settings(const TQualifiedName& table)
{
    const TEncoding encoding = SourceDatabase().GetEncoding();
    QStringList statements;
    for (const auto settings = SourceDatabase().PrepareSQL(Fts5SettingsQuery(table)); settings->Step();) {
        QByteArray values;
        AppendRowLiterals(values, *settings, encoding);
        statements.append(Format("%s VALUES(%s)", Fts5SettingsInsert(table), DecodeText(values)));
    }
    for (const QString& statement : std::as_const(statements))
        ExecuteSQL(statement);
}

TPlannedRows TSQLiteToSQLite::RowsOf(const TPlannedObject& table)
{
    return PlanRows(SourceDatabase(), table, GetOptions().PreserveRowID ? TRowIDs::Preserve : TRowIDs::Renumber);
}

void TSQLiteToSQLite::TransferVirtualRows(const TPlannedObject& table)
{
    // No trigger has told an index what became of its rows.
    const bool isStale = table.IsIndex && IsIndexOver(SourceDatabase(), table.Name, FWrittenTables);
    if (!table.IncludeData && !GetOptions().EmptyDestination && !isStale)
        return;
    const TPlannedRows rows = RowsOf(table);
    if (rows.Way == TPlannedRows::TWay::Unreadable && table.IncludeData)
        DoLog("The rows of a full-text table without content cannot be read and are not copied",
              DisplayName(table.Name));
    if (rows.Way == TPlannedRows::TWay::Rebuild && (table.IncludeData || isStale))
        RunStep("Table data", "Rebuild full-text index", table.Name, {FtsRebuildSQL(table.Name)});
    if (rows.Way != TPlannedRows::TWay::Copy)
        return;
    EmptyTable(table);
    if (table.IncludeData)
        CopyTableData(table.Name, rows);
}

void TSQLiteToSQLite::TransferRows(const TPlannedObject& table)
{
    EmptyTable(table);
    if (!table.IncludeData)
        return;
    CopyTableData(table.Name, RowsOf(table));
    if (GetOptions().PreserveRowID && table.KeepsKey)
        CopySequence(table.Name);
}

void TSQLiteToSQLite::EmptyTable(const TPlannedObject& table)
{
    if (!GetOptions().EmptyDestination)
        return;
    const char* text = TextsFor(table.Kind).Empty;
    FWrittenTables.append(table.Name);
    RunStep(text, text, table.Name, {GenerateDeleteAllSQL(table.Name.Schema, table.Name.Name)});
}

void TSQLiteToSQLite::CopyTableData(const TQualifiedName& table, const TPlannedRows& rows)
{
    DoLog("Copy data");
    FWrittenTables.append(table);
    TDLSQLiteDatabase& source = SourceDatabase();
    const QString shownName = DisplayName(table);
    const qint64 total = source.GetStringValue("select count(*) from " + QuoteName(table)).toLongLong();
    const TRowSink copyRecord = BeginRows(table, rows, total);
    const auto reader = source.PrepareSQL(Format("select %s from %s", JoinQuotedNames(rows.Columns), QuoteName(table)));

    qint64 copied = 0;
    const auto reportLast = qScopeGuard([&] { Guard([&] { OnTableProgress(this, shownName, copied, total); }); });
    const TReadResult result = source.ReadRows(*reader, [&] {
        // A statement that somebody has reset starts from its first row again.
        if (reader->GetLastSteppedRecNo() != copied + 1)
            throw Exception(Localize("Reading %s was disturbed by another statement.", shownName));
        copyRecord(*reader);
        if (++copied % RowsPerProgress == 0)
            OnTableProgress(this, shownName, copied, total);
        const TDLSQLiteDatabase::TBusy betweenSteps(source);
        return !DoCheckAbort();
    });
    if (result != TReadResult::AtEnd)
        throw EAbort();
}

/// The ids of deleted rows are known only to the counter; without it, the new table would give them out again.
void TSQLiteToSQLite::CopySequence(const TQualifiedName& table)
{
    TDLSQLiteDatabase& source = SourceDatabase();
    const QString sequences = QuoteName(table.Schema, "sqlite_sequence");
    const TTableShape shape = source.GetTableShape(QuoteName(table));
    if (!shape.HasIntegerKey() || !source.TableExists(sequences))
        return;
    const QString counter = source.GetStringValue(
        Format("select cast(seq as integer) from %s where name = ? and seq > (select coalesce(max(%s), 0) from %s)",
               sequences, QuoteName(shape.PrimaryKey.first().Name), QuoteName(table)),
        {table.Name});
    if (counter.isEmpty())
        return;
    ExecuteSQL(Format("DELETE FROM %s WHERE name = %s", sequences, QuotedStr(table.Name)));
    ExecuteSQL(Format("INSERT INTO %s(name, seq) VALUES(%s, %s)", sequences, QuotedStr(table.Name), counter));
}

void TSQLiteToSQLite::CreateTriggers(const TPlannedObject& object)
{
    QStringList statements;
    if (!object.IsCreated())
        statements = MissingTriggers(object);
    else
        std::ranges::transform(object.Triggers, std::back_inserter(statements), &TPlannedTrigger::SQL);
    RunStep(TextsFor(object.Kind).Triggers, "Create triggers", object.Name, statements);
}

QStringList TSQLiteToSQLite::MissingTriggers(const TPlannedObject& object)
{
    QStringList statements;
    for (const TPlannedTrigger& trigger : object.Triggers)
        statements.append(WithCreatedName(trigger.SQL, "IF NOT EXISTS " + QuoteName(trigger.Name.Schema)));
    return statements;
}
