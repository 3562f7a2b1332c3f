#include "lumbra/dataio/migration/ADOToSQLiteDb.h"

#include "lumbra/dataio/ado/ADOMetadata.h"
#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/schema/items/SQLGen.h"
#include "lumbra/schema/items/SQLText.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>

namespace {

const TADOTableInfo& TableOf(const TObjectOption& option)
{
    return *CheckedCast<TADOTableInfo>(option.GetDest());
}

/// SQLite would take an expression, which the source gives as a column's name, for a text.
bool IsOverColumns(const TADOTableInfo& table, const TBaseIndexInfo& index)
{
    const QStringList columns = table.GetFieldNames();
    for (const TBaseIndexFieldInfo* entry : *index.GetIndexFields()) {
        if (!columns.contains(entry->GetFieldName(), Qt::CaseInsensitive))
            return false;
    }
    return true;
}

} // namespace

void TADOToSQLiteDb::SetSourceMetadata(TADOMetadata* value)
{
    SetSource(value ? value->GetDatabase() : nullptr);
    FSourceMetadata = value;
}

TClass TADOToSQLiteDb::SourceClass() const
{
    return TClass::Of<TADODatabase>();
}

TClass TADOToSQLiteDb::DestClass() const
{
    return TClass::Of<TDLSQLiteDatabase>();
}

TDLSQLiteDatabase& TADOToSQLiteDb::DestDatabase() const
{
    return *static_cast<TDLSQLiteDatabase*>(GetDest());
}

void TADOToSQLiteDb::InitDetailOptions()
{
    Assert(FSourceMetadata, "A transfer needs the model of its source");
    FOptions.ObjectOptions.clear();
    for (TBaseTableInfo* table : *FSourceMetadata->GetTables())
        FOptions.ObjectOptions.emplace_back(table);
}

void TADOToSQLiteDb::Execute()
{
    RunAndReport(FOptions, [this] {
        FSourceMetadata->GetConnection()->SetOnWait(
            {this, [this](QObject*, bool& givesUp) { givesUp = DoCheckAbort(); }});
        CheckDistinctNames();
        QList<TQualifiedName> writtenTables;
        const auto transferTables = [&] {
            for (const TObjectOption& option : FOptions.ObjectOptions) {
                StopIfAborted();
                writtenTables.append({MainSchemaName, DestTableName(TableOf(option))});
                TransferTable(option);
            }
        };
        WriteToDestination(DestDatabase(), FOptions, transferTables, [&] {
            for (const QString& index : RebuildIndexesOver(DestDatabase(), writtenTables))
                DoLog("Could not rebuild a full-text index", index);
        });
    });
}

QStringList TADOToSQLiteDb::ListReplaced() const
{
    return ::ListReplaced(DestDatabase(), FOptions, [this](const TObjectOption& option) {
        return TQualifiedName{MainSchemaName, DestTableName(TableOf(option))};
    });
}

QString TADOToSQLiteDb::DestTableName(const TADOTableInfo& table) const
{
    constexpr QStringView Prefix = u"DBO.";
    const QString name = UnquoteIdentifier(table.GetTableName());
    return FOptions.RemoveDBOPrefix && StartsText(Prefix, name) ? name.sliced(Prefix.size()) : name;
}

void TADOToSQLiteDb::CheckDistinctNames()
{
    FSourceNames.clear();
    for (const TObjectOption& option : FOptions.ObjectOptions) {
        const TADOTableInfo& table = TableOf(option);
        QString& earlier = FSourceNames[LowerCase(DestTableName(table))];
        if (!earlier.isEmpty())
            throw Exception(Localize("The tables %s and %s would get the same name. Choose only one of them.", earlier,
                                     table.GetName()));
        earlier = table.GetName();
    }
}

void TADOToSQLiteDb::TransferTable(const TObjectOption& option)
{
    const TADOTableInfo& table = TableOf(option);
    if (option.IncludeStructure && FOptions.DropDestination) {
        DoLog("Drop table", table.GetName());
        DestDatabase().Execute(GenerateDropTableByNameSQL({}, DestTableName(table)));
    }
    if (option.IncludeStructure)
        CreateTable(table);
    const TTriggersOff triggersOff(DestDatabase());
    if (FOptions.EmptyDestination) {
        DoLog("Empty table", table.GetName());
        DestDatabase().Execute(GenerateDeleteAllSQL({}, DestTableName(table)));
    }
    if (option.IncludeData)
        CopyTableData(table);
}

void TADOToSQLiteDb::CreateTable(const TADOTableInfo& table)
{
    DoLog("Create table", table.GetName());
    const TNotNull notNull = FOptions.IncludeConstraints ? TNotNull::Keep : TNotNull::Ignore;
    DestDatabase().Execute(GenerateCreateTableSQL(table, notNull, QuoteName(DestTableName(table))));
    if (table.GetIndexes()->Count() > 0)
        DoLog("Create indexes", table.GetName());
    for (TBaseIndexInfo* index : *table.GetIndexes())
        CreateIndex(table, *index);
}

void TADOToSQLiteDb::CreateIndex(const TADOTableInfo& table, TBaseIndexInfo& index)
{
    const QString tableName = DestTableName(table);
    const QString name = DestIndexName(tableName, UnquoteIdentifier(index.GetIndexName()));
    if (!IsOverColumns(table, index) || CheckedCast<TADOIndexInfo>(&index)->GetIsPartial())
        return DoLog("Left out an index with an expression or a condition", index.GetIndexName());
    if (StartsText(u"sqlite_", name))
        return DoLog("Left out an index whose name is reserved", index.GetIndexName());
    index.SetIndexName(QuoteName(name));
    DestDatabase().Execute(InSchema(GenerateCreateIndexSQL(table, index, QuoteName(tableName)), MainSchemaName));
}

/// Other databases let indexes of several tables have one name, and MySQL calls that of every primary key PRIMARY.
QString TADOToSQLiteDb::DestIndexName(const QString& tableName, const QString& ownName) const
{
    const QString prefixedName = tableName + u'_' + ownName;
    QString name = FOptions.PrefixIndexName ? prefixedName : ownName;
    for (int number = 0; IsNameTaken(name); ++number)
        name = number == 0 ? prefixedName : Format("%s_%d", prefixedName, number);
    return name;
}

bool TADOToSQLiteDb::IsNameTaken(const QString& name) const
{
    const QString search = "select name from main.sqlite_master where type <> 'trigger' and name = ? collate nocase";
    return FSourceNames.contains(LowerCase(name)) || !DestDatabase().GetStringValue(search, {name}).isEmpty();
}

void TADOToSQLiteDb::CopyTableData(const TADOTableInfo& table)
{
    DoLog("Copy data");
    const QString shownName = QuoteNameIfNeeded(DestTableName(table));
    const QString destName = QuoteName(MainSchemaName, DestTableName(table));
    qint64 copied = 0;
    const auto reportLast = qScopeGuard([&] { Guard([&] { OnTableProgress(this, shownName, copied, copied); }); });
    const auto rows = FSourceMetadata->GetDatabase()->OpenTableIntf(table.GetName());
    for (; !rows->Eof(); rows->Next()) {
        DestDatabase().InsertCurrentRecord(*rows, destName);
        if (++copied % RowsPerProgress == 0)
            OnTableProgress(this, shownName, copied, 0);
        StopIfAborted();
    }
    for (const TZentAdoField& field : rows->AllFields()) {
        if (field.HasLongNumbers())
            DoLog("Numbers of more than 15 digits may have been rounded", shownName + u'.' + field.GetFieldName());
    }
}
