#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/core/threads/ThreadTimer.h"
#include "lumbra/schema/model/MetadataList.h"

/// The Log tab: a row for each statement that an open database runs or refuses. It keeps fewer than 20,000 rows,
/// and of a long statement only the beginning. Grids hear of a burst of rows once, after its end. Main thread only.
class TLumbraLogViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TDataSet* DataSet READ GetDataSet)
    Q_PROPERTY(TMetadataList* MetadataList READ GetMetadataList WRITE SetMetadataList)
public:
    Q_INVOKABLE TLumbraLogViewModel();

    TDataSet* GetDataSet() { return &FDataSet; }
    /// Not owned. Its connections are logged, also those that come later.
    TMetadataList* GetMetadataList() const { return FMetadataList; }
    void SetMetadataList(TMetadataList* value);

    /// The time is in milliseconds; it and the code are -1 where there is none.
    /// The sender may be in the middle of a statement, and is asked nothing but its alias.
    void Add(QObject* sender, const QString& sql, qint64 threadID, int errorCode, qint64 time);
    Q_INVOKABLE void DatabaseOnProfile(QObject* Sender, const QString& SQL, quint64 Time);
    Q_INVOKABLE void DatabaseAfterPrepare(QObject* Sender, const QString& SQL, int ErrorCode);
    Q_INVOKABLE void Clear(QObject* Sender);

private:
    void CreateFields();
    void Hook(const TDLSQLiteMetadata& metadata, TZentCollectionNotification action);
    void DatabasesNotify(QObject* sender, QObject* item, TZentCollectionNotification action);
    void DeleteRowsUpTo(qint64 lastID);
    void ShowNewRows(QObject* sender);

    QPointer<TMetadataList> FMetadataList;
    const TZentCollectionNotifyEvent FObserver{this, &TLumbraLogViewModel::DatabasesNotify};
    TDLMemDataSet FDataSet;
    /// Set during a burst.
    std::optional<TControlsDisabled> FGridsWaiting;
    TThreadTimer FRefreshTimer;
    qint64 FLastID = 0;
    TDateTime FFirstTime;
};
