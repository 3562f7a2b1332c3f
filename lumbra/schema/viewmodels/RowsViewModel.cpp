#include "lumbra/schema/viewmodels/RowsViewModel.h"

#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "platform/rtl/Guard.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

constexpr std::chrono::milliseconds PollInterval(100);
/// The pause after a refresh, as a multiple of the time that it took.
constexpr int PauseFactor = 10;

} // namespace

TRowsViewModel::TRowsViewModel(std::unique_ptr<TDLSQLDataSet> dataSet, const IDatabaseSettings& settings,
                               const IMainWindow& window)
    : FSettings(settings), FWindow(window), FDataSet(std::move(dataSet))
{
    FDataSet->SetCacheBlobs(false);
    FAsync->DoEvery(
        [this] {
            Guard([this] { CheckAutoRefresh(); });
            return true;
        },
        PollInterval);
}

void TRowsViewModel::SetShown(bool value)
{
    if (ChangeProperty(FIsVisible, value, "Shown") && value)
        FAsync->DoLater({this, &TRowsViewModel::CheckAutoRefresh}, toIfNotQueued);
}

void TRowsViewModel::SetShowImages(bool value)
{
    FDataSet->SetCacheBlobs(value);
    if (ChangeProperty(FShowImages, value, "ShowImages"))
        OptionChanged();
}

void TRowsViewModel::SetMaxBlobSize(int value)
{
    if (ChangeProperty(FMaxBlobSize, value, "MaxBlobSize"))
        OptionChanged();
}

void TRowsViewModel::SetShowRecordNumbers(bool value)
{
    if (!ChangeProperty(FShowRecordNumbers, value, "ShowRecordNumbers"))
        return;
    FFieldsOutdated = true;
    OptionChanged();
}

void TRowsViewModel::SetNumTimeType(TNumTimeType value)
{
    if (ChangeProperty(FNumTimeType, value, "NumTimeType"))
        OptionChanged();
}

void TRowsViewModel::TypeMappingsChanged(QObject*)
{
    FFieldsOutdated = true;
    OptionChanged();
}

void TRowsViewModel::OptionChanged()
{
    if (FDataSet->GetActive())
        QueueRefresh();
}

void TRowsViewModel::MetadataChange(QObject*)
{
    // Not now: the change may be a post or a delete of the grid's own that the dataset has yet to count.
    FAsync->DoLater({this, &TRowsViewModel::CheckAutoRefresh}, toIfNotQueued);
}

void TRowsViewModel::Refresh(QObject*)
{
    if (FDataSet->GetActive() && !IsInUntouchedRow(*FDataSet))
        FDataSet->CheckBrowseMode();
    FRefreshPending = FDataSet->GetDatabase() != nullptr;
    FPause = {};
    const auto refresh = [this] { RunRefresh(); };
    // The record may no longer match the filter, and what is typed next was meant for it.
    if (CanRefresh())
        OnLongWork([&] { FDataSet->GetActive() ? FDataSet->RefreshKeepingChoice(refresh) : refresh(); });
}

TRecordNumbers TRowsViewModel::GetRecordNumbers() const
{
    return FShowRecordNumbers ? TRecordNumbers::Show : TRecordNumbers::Hide;
}

void TRowsViewModel::MarkLoaded()
{
    FLoaded = FShown = GetVersions();
    FFieldsOutdated = FRefreshPending = false;
    FHasRows = true;
}

void TRowsViewModel::QueueRefresh()
{
    if (!FSettings.GetAutoRefreshData())
        return;
    FRefreshPending = true;
    FPause = {};
    FAsync->DoLater({this, &TRowsViewModel::CheckAutoRefresh}, toIfNotQueued);
}

TRowsViewModel::TVersions TRowsViewModel::GetVersions() const
{
    const TDLSQLiteDatabase& database = *FDataSet->GetDatabase();
    return {database.GetSchemaVersion(), database.GetDataVersion(),
            database.GetTotalChanges() - FDataSet->GetPostedChanges(), database.GetRollbackCount()};
}

void TRowsViewModel::CheckAutoRefresh()
{
    // Only rows that are on show have to stay there.
    const bool isOnShow = FDataSet->GetActive();
    if (!CanRefresh() || (isOnShow && FWindow.IsEditingInGrid()))
        return;
    const TVersions versions = GetVersions();
    // After a rollback the rows on show are not merely old: they were never stored.
    const bool mayWait = versions.Rollbacks == FLoaded.Rollbacks;
    if (isOnShow && mayWait && versions != FLoaded && FWindow.HasRecentInput())
        return;
    const bool isOutdated = FDataSet->GetActive() ? versions != FLoaded : FHasRows && versions.Schema != FLoaded.Schema;
    if (FSettings.GetAutoRefreshData() && isOutdated)
        FRefreshPending = true;
    if (!FRefreshPending ||
        (FDataSet->GetActive() && FDataSet->GetDatabase()->IsTransactionUntouched(GetSourceSchema())))
        return;
    // Nobody has asked for this refresh, so the window must not stand still for another program's lock.
    const TDLSQLiteDatabase::TNoWaiting noWaiting(*FDataSet->GetDatabase());
    const auto refresh = [&] {
        if (mayWait && ShouldRefreshInPlace(versions))
            RunRefreshInPlace(versions);
        else if (!mayWait || FPause.hasExpired())
            FDataSet->GetActive() ? OnUnaskedWork([this] { RunRefresh(); }) : RunRefresh();
    };
    // The first loading is part of what the user has opened.
    if (!FHasRows)
        refresh();
    else if (versions.ForeignChanges != FLoaded.ForeignChanges)
        FDataSet->RefreshKeepingChoice(refresh);
    else
        FDataSet->RefreshUnasked(refresh);
}

/// A sort takes long, so the values on show are renewed before it and while it waits, though never in its stead.
bool TRowsViewModel::ShouldRefreshInPlace(const TVersions& versions) const
{
    const bool sortIsDue = FShown != FLoaded && FPause.hasExpired();
    return FDataSet->CanRefreshInPlace() && versions != FShown && versions.Schema == FLoaded.Schema && !sortIsDue &&
           FPauseInPlace.hasExpired();
}

bool TRowsViewModel::CanRefresh() const
{
    const TDLSQLiteDatabase* database = FDataSet->GetDatabase();
    // An empty new row opens behind each one that was typed, and is no edit.
    return database && database->GetConnected() && !database->IsBusy() && !FRefreshing &&
           (IsInEmptyRow(*FDataSet) || !FDataSet->IsEditing()) && FIsVisible && FWindow.IsActive() && CanReload();
}

void TRowsViewModel::RunRefresh()
{
    if (TryLoading([this] { LoadRows(); }, FPause))
        FRefreshPending = false;
}

void TRowsViewModel::RunRefreshInPlace(const TVersions& versions)
{
    if (TryLoading([this] { FDataSet->RefreshInPlace(); }, FPauseInPlace))
        FShown = versions;
}

/// Sets the pause by the time that it took. After a lock the refresh stays due, after any other failure it does not.
bool TRowsViewModel::TryLoading(const std::function<void()>& load, QDeadlineTimer& pause)
{
    const QScopedValueRollback refreshing(FRefreshing, true);
    const auto start = std::chrono::steady_clock::now();
    const auto setPause =
        qScopeGuard([&] { pause.setRemainingTime(PauseFactor * (std::chrono::steady_clock::now() - start)); });
    try {
        const TUntouchedRowPause untouchedRow(*FDataSet);
        load();
        return true;
    } catch (const Exception& failure) {
        if (!IsLockFailure(failure)) {
            FRefreshPending = FHasRows = false;
            RefreshFailed();
            FDataSet->Close();
        }
        return false;
    }
}

void TRowsViewModel::LoadRows()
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
        OnLongWork([this] { LoadWithColumnLayout(); });
    else if (FFieldsOutdated || versions.Schema != FLoaded.Schema)
        LoadWithNewFields();
    else
        FDataSet->Refresh();
    // Stopped before the first row: the next painting would go on waiting for it.
    if (FDataSet->GetAborted() && FDataSet->IsEmpty())
        FDataSet->Close();
    FLoaded = FShown = versions;
    FFieldsOutdated = false;
    FHasRows = FDataSet->GetActive();
}

/// Keeps the order and the current row.
void TRowsViewModel::LoadWithNewFields()
{
    // The rows stay on show unless the file can be read, and this keeps it readable until they are back.
    const auto lock = FDataSet->GetDatabase()->LockForReading(GetSourceSchema());

    const QString key = FDataSet->GetKeyFieldNames();
    const QVariantList keyValues = FDataSet->IsEmpty() ? QVariantList() : FDataSet->GetFieldValues(key);
    const qint64 recNo = FDataSet->GetRecNo();
    FDataSet->SetKeepOrderClause(true);
    LoadWithColumnLayout();
    if (!keyValues.isEmpty() && key == FDataSet->GetKeyFieldNames())
        FDataSet->Locate(key, keyValues);
    else if (key.isEmpty() && recNo > 1)
        FDataSet->SetRecNo(recNo);
}
