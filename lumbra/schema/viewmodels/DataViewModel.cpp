#include "lumbra/schema/viewmodels/DataViewModel.h"

#include "lumbra/core/Exceptions.h"
#include "lumbra/core/logging/Logging.h"
#include "lumbra/schema/model/Metadata.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopedValueRollback>

namespace {

constexpr std::chrono::milliseconds PollInterval(100);
/// The pause after a refresh, as a multiple of the time that it took.
constexpr int PauseFactor = 10;

} // namespace

TLumbraDataViewModel::TLumbraDataViewModel(const IDatabaseSettings& settings, IColumnsCache& columnsCache,
                                           const IMainWindow& window)
    : FSettings(settings), FColumnsCache(columnsCache), FWindow(window)
{
    SetTitle(Localize("Data"));
    FDataSet->SetCacheBlobs(false);
    FAsync->DoEvery(
        [this] {
            Guard([this] { Poll(); });
            return true;
        },
        PollInterval);
}

void TLumbraDataViewModel::SetCurrentObject(QObject* value)
{
    if (value == FCurrentObject)
        return;
    FCurrentObject = value;
    FCurrentObjectEnd.Watch(value, [this] { SetCurrentObject(nullptr); });
    FRefreshPending = false;
    FDataSet->Close();
    const auto* item = qobject_cast<TMetadataBaseItem*>(value);
    const TDLSQLiteMetadata* model = item ? GetOwningMetadata(value) : nullptr;
    FDataSet->SetDatabase(model ? model->GetDatabase() : nullptr);
    if (model) {
        FDataSet->SetTableName(RequoteQualifiedName(item->GetName()));
        FDataSet->SetKeepOrderClause(false);
        FDataSet->SetFiltered(false);
        FDataSet->SetFilter({});
        if (FSettings.GetAutoRefreshData())
            QueueRefresh();
    }
    NotifyPropertyChanged("CurrentObject");
}

void TLumbraDataViewModel::SetShowImages(bool value)
{
    FDataSet->SetCacheBlobs(value);
    if (ChangeProperty(FShowImages, value, "ShowImages"))
        OptionChanged();
}

void TLumbraDataViewModel::SetMaxBlobSize(int value)
{
    if (ChangeProperty(FMaxBlobSize, value, "MaxBlobSize"))
        OptionChanged();
}

void TLumbraDataViewModel::SetShowRecordNumbers(bool value)
{
    if (!ChangeProperty(FShowRecordNumbers, value, "ShowRecordNumbers"))
        return;
    FFieldsOutdated = true;
    OptionChanged();
}

void TLumbraDataViewModel::SetNumTimeType(TNumTimeType value)
{
    if (ChangeProperty(FNumTimeType, value, "NumTimeType"))
        OptionChanged();
}

void TLumbraDataViewModel::TypeMappingsChanged(QObject*)
{
    FFieldsOutdated = true;
    OptionChanged();
}

void TLumbraDataViewModel::OptionChanged()
{
    if (FDataSet->GetActive() && FSettings.GetAutoRefreshData())
        QueueRefresh();
}

void TLumbraDataViewModel::MetadataChange(QObject*)
{
    // Not now: the change may be a post or a delete of the grid's own that the dataset has yet to count.
    FAsync->DoLater({this, &TLumbraDataViewModel::Poll}, toIfNotQueued);
}

void TLumbraDataViewModel::Refresh(QObject*)
{
    if (FDataSet->GetActive())
        FDataSet->CheckBrowseMode();
    FRefreshPending = FDataSet->GetDatabase() != nullptr;
    FPause = {};
    if (CanRefresh())
        RunRefresh();
}

void TLumbraDataViewModel::QueueRefresh()
{
    FRefreshPending = true;
    FPause = {};
    FAsync->DoLater({this, &TLumbraDataViewModel::Poll}, toIfNotQueued);
}

TLumbraDataViewModel::TVersions TLumbraDataViewModel::GetVersions() const
{
    const TDLSQLiteDatabase& database = *FDataSet->GetDatabase();
    return {database.GetSchemaVersion(), database.GetDataVersion(),
            database.GetTotalChanges() - FDataSet->GetPostedChanges(), database.GetRollbackCount()};
}

void TLumbraDataViewModel::Poll()
{
    if (!CanRefresh() || FWindow.IsEditingInGrid())
        return;
    const TVersions versions = GetVersions();
    if (FSettings.GetAutoRefreshData() && FDataSet->GetActive() && versions != FLoaded)
        FRefreshPending = true;
    // After a rollback the rows on show are not merely old: they were never stored.
    const bool mayWait = versions.Rollbacks == FLoaded.Rollbacks;
    if (!FRefreshPending || (mayWait && !FPause.hasExpired()))
        return;
    // Nobody has asked for this refresh, so the window must not stand still for another program's lock.
    const TDLSQLiteDatabase::TNoWaiting noWaiting(*FDataSet->GetDatabase());
    RunRefresh();
}

bool TLumbraDataViewModel::CanRefresh() const
{
    const TDLSQLiteDatabase* database = FDataSet->GetDatabase();
    return database && database->GetConnected() && !database->IsBusy() && !FRefreshing && !FDataSet->IsEditing() &&
           FWindow.IsActive();
}

void TLumbraDataViewModel::RunRefresh()
{
    const QScopedValueRollback refreshing(FRefreshing, true);
    const auto start = std::chrono::steady_clock::now();
    try {
        LoadRows();
        FRefreshPending = false;
    } catch (const Exception& failure) {
        if (!IsLockFailure(failure)) {
            FRefreshPending = false;
            HandleCurrentException();
            FDataSet->Close();
        }
    }
    FPause.setRemainingTime(PauseFactor * (std::chrono::steady_clock::now() - start));
}

void TLumbraDataViewModel::LoadRows()
{
    // The versions must not lag behind the file: it is by them that a changed table gets new fields.
    FDataSet->GetDatabase()->ResetHandles();
    FDataSet->GetDatabase()->CheckChanges();
    // The model may just have learnt that the table is gone.
    if (!FDataSet->GetDatabase())
        return;

    const TVersions versions = GetVersions();
    const TControlsDisabled disabled(*FDataSet);
    if (!FDataSet->GetActive())
        LoadWithColumnLayout();
    else if (FFieldsOutdated || versions.Schema != FLoaded.Schema)
        LoadWithNewFields();
    else
        FDataSet->Refresh();
    FLoaded = versions;
    FFieldsOutdated = false;
}

/// Keeps the order and the current row.
void TLumbraDataViewModel::LoadWithNewFields()
{
    // The rows stay on show unless the file can be read, and this keeps it readable until they are back.
    TDLSQLiteDatabase& database = *FDataSet->GetDatabase();
    const QString schema = SplitObjectName(FDataSet->GetTableName()).Schema;
    const auto lock = database.PrepareSQL("select count(*) from " + QuoteName(schema, "sqlite_master"));
    lock->Step();

    const QString key = FDataSet->GetKeyFieldNames();
    const QVariantList keyValues = FDataSet->IsEmpty() ? QVariantList() : FDataSet->GetFieldValues(key);
    FDataSet->SetKeepOrderClause(true);
    LoadWithColumnLayout();
    if (!keyValues.isEmpty() && key == FDataSet->GetKeyFieldNames())
        FDataSet->Locate(key, keyValues);
}

void TLumbraDataViewModel::LoadWithColumnLayout()
{
    const QString alias = FDataSet->GetDatabase()->GetAliasName();
    const QString table = FDataSet->GetTableName();
    const TRecordNumbers recordNumbers = FShowRecordNumbers ? TRecordNumbers::Show : TRecordNumbers::Hide;
    const QStringList layout = FColumnsCache.GetColumns(alias, table);
    try {
        RebuildDataSetFields(*FDataSet, layout, recordNumbers);
    } catch (const Exception& failure) {
        if (layout.isEmpty() || IsLockFailure(failure))
            throw;
        TLogging::LogFailure("TLumbraDataViewModel.LoadWithColumnLayout", std::current_exception());
        FColumnsCache.SetColumns(alias, table, {});
        RebuildDataSetFields(*FDataSet, {}, recordNumbers);
    }
}
