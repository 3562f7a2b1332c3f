// Opening and closing, and the fields. The rows are read in SQLDataSetReading.cpp, searched in
// SQLDataSetSearching.cpp and written in SQLDataSetWriting.cpp.

#include "lumbra/sqlite/dataset/SQLDataSet.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/dataset/BufferedEditableData.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sqlite/dataset/FieldDef.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <QScopedValueRollback>

namespace {

constexpr int GUIDTextSize = 38;
constexpr std::chrono::milliseconds RetryInterval(250);
/// Counting that many keys takes a few milliseconds, so up to here a refresh numbers the rows exactly.
constexpr qint64 ExactlyNumberedRows = 65'536;
const QString HiddenFieldPrefix = "lumbra.";
const QString HiddenFieldMark = "_rowid_";

QString SanitizeAliasPart(QString name)
{
    constexpr char16_t LastAscii = 127;
    return name.removeIf([](QChar c) {
        return !IsAsciiLetter(c.unicode()) && !IsAsciiDigit(c.unicode()) && c != u'_' && c.unicode() <= LastAscii;
    });
}

int DefinitionSize(TFieldType type, int declaredSize)
{
    if (type == ftGuid)
        return GUIDTextSize;
    return (TextFieldTypes + BinaryFieldTypes).Contains(type) ? declaredSize : 0;
}

/// The user's mappings may name any type, and a text without size is a memo.
TFieldType DefinitionType(const TFieldRecord& column)
{
    const TFieldType type = DataTypeToSupportedDataType(column.DataType, TDLBufferedData::BufferedFieldTypes);
    if (column.DataType == ftInteger)
        return ftLargeint;
    if (type == ftUnknown || (type == ftWideString && column.Size == 0))
        return ftWideMemo;
    return type == ftString && column.Size == 0 ? ftMemo : type;
}

} // namespace

TDLSQLDataSet::TDLSQLDataSet(QObject* owner) : TDLDataSet(owner)
{
    SetCanModify(false);
    SetCacheBlobs(true);
    FRetryTimer.setInterval(RetryInterval);
    ConnectGuarded(&FRetryTimer, &QTimer::timeout, this, [this] {
        FRetryTimer.setInterval(RetryInterval);
        RetryRefusedLoad();
    });
}

TDLSQLDataSet::~TDLSQLDataSet()
{
    Shutdown();
}

void TDLSQLDataSet::SetDatabase(TDLSQLiteDatabase* database)
{
    if (database == FDatabase)
        return;
    Cancel();
    Close();
    const TNotifyEvent observer(this, &TDLSQLDataSet::DatabaseDisconnecting);
    if (FDatabase) {
        RemoveFreeNotification(FDatabase);
        FDatabase->DisconnectObservers.Remove(observer);
    }
    FDatabase = database;
    Uninitialize();
    if (FDatabase) {
        FreeNotification(FDatabase);
        FDatabase->DisconnectObservers.Add(observer);
    }
}

void TDLSQLDataSet::Notification(QObject* removed)
{
    TDLDataSet::Notification(removed);
    if (removed != FDatabase)
        return;
    Guard([this] { SetDatabase(nullptr); });
    // Whatever a listener has refused, the connection is going.
    Shutdown();
    FDatabase = nullptr;
}

void TDLSQLDataSet::DatabaseDisconnecting(QObject*)
{
    Close();
}

void TDLSQLDataSet::CheckDatabase()
{
    if (!FDatabase)
        throw Exception(Localize("Database not assigned."));
    FDatabase->Open();
}

void TDLSQLDataSet::SetSQLStr(const QString& sql)
{
    if (sql == FSQLStr)
        return;
    Close();
    SetBuiltSQL(sql, false);
    Uninitialize();
}

void TDLSQLDataSet::SetBuiltSQL(const QString& sql, bool carriesFilter)
{
    FSQLStr = sql;
    FServerFilter = carriesFilter;
    FCurrentSQL.clear();
}

QString TDLSQLDataSet::GetFilterCondition(const QString& selectSQL)
{
    if (!GetFiltered() || Trim(GetFilter()).isEmpty() || GetFilterOptions().testFlag(foCaseInsensitive))
        return {};
    const QString condition = Trim(FDatabase->FixFilterExpression(GetFilter(), *this, selectSQL));
    if (condition.isEmpty())
        return {};
    // Both ways, so that it is one whole expression and brings no clause, statement or parameter of its own.
    const auto isValid = [&](const QString& where) {
        const std::unique_ptr<TSQLHandle> handle = FDatabase->TryPrepareSQL(selectSQL + "\r\n WHERE " + where);
        return handle && handle->Complete() && handle->ParameterCount() == 0;
    };
    return isValid(condition) && isValid('(' + condition + "\n)") ? condition : QString();
}

void TDLSQLDataSet::SetSmartBuffering(bool value)
{
    FSmartBuffering = value;
    if (GetStore())
        GetStore()->SetSmartBuffering(value);
}

void TDLSQLDataSet::ExecuteAll()
{
    CheckDatabase();
    FAborted = false;
    for (const auto script = FDatabase->CreateSQLHandle(FSQLStr); !script->Complete() && !FAborted;) {
        FDatabase->Prepare(*script);
        FDatabase->ExecuteNext(*script);
    }
}

void TDLSQLDataSet::RemoveHiddenFields()
{
    for (int index = GetFieldCount() - 1; index >= 0; --index) {
        TField& field = GetFields()[index];
        const QString& name = field.GetFieldName();
        if (!field.GetVisible() && name.startsWith(HiddenFieldPrefix) && name.contains(HiddenFieldMark))
            GetFields().Remove(field);
    }
}

std::unique_ptr<TSQLHandle> TDLSQLDataSet::RunUpToLastStatement()
{
    if (FReloading && !FEndOfScript.isEmpty())
        return FDatabase->PrepareSQL(FEndOfScript);
    FEndOfScript.clear();
    std::unique_ptr<TSQLHandle> script = FDatabase->CreateSQLHandle(FSQLStr);
    FDatabase->Prepare(*script);
    while (!script->Complete()) {
        BindStatement(*script);
        FDatabase->ExecuteNext(*script);
        FDatabase->Prepare(*script);
        FEndOfScript = script->CurrentStatement();
    }
    if (!script->Prepared())
        throw EDatabaseError(Localize("No SQL statement provided"));
    return script;
}

void TDLSQLDataSet::InternalOpen()
{
    const auto trace = TLogging::BeginProc("TDLSQLDataSet.InternalOpen");
    RemoveHiddenFields();
    if (!std::exchange(FKeepOrderClause, false) && !FReloading)
        FOrderClause.clear();
    CheckDatabase();
    FDatabase->ForgetStaleSchema();
    CheckInitialized();

    FSingleSQLHandle = RunUpToLastStatement();
    FCurrentSQL = FSingleSQLHandle->CurrentStatement();
    FRunsOnce = FSingleSQLHandle->RunsOnce();
    FSelectInfo = AnalyseStatement(FCurrentSQL);
    if (FAllowPreprocess)
        PreprocessSQL();
    FColumnNames = FSingleSQLHandle->ColumnNames();
    BindStatement(*FSingleSQLHandle);
    UpdateKeyFields();

    TDLDataSet::InternalOpen();
    PrepareLoader();
    if (!IsValidOrder(FOrderClause))
        FOrderClause.clear();
    ChooseRowSource(CreateSortedRows(FOrderClause));
}

TSelectInfo TDLSQLDataSet::AnalyseStatement(const QString& sql)
{
    return FDatabase->IsSimpleSelect(sql) ? KeepIfPlain(FDatabase->GetFieldInfoFromSQL(sql)) : TSelectInfo();
}

TSelectInfo TDLSQLDataSet::KeepIfPlain(const TSelectInfo& info)
{
    // "true", "current_time" and a text in double quotes look like columns to the parser.
    const bool allPlain = std::all_of(info.Fields.begin(), info.Fields.end(),
                                      [](const TFieldInfoRec& field) { return field.TableIndex == 0; });
    return info.Tables.size() == 1 && allPlain ? info : TSelectInfo();
}

/// Adds the row id to a statement that lacks it.
void TDLSQLDataSet::PreprocessSQL()
{
    const auto trace = TLogging::BeginProc("TDLSQLDataSet.PreprocessSQL");
    TSelectInfo info = FSelectInfo;
    if (info.Tables.isEmpty() || info.Tables.front().RowIDIndex >= 0 || info.Tables.front().RowIDField.isEmpty())
        return;
    TTableInfoRec& table = info.Tables.front();
    table.RowIDIndex = int(info.Fields.size());
    TFieldInfoRec& rowID = info.Fields.emplace_back();
    rowID.TableIndex = 0;
    rowID.FieldName = table.RowIDField;
    rowID.FinalName = rowID.FieldAlias = rowID.OriginalFieldName =
        Format("%s%s_%s%s0", HiddenFieldPrefix, SanitizeAliasPart(table.DatabaseName),
               SanitizeAliasPart(table.TableName), HiddenFieldMark);
    rowID.DeclaredType = "INTEGER";
    rowID.DataType = ftLargeint;
    rowID.Hidden = true;

    const QString source = table.TableAlias.isEmpty() ? QuoteQualifiedName(table.DatabaseName, table.TableName)
                                                      : QuoteIdentifier(table.TableAlias);
    QStringList columns;
    for (const TFieldInfoRec& field : std::as_const(info.Fields))
        columns.append(Format("%s.%s %s", source, QuoteName(field.FieldName), QuoteName(field.FinalName)));
    const QString sql =
        "select " + columns.join(u", ") + ' ' + TSQLiteParser::GetParser(FCurrentSQL)->SplitSelectStatement().Tail;
    if (std::unique_ptr<TSQLHandle> handle = FDatabase->TryPrepareSQL(sql)) {
        FSingleSQLHandle = std::move(handle);
        FCurrentSQL = sql;
        FSelectInfo = info;
    }
}

void TDLSQLDataSet::UpdateKeyFields()
{
    SetKeyFieldNames({});
    SetOriginKeyFieldNames({});
    SetCanModify(false);
    if (FSelectInfo.Tables.isEmpty())
        return;
    const TTableInfoRec& table = FSelectInfo.Tables.front();
    FInternalTableName = QuoteQualifiedName(table.DatabaseName, table.TableName);
    FTableShape = FDatabase->GetTableShape(FInternalTableName);
    const QString ddl = FDatabase->GetObjectDDL({}, FInternalTableName);
    FIsView = StartsText("CREATE VIEW", ddl);
    FMayReplaceRows = ddl.contains(u"replace", Qt::CaseInsensitive);
    FSchemaVersion = FDatabase->GetSchemaVersionOf(GetSchema());

    if (table.RowIDIndex >= 0) {
        SetKeyFieldNames(QuoteName(FSelectInfo.Fields[table.RowIDIndex].FinalName));
        SetOriginKeyFieldNames(QuoteName(table.RowIDField));
    } else if (FIsView) {
        UseViewColumnsAsKey();
    } else {
        SetKeyFieldNames(table.KeyFieldNames);
        SetOriginKeyFieldNames(table.OriginKeyFieldNames);
        if (ddl.contains(u"collate", Qt::CaseInsensitive))
            FKeyCollations = FTableShape.PrimaryKeyCollations();
    }
    // The row id gets its field in any case; of the other columns the caller's fields may leave some out.
    for (const QString& name : SplitIdentifierList(GetKeyFieldNames(), u';')) {
        if (table.RowIDIndex < 0 && !GetDefaultFields() && !FindField(name)) {
            SetKeyFieldNames({});
            SetOriginKeyFieldNames({});
        }
    }
    SetCanModify(!GetKeyFieldNames().isEmpty() && FDatabase->CanModifyTable(FInternalTableName));
}

/// With only some of a view's columns, an edit would also hit the rows that differ in the others.
void TDLSQLDataSet::UseViewColumnsAsKey()
{
    QStringList fields;
    QStringList columns;
    for (const TTableShape::TColumn& column : std::as_const(FTableShape.Columns)) {
        const auto selected =
            std::find_if(FSelectInfo.Fields.cbegin(), FSelectInfo.Fields.cend(),
                         [&](const TFieldInfoRec& field) { return SameText(field.FieldName, column.Name); });
        if (selected == FSelectInfo.Fields.cend())
            return;
        fields.append(selected->FinalName);
        columns.append(column.Name);
    }
    SetKeyFieldNames(JoinQuotedNames(fields, u';'));
    SetOriginKeyFieldNames(JoinQuotedNames(columns, u';'));
    FKeyCollations = QStringList(columns.size(), "BINARY");
}

std::unique_ptr<TFieldDefs> TDLSQLDataSet::CreateFieldDefs() const
{
    return std::make_unique<TSQLiteFieldDefs>();
}

void TDLSQLDataSet::InternalInitFieldDefs()
{
    const auto trace = TLogging::BeginProc("TDLSQLDataSet.InternalInitFieldDefs");
    if (FSingleSQLHandle)
        return InitializeFieldDefs(*FSingleSQLHandle);
    CheckDatabase();
    FDatabase->ForgetStaleSchema();
    Initialize();
    // The fields may change before the dataset opens, and with them the text.
    const auto buildAnew = qScopeGuard([this] { Uninitialize(); });
    for (const auto script = FDatabase->CreateSQLHandle(FSQLStr); !script->Complete();) {
        FDatabase->Prepare(*script);
        if (script->ColumnCount() > 0)
            InitializeFieldDefs(*script);
    }
}

void TDLSQLDataSet::InitializeFieldDefs(const TSQLHandle& handle)
{
    const auto trace = TLogging::BeginProc("TDLSQLDataSet.InitializeFieldDefs");
    GetFieldDefs().Clear();
    for (const TFieldRecord& column : FDatabase->GetFieldRecs(this, handle)) {
        const bool isHidden = FSelectInfo.Fields.value(GetFieldDefs().GetCount()).Hidden;
        const TFieldType type = isHidden ? ftLargeint : DefinitionType(column);
        auto& def =
            static_cast<TSQLiteFieldDef&>(GetFieldDefs().Add(column.FieldName, type, DefinitionSize(type, column.Size),
                                                             isHidden ? faHiddenCol | faRequired : TFieldAttributes()));
        def.Precision = column.Precision;
        def.OriginalFieldName = column.OriginalFieldName;
        def.FullSQLType = column.FullSQLType;
        def.SQLType = column.SQLType;
    }
}

void TDLSQLDataSet::ProvideRowIDField(const QString& name, bool visible)
{
    if (!FindField(name)) {
        TField& field = AddField(name, ftLargeint);
        field.SetReadOnly(true);
        if (GetDefaultFields())
            field.SetIndex(std::min(FSelectInfo.Tables.front().RowIDIndex, GetFieldCount() - 1));
    }
    FieldByName(name).SetVisible(visible);
}

void TDLSQLDataSet::AfterCreateFields()
{
    if (const int rowID = FSelectInfo.Tables.value(0).RowIDIndex; rowID >= 0) {
        if (const QString& name = FSelectInfo.Fields[rowID].FinalName; !FindField(name))
            ProvideRowIDField(name, false);
    }
    // At every opening: fields that the caller made have none, or that of an earlier statement.
    for (TField* field : GetFields())
        field->SetOrigin({});
    for (const TFieldInfoRec& info : std::as_const(FSelectInfo.Fields)) {
        TField* field = FindField(info.FinalName);
        if (!field)
            continue;
        // An empty name is a name too, unlike a null one.
        field->SetOrigin(info.FieldName.isNull() ? QString("") : info.FieldName);
        if (const TTableShape::TColumn* column = FTableShape.FindColumn(info.FieldName); column && column->Generated)
            field->SetReadOnly(true);
    }
}

void TDLSQLDataSet::PrepareLoader()
{
    FLoader = {};
    for (int column = 0; column < GetFieldDefs().GetCount(); ++column) {
        TField* field = FindField(GetFieldDefs()[column].Name);
        if (!field || field->GetFieldKind() != fkData)
            continue;
        // A key that is not all there finds no row.
        const bool whole = FRunsOnce || GetKeyFields().contains(field);
        FLoader.Add(column, *field, whole ? TBlobLoading::Whole : TBlobLoading::Deferred);
    }
}

std::unique_ptr<TDLDataSetData> TDLSQLDataSet::CreateDataSetData()
{
    // By the key, not by ReadOnly, which may change while the dataset is open.
    std::unique_ptr<TDLBufferedData> store;
    if (GetKeyFieldNames().isEmpty())
        store = std::make_unique<TDLBufferedReadOnlyData>(*this);
    else
        store = std::make_unique<TDLBufferedEditableData>(*this);
    store->SetSmartBuffering(FSmartBuffering);
    store->OnLoadRecords = {this, &TDLSQLDataSet::LoadRecords};
    return store;
}

std::unique_ptr<TDLSQLiteRecData> TDLSQLDataSet::CreateRow()
{
    return std::unique_ptr<TDLSQLiteRecData>(static_cast<TDLSQLiteRecData*>(CreateRecData().release()));
}

void TDLSQLDataSet::DoBeforeClose()
{
    if (FReading)
        throw ELoadRefused(Localize("The dataset cannot be closed while its rows are being read."));
    TDLDataSet::DoBeforeClose();
}

void TDLSQLDataSet::DropRowSource()
{
    FKeyedRows.reset();
    FSortedRows.reset();
}

void TDLSQLDataSet::InternalClose()
{
    FKeptRows.reset();
    TDLDataSet::InternalClose();
    FRetryTimer.stop();
    FSingleSQLHandle.reset();
    FValueReader.reset();
    FReadFailure = nullptr;
    if (!FReloading) {
        DropRowSource();
        FDamageReported = false;
    }
    if (!FKeepOrderClause && !FReloading)
        FOrderClause.clear();
    FLoader = {};
    FSelectInfo = {};
    FTableShape = {};
    FInternalTableName.clear();
    FKeyCollations.clear();
    FEofReached = FCounted = FHasMisplacedRows = FIsView = FReloadRefused = FRenumbered = false;
    Uninitialize();
}

bool TDLSQLDataSet::IsNullWhenEmpty(const TField& field) const
{
    if (FTableShape.IsReference(field.GetOrigin()))
        return true;
    const TTableShape::TColumn* column = FTableShape.FindColumn(field.GetOrigin());
    if (!column || column->NotNull)
        return false;
    return std::ranges::any_of(FDatabase->GetIndexes(FInternalTableName), [&](const TIndexRecord& index) {
        return index.Options == ixUnique &&
               FDatabase->GetIndexFields(FInternalTableName, index.IndexName) == QStringList(column->Name);
    });
}

/// Of the table that the rows come from; "main" where there is no such one table.
QString TDLSQLDataSet::GetSchema() const
{
    return SchemaOrMain(SplitQualifiedName(FInternalTableName).Schema);
}

/// Nothing is closed, so the fields stay: a timer calls this too.
void TDLSQLDataSet::RefreshInPlace()
{
    CheckBrowseMode();
    std::unique_ptr<TSQLHandle> lock;
    WhileReading([&] { lock = LockAnew(); });
    const TBookmark bookmark = GetBookmark();
    const TControlsDisabled disabled(*this);
    FRenumbered = false;
    DropWindow();
    if (const std::optional<qint64> index = FindBookmark(bookmark))
        MoveToRecord(*index);
    Resync();
}

/// Comes before the rows on show are given up, so that a locked file leaves them there.
std::unique_ptr<TSQLHandle> TDLSQLDataSet::LockAnew()
{
    // An open statement would keep the connection looking at the file as it was.
    FDatabase->ResetHandles();
    return FDatabase->LockForReading(GetSchema());
}

void TDLSQLDataSet::DropWindow()
{
    GetStore()->Clear();
    GetStore()->RecordUpdated();
    ApplyFilter();
}

void TDLSQLDataSet::Reload()
{
    // The rows that a write or a pragma has returned cannot be had again without doing its work again.
    if (GetRunsOnce())
        return ApplyFilter();

    std::unique_ptr<TSQLHandle> lock;
    FReloadRefused = true;
    WhileReading([&] {
        lock = LockAnew();
        if (FSortedRows)
            FSortedRows->Invalidate();
        if (!FKeyedRows)
            return;
        FKeyedRows->DropKeptRows();
        FKeyedRows->Revalidate(GetWindow());
        FKeyedRows->ForgetGuessesBefore(FRecordCounting ? std::numeric_limits<qint64>::max() : ExactlyNumberedRows);
    });
    FReloadRefused = false;
    const QScopedValueRollback reloading(FReloading, true);
    const auto dropMarksOfFailure = qScopeGuard([this] {
        if (!GetActive())
            DropRowSource();
    });
    TDLDataSet::Reload();
}

/// Put among rows that others have removed, a new one would not stand where the next reads find it.
void TDLSQLDataSet::DropOutdatedRows()
{
    FKeyedRows->Revalidate(GetWindow());
    if (!FEofReached || FKeyedRows->GetCount())
        return;
    FKeyedRows->ForgetGuessesBefore(ExactlyNumberedRows);
    GetStore()->Clear();
    FEofReached = false;
}

QString TDLSQLDataSet::GetDeclaredType(const TField& field)
{
    const TFieldDef* def = GetActive() ? GetFieldDefs().Find(field.GetFieldName()) : nullptr;
    return def ? static_cast<const TSQLiteFieldDef*>(def)->FullSQLType : QString();
}

QString TDLSQLDataSet::GetDefaultValue(const TField& field)
{
    const TTableShape::TColumn* column = FTableShape.FindColumn(field.GetOrigin());
    return column ? column->DefaultValue : QString();
}

TFieldType TDLSQLDataSet::DataTypeToSupportedDataType(TFieldType dataType) const
{
    if (!FDatabase || FDatabase->SupportsDataType(dataType))
        return TDLDataSet::DataTypeToSupportedDataType(dataType);
    return dataType == ftWideString || dataType == ftWideMemo ? ftString : ftUnknown;
}

QVariant TDLSQLDataSet::GetActualValue(const TField& field)
{
    if (!GetActiveRow())
        return {};
    RequireFullData(field);
    return GetActiveRow()->GetActualValue(field);
}

void TDLSQLDataSet::SetActualValue(TField& field, const QVariant& value)
{
    CheckFieldsWritable();
    if (TDLRecData::IsRowIndexField(field))
        return;
    GetActiveRow()->LoadActualValue(field, value);
    GetActiveRow()->SetModified(field, true);
    FieldChanged(field);
}

QVariant TDLSQLDataSet::GetActualOldValue(const TField& field)
{
    TDLRecData* old = GetOldRecData();
    if (!old)
        return {};
    const TTempState state(*this, dsOldValue, *old);
    return GetActualValue(field);
}

QString TDLSQLDataSet::GetActualDisplayValue(const TField& field) const
{
    return GetActiveRow() ? GetActiveRow()->GetActualDisplayValue(field) : QString();
}

QString TDLSQLDataSet::GetGUIDFieldAsString(const TField& field, TTextQuoting quoting) const
{
    const TDLSQLiteRecData* row = field.GetDataType() == ftGuid ? GetActiveRow() : nullptr;
    switch (row ? row->GetStorageClass(field) : TStorageClass::Null) {
    case TStorageClass::Blob: return BytesToBlobLiteral(row->GetRawData(field));
    case TStorageClass::Text: {
        const QString text = row->GetActualDisplayValue(field);
        return quoting == TTextQuoting::SqlLiteral ? QuotedStr(text) : text;
    }
    default: return TDLDataSet::GetGUIDFieldAsString(field, quoting);
    }
}

bool TDLSQLDataSet::DoCustomLike(const QVariant& source, const QVariant& pattern)
{
    return FDatabase->ReadValue("select ?1 like ?2", {VarToStr(source), VarToStr(pattern)}).toBool();
}
