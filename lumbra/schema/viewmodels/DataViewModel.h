#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/core/threads/Async.h"
#include "lumbra/core/values/DateTimeConversion.h"
#include "lumbra/schema/Environment.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/Table.h"

#include <QDeadlineTimer>

/// The data tab: the rows of the selected table or view, loaded anew when the database changes.
/// A refresh that cannot run now, because of a dialog, an edit or a lock, stays due until it can. One that fails
/// closes the dataset and goes to the program's exception handler. Main thread only.
class TLumbraDataViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TDLTable* DataSet READ GetDataSet)
    Q_PROPERTY(QObject* CurrentObject READ GetCurrentObject WRITE SetCurrentObject)
    Q_PROPERTY(bool ShowImages READ GetShowImages WRITE SetShowImages)
    Q_PROPERTY(int MaxBlobSize READ GetMaxBlobSize WRITE SetMaxBlobSize)
    Q_PROPERTY(bool ShowRecordNumbers READ GetShowRecordNumbers WRITE SetShowRecordNumbers)
    Q_PROPERTY(bool ShowRecordCount READ GetShowRecordCount WRITE SetShowRecordCount)
    Q_PROPERTY(NumTime::TNumTimeType NumTimeType READ GetNumTimeType WRITE SetNumTimeType)

public:
    /// All three outlive the view model.
    TLumbraDataViewModel(const IDatabaseSettings& settings, IColumnsCache& columnsCache, const IMainWindow& window);

    TDLTable* GetDataSet() const { return FDataSet.get(); }
    QObject* GetCurrentObject() const { return FCurrentObject; }
    void SetCurrentObject(QObject* value);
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
    void QueueRefresh();
    void Poll();
    bool CanRefresh() const;
    void RunRefresh();
    void LoadRows();
    void LoadWithNewFields();
    void LoadWithColumnLayout();

    const IDatabaseSettings& FSettings;
    IColumnsCache& FColumnsCache;
    const IMainWindow& FWindow;
    std::unique_ptr<TDLTable> FDataSet = std::make_unique<TDLTable>();
    QObject* FCurrentObject = nullptr;
    bool FShowImages = false;
    int FMaxBlobSize = 0;
    bool FShowRecordNumbers = false;
    TEndWatch FCurrentObjectEnd;
    TNumTimeType FNumTimeType = ntJulianDay;
    /// When the rows were last loaded.
    TVersions FLoaded;
    bool FFieldsOutdated = false;
    bool FRefreshPending = false;
    bool FRefreshing = false;
    /// Changes wait for this, so that a program that writes all the time cannot keep the window busy.
    QDeadlineTimer FPause;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
