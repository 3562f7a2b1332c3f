#pragma once

#include "platform/data/DataSource.h"

/// How a control or a detail dataset listens to a data source: derive and override what you need.
/// Owned by that listener, which may destroy it at any time, also from inside a notification.
class TDataLink {
public:
    TDataLink() = default;
    virtual ~TDataLink();
    Q_DISABLE_COPY_MOVE(TDataLink)

    TDataSource* GetDataSource() const { return FDataSource; }
    virtual void SetDataSource(TDataSource* dataSource);
    TDataSet* GetDataSet() const { return FDataSource ? FDataSource->GetDataSet() : nullptr; }

    bool GetActive() const { return FActive; }
    bool GetEditing() const { return FEditing; }
    bool GetReadOnly() const { return FReadOnly; }
    void SetReadOnly(bool readOnly);
    /// Begins editing where that is allowed; answers whether the dataset is editing now.
    bool Edit();

    /// How many neighbouring rows the dataset keeps for this link.
    int GetBufferCount() const { return FBufferCount; }
    void SetBufferCount(int count);
    /// How many of those rows exist.
    int GetRecordCount() const;
    /// Which of them the fields read. Setting it sends no event: put it back when done reading.
    int GetActiveRecord() const;
    void SetActiveRecord(int record);

protected:
    /// Hands each event to the function below that stands for it.
    virtual void DataEvent(TDataEvent event, TField* field);
    virtual void ActiveChanged() {}
    virtual void EditingChanged() {}
    virtual void LayoutChanged() { DataSetChanged(); }
    virtual void DataSetChanged() { RecordChanged(nullptr); }
    virtual void DataSetScrolled() { DataSetChanged(); }
    /// `field` is null when any value may have changed.
    virtual void RecordChanged(TField* /*field*/) {}
    virtual void UpdateData() {}
    virtual void CheckBrowseMode() {}

private:
    friend class TDataSource;

    void Detach();
    void UpdateActive();
    void UpdateEditing();
    void UpdateFirstRecord();

    TDataSource* FDataSource = nullptr;
    int FBufferCount = 1;
    int FFirstRecord = 0;
    bool FActive = false;
    bool FEditing = false;
    bool FReadOnly = false;
};

/// The link of a detail dataset to its master. It ends the detail's edit before the master moves, and
/// refuses, with "Circular reference", a source that leads back to the detail.
class TDetailDataLink : public TDataLink {
public:
    explicit TDetailDataLink(TDataSet& detail) : FDetail(detail) {}

    TDataSet& GetDetailDataSet() const { return FDetail; }
    void SetDataSource(TDataSource* dataSource) override;

protected:
    void CheckBrowseMode() override;

private:
    TDataSet& FDetail;
};

/// A detail's link to certain fields of its master. While the detail is open it reports that their
/// values may have changed (OnMasterChange) or that the master is gone (OnMasterDisable).
class TMasterDataLink : public TDetailDataLink {
public:
    using TDetailDataLink::TDetailDataLink;

    /// Separated by ";".
    const QString& GetFieldNames() const { return FFieldNames; }
    void SetFieldNames(const QString& fieldNames);
    /// Those fields of the master; none while it is closed.
    QList<TField*> GetFields() const;

    /// The sender is the detail dataset.
    TNotifyEvent OnMasterChange;
    TNotifyEvent OnMasterDisable;

protected:
    void ActiveChanged() override;
    void RecordChanged(TField* field) override;

private:
    void Fire(const TNotifyEvent& event);

    QString FFieldNames;
};
