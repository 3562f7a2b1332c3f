#include "lumbra/sqlite/dataset/Table.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/dataset/FieldDef.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

namespace {

QStringList SplitFields(const QString& list)
{
    return SplitIdentifierList(list, u';');
}

bool HasName(const QStringList& names, const QString& name)
{
    return std::any_of(names.begin(), names.end(), [&](const QString& other) { return SameText(other, name); });
}

QString IndexedColumns(const TIndexDef& index)
{
    QStringList columns;
    for (const QString& name : SplitFields(index.Fields)) {
        columns.append(QuoteName(name) + (HasName(SplitFields(index.CaseInsFields), name) ? " COLLATE NOCASE" : "") +
                       (HasName(SplitFields(index.DescFields), name) ? " DESC" : ""));
    }
    return columns.join(u", ");
}

/// Empty for a view, a virtual table, and a table whose columns hide its row id.
QList<TTableShape::TKeyColumn> StorageKey(const TTableShape& shape)
{
    if (!shape.RowIDNames.isEmpty())
        return {{shape.RowIDNames.front()}};
    return shape.WithoutRowID ? shape.PrimaryKey : QList<TTableShape::TKeyColumn>();
}

/// Only then can one comparison of row values say "after this row".
bool RunsOneWay(const QList<TTableShape::TKeyColumn>& key)
{
    return std::ranges::all_of(key, [&](const auto& column) { return column.Descending == key.front().Descending; });
}

} // namespace

TDLTable::TDLTable(QObject* owner) : TDLSQLDataSet(owner)
{
    FMasterLink.OnMasterChange = FMasterLink.OnMasterDisable = {this, &TDLTable::MasterChanged};
}

TDLTable::~TDLTable()
{
    Shutdown();
}

void TDLTable::SetTableName(const QString& name)
{
    CheckInactive();
    FTableName = name;
    FIndexName.clear();
    FDescFields.clear();
    FFieldsIndex = false;
    FIndexDefs.SetUpdated(false);
    SetSQLStr({});
    Uninitialize();
}

bool TDLTable::GetExists() const
{
    return GetActive() || (GetDatabase() && GetDatabase()->TableExists(FTableName));
}

void TDLTable::RebuildIfOpen()
{
    Uninitialize();
    if (GetActive())
        Refresh();
}

void TDLTable::ChangeOrder(const std::function<void()>& change)
{
    if (GetActive())
        CheckBrowseMode();
    auto order = std::tie(FIndexName, FDescFields, FFieldsIndex);
    const std::tuple former(FIndexName, FDescFields, FFieldsIndex);
    change();
    Uninitialize();
    if (!GetActive())
        return;
    // Not Refresh, which would first search the new order for the current row.
    const TControlsDisabled disabled(*this);
    Reload();
    if (!GetAborted() || order == former)
        return;
    order = former;
    Reload();
    throw EAbort();
}

void TDLTable::SetIndexName(const QString& name)
{
    if (name == FIndexName && !FFieldsIndex)
        return;
    ChangeOrder([&] {
        FIndexName = name;
        FFieldsIndex = false;
    });
}

void TDLTable::SetIndexFieldNames(const QString& names)
{
    if (names == FIndexName && FFieldsIndex == !names.isEmpty())
        return;
    ChangeOrder([&] {
        FIndexName = names;
        FFieldsIndex = !names.isEmpty();
    });
}

void TDLTable::SetDescFields(const QString& names)
{
    if (names != FDescFields)
        ChangeOrder([&] { FDescFields = names; });
}

void TDLTable::SetOffset(qint64 value)
{
    if (std::exchange(FOffset, value) != value)
        RebuildIfOpen();
}

void TDLTable::SetLimit(qint64 value)
{
    if (std::exchange(FLimit, value) != value)
        RebuildIfOpen();
}

void TDLTable::SetShowRowID(bool value)
{
    if (std::exchange(FShowRowID, value) != value)
        RebuildIfOpen();
}

void TDLTable::UpdateIndexDefs()
{
    CheckDatabase();
    GetDatabase()->UpdateIndexDefs(FTableName, FIndexDefs);
}

QStringList TDLTable::GetIndexNames()
{
    UpdateIndexDefs();
    return FIndexDefs.GetItemNames();
}

QStringList TDLTable::GetSortFields()
{
    if (FFieldsIndex || FIndexName.isEmpty())
        return SplitFields(FIndexName);
    if (!FIndexDefs.GetUpdated())
        UpdateIndexDefs();
    return SplitFields(FIndexDefs.IndexByName(FIndexName).Fields);
}

TField& TDLTable::GetIndexField(int index)
{
    const QStringList names = GetSortFields();
    if (index < 0 || index >= names.size())
        throw EDatabaseError(Localize("Index field missing"));
    return FieldByName(names[index]);
}

void TDLTable::SetMasterSource(TDataSource* source)
{
    if (source == GetMasterSource())
        return;
    FMasterLink.SetDataSource(source);
    DataEvent(dePropertyChange);
}

void TDLTable::SetMasterFields(const QString& names)
{
    if (names == GetMasterFields())
        return;
    FMasterLink.SetFieldNames(names);
    DataEvent(dePropertyChange);
}

void TDLTable::MasterChanged(QObject*)
{
    ChangeOrder([] {});
}

/// One for each master field.
QStringList TDLTable::GetDetailFields()
{
    const qsizetype count = FMasterLink.GetFields().size();
    if (count == 0)
        return {};
    const QStringList names =
        FIndexName.isEmpty() ? GetDatabase()->GetTableShape(FTableName).PrimaryKeyNames() : GetSortFields();
    if (names.size() < count)
        throw EDatabaseError(Localize("Index field missing"));
    return names.first(count);
}

void TDLTable::GetDetailLinkFields(QList<TField*>& masterFields, QList<TField*>& detailFields)
{
    masterFields = FMasterLink.GetFields();
    detailFields.clear();
    if (masterFields.isEmpty())
        return;
    UpdateIndexDefs();
    const auto isChosen = [&](const TIndexDef& index) {
        if (FIndexName.isEmpty())
            return index.Options.testFlag(ixPrimary);
        return FFieldsIndex ? SplitFields(index.Fields) == GetSortFields() : SameText(index.Name, FIndexName);
    };
    if (const auto index = std::ranges::find_if(FIndexDefs, isChosen); index != FIndexDefs.end())
        detailFields = GetFieldList(index->Fields);
}

void TDLTable::DoOnNewRecord()
{
    const QList<TField*> masterFields = FMasterLink.GetFields();
    const QStringList detailFields = GetDetailFields();
    for (qsizetype index = 0; index < masterFields.size(); ++index)
        FieldByName(detailFields[index]).SetAsVariant(masterFields[index]->GetAsVariant());
    TDLSQLDataSet::DoOnNewRecord();
}

void TDLTable::Initialize()
{
    CheckDatabase();
    FIndexDefs.SetUpdated(false);
    BuildTableSQL();
    TDLSQLDataSet::Initialize();
}

/// None, which means all, unless the caller has made the fields.
QStringList TDLTable::GetSelectedColumns()
{
    const TTableShape shape = GetDatabase()->GetTableShape(FTableName);
    QStringList columns;
    for (const TField* field : GetFields()) {
        if (field->GetFieldKind() != fkData || shape.IsRowIDName(field->GetFieldName()))
            continue;
        // In double quotes, SQLite would take the name of a column that is gone for a text.
        if (!shape.Columns.isEmpty() && !shape.FindColumn(field->GetFieldName()))
            throw EDatabaseError(Localize("Field '%s' not found", field->GetFieldName()));
        columns.append(field->GetFieldName());
    }
    return columns;
}

QString TDLTable::BuildMasterCondition()
{
    const QList<TField*> masterFields = FMasterLink.GetFields();
    const QStringList detailFields = GetDetailFields();
    QStringList conditions;
    for (qsizetype index = 0; index < masterFields.size(); ++index) {
        FQuery.ConditionValues.append(FieldToParam(*masterFields[index]));
        conditions.append(Format("(%s IS ?%d)", QuoteName(detailFields[index]), index + 1));
    }
    return conditions.join(u" AND ");
}

QString TDLTable::BuildOrderList()
{
    const QStringList descending = FFieldsIndex ? SplitFields(FDescFields) : QStringList();
    QStringList terms;
    for (const QString& name : GetSortFields())
        terms.append(QuoteName(name) + (HasName(descending, name) ? " DESC" : ""));
    return terms.join(u", ");
}

void TDLTable::BuildTableSQL()
{
    TDLSQLiteDatabase& database = *GetDatabase();
    FQuery = {};
    FQuery.Table = database.QuoteTableName(FTableName);
    FQuery.Schema = SchemaOrMain(SplitQualifiedName(FTableName).Schema);
    FSelectedColumns = GetSelectedColumns();
    FQuery.Select = database.GetSelectSQL(FTableName, FSelectedColumns);
    FQuery.Condition = BuildMasterCondition();
    const QString filter = GetFilterCondition(FQuery.Select);
    if (!filter.isEmpty())
        FQuery.Condition += FQuery.Condition.isEmpty() ? filter : "\r\n AND (" + filter + "\n)";

    const QString order = BuildOrderList();
    const bool isLimited = FLimit >= 0 || FOffset > 0;
    QString sql = FQuery.Select;
    if (!FQuery.Condition.isEmpty())
        sql += "\r\n WHERE " + FQuery.Condition;
    if (!order.isEmpty())
        sql += "\r\n ORDER BY " + order;
    if (isLimited)
        sql += Format("\r\n LIMIT %d, %d ", FOffset, FLimit);
    SetBuiltSQL(sql, !filter.isEmpty());

    const TTableShape shape = database.GetTableShape(FTableName);
    const QList<TTableShape::TKeyColumn> key = StorageKey(shape);
    const bool keyIsPrimary = shape.WithoutRowID || shape.HasIntegerKey();
    const bool inKeyOrder =
        order.isEmpty() ? FDefaultIndex
                        : keyIsPrimary && !key.value(0).Descending && order == JoinQuotedNames(shape.PrimaryKeyNames());
    if (!isLimited)
        FQuery.Key = key;
    FQuery.InKeyOrder = inKeyOrder && RunsOneWay(key);
    if (!order.isEmpty() && !FQuery.InKeyOrder)
        FQuery.OrderClause = "ORDER BY " + order;
}

/// Without the parser, which does not take every name that SQLite does.
TSelectInfo TDLTable::AnalyseStatement(const QString&)
{
    // The SELECT of a full-text table may have other columns than the table.
    if (GetDatabase()->IsFtsVirtualTable(FTableName))
        return TDLSQLDataSet::AnalyseStatement(FQuery.Select);
    return KeepIfPlain(GetDatabase()->GetFieldInfoFromTable(FTableName, FSelectedColumns));
}

void TDLTable::InternalOpen()
{
    TDLSQLDataSet::InternalOpen();
    FIsWithoutRowID = GetDatabase()->IsWithoutRowID(FTableName);
}

void TDLTable::InternalInitFieldDefs()
{
    TDLSQLDataSet::InternalInitFieldDefs();
    const TTableShape shape = GetDatabase()->GetTableShape(FTableName);
    for (const auto& def : GetFieldDefs()) {
        if (const TTableShape::TColumn* column = shape.FindColumn(def->Name)) {
            def->SetRequired(column->NotNull);
            def->Attributes.setFlag(faReadonly, column->Generated);
            static_cast<TSQLiteFieldDef&>(*def).DefaultValue = column->DefaultValue;
        } else if (shape.IsRowIDName(def->Name)) {
            def->DataType = ftLargeint;
            def->SetRequired(true);
            def->Attributes.setFlag(faHiddenCol, !FShowRowID);
        }
    }
}

void TDLTable::AfterCreateFields()
{
    if (const int rowID = GetTableInfoRecs().value(0).RowIDIndex; rowID >= 0)
        ProvideRowIDField(GetFieldInfoRecs()[rowID].FinalName, FShowRowID);
    TDLSQLDataSet::AfterCreateFields();
}

QString TDLTable::BuildCreateScript()
{
    const TQualifiedName table = SplitQualifiedName(FTableName);
    const QString schema = SchemaOrMain(table.Schema);
    QStringList items;
    for (const auto& def : GetFieldDefs()) {
        const TField* field = FindField(def->Name);
        const bool isRowID = HasName({"rowid", "_rowid_", "oid"}, def->Name);
        if (field ? field->GetFieldKind() != fkData : isRowID)
            continue;
        items.append(Format("%s %s%s", QuoteName(def->Name),
                            GetDatabase()->DataTypeToSQLStr(def->DataType, def->Size, def->Precision),
                            def->GetRequired() ? " NOT NULL" : ""));
    }
    QString indexes;
    bool hasKey = false;
    for (const TIndexDef& index : FIndexDefs) {
        if (!index.Options.testFlag(ixPrimary)) {
            indexes += Format("CREATE %sINDEX %s ON %s (%s);", index.Options.testFlag(ixUnique) ? "UNIQUE " : "",
                              QuoteName(schema, index.Name), QuoteName(table.Name), IndexedColumns(index));
        } else if (!std::exchange(hasKey, true)) {
            const QString name = index.Name.isEmpty() ? QString() : "CONSTRAINT " + QuoteName(index.Name) + ' ';
            items.append(Format("%sPRIMARY KEY (%s)", name, IndexedColumns(index)));
        }
    }
    return Format("CREATE TABLE %s (%s)%s;%s", QuoteName(schema, table.Name), items.join(u", "),
                  FIsWithoutRowID ? " WITHOUT ROWID" : "", indexes);
}

void TDLTable::CreateTable()
{
    CheckInactive();
    CheckDatabase();
    if (GetFieldCount() > 0) {
        GetFieldDefs().Clear();
        GetFieldDefs().AddFrom(GetFields());
    }
    TDLSQLiteDatabase& database = *GetDatabase();
    const QString script = BuildCreateScript();
    database.RunInSavepoint([&] { database.Execute(script); });
    UpdateFieldDefs();
}

void TDLTable::DeleteTable()
{
    CheckInactive();
    CheckDatabase();
    GetDatabase()->DropTable(FTableName);
}

void TDLTable::EmptyTable()
{
    CheckDatabase();
    if (GetActive())
        CheckBrowseMode();
    GetDatabase()->Execute("DELETE FROM " + GetDatabase()->QuoteTableName(FTableName));
    ChangeOrder([] {});
}
