#pragma once

#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/objects/Collections.h"
#include "lumbra/ui/objecteditor/Context.h"
#include "lumbra/ui/objecteditor/ObjectDataSetData.h"
#include "platform/data/DataSource.h"

/// Shows an object list as a dataset: a record for each item and a field for each published property, with objects
/// as JSON. Posts and deletes reach the list, and changes of the list or its items reach the records; those that
/// come during an edit or an update of the list show at its end. The cursor stays with its object.
/// It doesn't own the list, and closes when that ends. It needs no widgets. Main thread only.
class TDLObjectDataSet : public TDLDataSet {
    Q_OBJECT
public:
    explicit TDLObjectDataSet(QObject* owner = nullptr);
    ~TDLObjectDataSet() override;

    // Items, string size and record numbers change only while the dataset is closed.
    TZentObjectListBase* GetItems() const { return static_cast<TZentObjectListBase*>(FItemsEnd.Subject()); }
    void SetItems(TZentObjectListBase* value);
    /// With 0 texts are memo fields.
    int GetMaxStringSize() const { return FMaxStringSize; }
    void SetMaxStringSize(int value);
    bool GetShowRecNo() const { return FShowRecNo; }
    void SetShowRecNo(bool value);

    TClass GetItemClass() const { return RequireItems().GetItemClass(); }
    /// Null without a current record, and while that is being inserted.
    QObject* GetCurrent() const;
    /// Stays, and answers false, when no row shows the object.
    bool GotoObject(const QObject* object);

    /// A new object with the values of the active record.
    std::unique_ptr<QObject> ActiveRecordToObject() const;
    /// A clone of the current object, which knows what no field holds, with the values of the edit in progress.
    std::unique_ptr<QObject> CloneEditedObject() const;
    /// Of the list; both count from 1.
    void Exchange(int recNo1, int recNo2);

    /// Makes the fields anew, with the titles of the item class's view model. Those that it doesn't describe are
    /// hidden.
    void ApplyColumnAttributes(const TEditorContextRef& context = {});

protected:
    void InternalOpen() override;
    void InternalClose() override;
    void InternalInitFieldDefs() override;
    std::unique_ptr<TDLDataSetData> CreateDataSetData() override;
    TDLRecDataClass GetRecDataClass() const override { return RecDataClassOf<TObjectRecData>; }
    void InternalInsert() override;
    std::optional<qint64> WriteRecord(qint64 position) override;
    void EraseRecord(qint64 position) override;
    void Reload() override { ShowObjects(RequireItems().Objects()); }

private:
    TZentObjectListBase& RequireItems() const;
    TDLObjectDataSetData& Store() const { return static_cast<TDLObjectDataSetData&>(*GetDataSetData()); }
    QObject* InsertObject(qint64 position);

    void ListChanged(QObject* sender, QObject* item, TZentCollectionNotification action);
    void ItemAdded(QObject* item);
    void ItemLeaving(QObject* item);
    void ItemChanged(QObject* item, const QString& propertyName);
    void ObserveItem(QObject* item);
    bool CanFollowNow() const { return GetState() == dsBrowse && !FListUpdate && !FOwnItem; }
    void FollowList();
    void ShowObjects(const QList<QObject*>& objects);

    TEndWatch FItemsEnd;
    /// Tells the dataset itself when an edit has ended.
    TDataSource FOwnSource;
    std::optional<TControlsDisabled> FListUpdate;
    /// The item that this dataset is adding to the list or deleting from it.
    const QObject* FOwnItem = nullptr;
    bool FReloadPending = false;
    int FMaxStringSize = 0;
    bool FShowRecNo = true;
};
