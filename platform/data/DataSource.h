#pragma once

#include "platform/data/DataSet.h"

class TDataLink;

using TDataChangeEvent = TMethodOf<QObject*, TField*>;

/// The socket between a dataset and the data links of controls and detail datasets: the dataset can be
/// exchanged while the links stay. Owns neither; whichever of the three goes first, the others let go.
class TDataSource : public TComponent {
    Q_OBJECT
    Q_PROPERTY(TDataSet* DataSet READ GetDataSet WRITE SetDataSet)
    Q_PROPERTY(bool Enabled READ GetEnabled WRITE SetEnabled)
    Q_PROPERTY(bool AutoEdit READ GetAutoEdit WRITE SetAutoEdit)
    Q_PROPERTY(TNotifyEvent OnStateChange MEMBER OnStateChange)
    Q_PROPERTY(TDataChangeEvent OnDataChange MEMBER OnDataChange)
public:
    Q_INVOKABLE explicit TDataSource(QObject* owner = nullptr);
    ~TDataSource() override;

    TDataSet* GetDataSet() const { return FDataSet; }
    /// Raises "Circular reference" for a dataset that is itself a detail of this source.
    void SetDataSet(TDataSet* dataSet);
    /// A disabled source looks closed to its links.
    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool enabled);
    bool GetAutoEdit() const { return FAutoEdit; }
    void SetAutoEdit(bool autoEdit) { FAutoEdit = autoEdit; }
    /// The dataset's state as the links last heard it.
    TDataSetState GetState() const { return FState; }

    /// Begins editing when the dataset is browsing and AutoEdit allows it.
    void Edit();
    /// `dataSet` is this source's dataset or, over any number of steps, a master of it.
    bool IsLinkedTo(const TDataSet* dataSet) const;

    TNotifyEvent OnStateChange;
    /// The field that changed; null when the cursor moved or more changed.
    TDataChangeEvent OnDataChange;

private:
    friend class TDataLink;
    friend class TDataSet;

    void DataEvent(TDataEvent event, TField* field);
    void ForEachLink(const std::function<void(TDataLink&)>& notify);
    void UpdateState();
    void DetachDataSet();
    int GetBufferCount() const;

    TDataSet* FDataSet = nullptr;
    QList<TDataLink*> FLinks;
    TDataSetState FState = dsInactive;
    bool FEnabled = true;
    bool FAutoEdit = true;
};
