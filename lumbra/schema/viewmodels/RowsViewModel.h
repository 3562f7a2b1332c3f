#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/core/threads/Async.h"
#include "lumbra/schema/Environment.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/sqlite/Storage.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"

#include <QDeadlineTimer>

/// The base of the tabs that show rows of a database and load them anew when it changes.
/// A refresh that cannot run now, because of a dialog, an edit or a lock, stays due until it can, and so does any while
/// another tab hides the rows. One that fails closes the dataset. Main thread only.
class TRowsViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(bool Shown READ GetShown WRITE SetShown)
    Q_PROPERTY(bool ShowImages READ GetShowImages WRITE SetShowImages)
    Q_PROPERTY(int MaxBlobSize READ GetMaxBlobSize WRITE SetMaxBlobSize)
    Q_PROPERTY(bool ShowRecordNumbers READ GetShowRecordNumbers WRITE SetShowRecordNumbers)
    Q_PROPERTY(bool ShowRecordCount READ GetShowRecordCount WRITE SetShowRecordCount)
    Q_PROPERTY(NumTime::TNumTimeType NumTimeType READ GetNumTimeType WRITE SetNumTimeType)
public:
    /// The handler runs the loadings that the user waits for: the first one, and those by Refresh.
    TMethodOf<const std::function<void()>&> OnLongWork = [](const std::function<void()>& work) { work(); };
    /// The same for the refreshes that follow a change.
    TMethodOf<const std::function<void()>&> OnUnaskedWork = OnLongWork;

    TDLSQLDataSet& Rows() const { return *FDataSet; }

    /// Whether somebody can see the rows.
    bool GetShown() const { return FIsVisible; }
    void SetShown(bool value);
    bool GetShowImages() const { return FShowImages; }
    void SetShowImages(bool value);
    int GetMaxBlobSize() const { return FMaxBlobSize; }
    void SetMaxBlobSize(int value);
    bool GetShowRecordNumbers() const { return FShowRecordNumbers; }
    void SetShowRecordNumbers(bool value);
    bool GetShowRecordCount() const { return FDataSet->GetRecordCounting(); }
    void SetShowRecordCount(bool value) { FDataSet->SetRecordCounting(value); }
    TNumTimeType GetNumTimeType() const { return FNumTimeType; }
    void SetNumTimeType(TNumTimeType value);

    Q_INVOKABLE void MetadataChange(QObject* Sender);
    Q_INVOKABLE void TypeMappingsChanged(QObject* Sender);
    /// At once, and whether or not the user has asked for automatic refreshes.
    Q_INVOKABLE void Refresh(QObject* Sender);

protected:
    /// Settings and window outlive the view model.
    TRowsViewModel(std::unique_ptr<TDLSQLDataSet> dataSet, const IDatabaseSettings& settings,
                   const IMainWindow& window);

    TRecordNumbers GetRecordNumbers() const;
    /// Does nothing unless the user wants automatic refreshes.
    void QueueRefresh();
    void CancelRefresh() { FRefreshPending = FHasRows = false; }
    /// The rows have just been loaded, by whatever means.
    void MarkLoaded();

    virtual bool CanReload() const { return true; }
    /// Opens the dataset with new fields.
    virtual void LoadWithColumnLayout() = 0;
    /// Runs while the failure is being caught.
    virtual void RefreshFailed() = 0;
    /// The schema of the file that the rows come from, as far as that is known.
    virtual QString GetSourceSchema() const = 0;

private:
    struct TVersions {
        bool operator==(const TVersions&) const = default;

        QString Schema;
        QString Data;
        /// Without the rows that the grid itself posted: those are on show already.
        qint64 ForeignChanges = 0;
        qint64 Rollbacks = 0;
    };

    TVersions GetVersions() const;
    void OptionChanged();
    void CheckAutoRefresh();
    bool CanRefresh() const;
    bool ShouldRefreshInPlace(const TVersions& versions) const;
    void RunRefresh();
    void RunRefreshInPlace(const TVersions& versions);
    bool TryLoading(const std::function<void()>& load, QDeadlineTimer& pause);
    void LoadRows();
    void LoadWithNewFields();

    const IDatabaseSettings& FSettings;
    const IMainWindow& FWindow;
    std::unique_ptr<TDLSQLDataSet> FDataSet;
    bool FIsVisible = true;
    bool FShowImages = false;
    int FMaxBlobSize = 0;
    bool FShowRecordNumbers = false;
    TNumTimeType FNumTimeType = ntJulianDay;

    /// When the rows were last loaded.
    TVersions FLoaded;
    /// When the sorted rows on show last got their values, without being sorted anew.
    TVersions FShown;
    bool FFieldsOutdated = false;
    bool FRefreshPending = false;
    /// The last loading has worked. If the dataset is closed all the same, it has met a schema that is no longer its
    /// own.
    bool FHasRows = false;
    bool FRefreshing = false;
    /// Changes wait for this, so that a program that writes all the time cannot keep the window busy.
    QDeadlineTimer FPause;
    QDeadlineTimer FPauseInPlace;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
