#include "lumbra/ui/objecteditor/ObjectDataSet.h"

#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/ui/objecteditor/ObjectEditor.h"
#include "platform/rtl/Guard.h"

#include <QScopedValueRollback>

namespace {

using enum TDLObjectDataSetData::TFieldChoice;

void AddFieldDef(TFieldDefs& defs, const TPropertyInfo& property, int maxStringSize)
{
    const auto add = [&](TFieldType type, int size = 0) {
        defs.Add(property.Name(), type, size, property.IsWritable() ? TFieldAttributes() : faReadonly);
    };
    switch (property.Kind()) {
    case TTypeKind::Integer: return add(ftInteger);
    case TTypeKind::Int64: return add(ftLargeint);
    case TTypeKind::Boolean: return add(ftBoolean);
    case TTypeKind::Character: return add(ftWideString, 1);
    case TTypeKind::Enumeration:
    case TTypeKind::Set:
    case TTypeKind::String:
    case TTypeKind::Object: return add(maxStringSize > 0 ? ftWideString : ftWideMemo, maxStringSize);
    case TTypeKind::Currency: return add(ftCurrency);
    case TTypeKind::Date: return add(ftDate);
    case TTypeKind::Time: return add(ftTime);
    case TTypeKind::DateTime: return add(ftDateTime);
    case TTypeKind::Double: return add(ftFloat);
    case TTypeKind::Single: return;
    default:
        throw Exception("TDLObjectDataSet: Unsupported property type " + property.Name() + ": " +
                        KindName(property.Kind()));
    }
}

} // namespace

TDLObjectDataSet::TDLObjectDataSet(QObject* owner) : TDLDataSet(owner)
{
    FOwnSource.SetDataSet(this);
    FOwnSource.OnDataChange = {this, [this](QObject*, TField*) {
                                   if (FReloadPending)
                                       FollowList();
                               }};
}

TDLObjectDataSet::~TDLObjectDataSet()
{
    AnnounceDestruction();
    Shutdown();
    FListUpdate.reset();
}

void TDLObjectDataSet::SetItems(TZentObjectListBase* value)
{
    if (value == GetItems())
        return;
    CheckInactive();
    const TZentCollectionNotifyEvent observer{this, &TDLObjectDataSet::ListChanged};
    if (GetItems())
        GetItems()->RemoveObserver(observer);
    FListUpdate.reset();
    FItemsEnd.Watch(value, [this] {
        Shutdown();
        FListUpdate.reset();
    });
    if (value)
        value->AddObserver(observer);
}

void TDLObjectDataSet::SetMaxStringSize(int value)
{
    CheckInactive();
    FMaxStringSize = value;
}

void TDLObjectDataSet::SetShowRecNo(bool value)
{
    CheckInactive();
    FShowRecNo = value;
}

TZentObjectListBase& TDLObjectDataSet::RequireItems() const
{
    if (!GetItems())
        throw Exception("Unassigned Items property of TDLObjectDataSet");
    return *GetItems();
}

QObject* TDLObjectDataSet::GetCurrent() const
{
    const auto* record = static_cast<const TObjectRecData*>(GetActiveRecData());
    return record ? record->Object.data() : nullptr;
}

bool TDLObjectDataSet::GotoObject(const QObject* object)
{
    CheckBrowseMode();
    for (qint64 position = 0; object && position < Store().GetCount(); ++position) {
        if (Store().ObjectAt(position) == object)
            return TryGotoBookmark(GetBookmarkForRecNo(position + 1));
    }
    return false;
}

std::unique_ptr<QObject> TDLObjectDataSet::ActiveRecordToObject() const
{
    CheckActive();
    std::unique_ptr<QObject> object = CreateClass(GetItemClass());
    if (const TDLRecData* record = GetActiveRecData())
        Store().RecordToObject(*record, *object, All);
    return object;
}

std::unique_ptr<QObject> TDLObjectDataSet::CloneEditedObject() const
{
    if (!GetCurrent())
        return ActiveRecordToObject();
    std::unique_ptr<QObject> clone = CloneObject(GetCurrent());
    if (IsEditing())
        Store().RecordToObject(*GetActiveRecData(), *clone, Modified);
    return clone;
}

void TDLObjectDataSet::Exchange(int recNo1, int recNo2)
{
    RequireItems().Exchange(recNo1 - 1, recNo2 - 1);
}

void TDLObjectDataSet::ApplyColumnAttributes(const TEditorContextRef& context)
{
    const std::unique_ptr<TObjectViewModel> viewModel = TObjectEditor::CreateViewModel(GetItemClass(), context);
    const bool wasActive = GetActive();
    Close();
    GetFields().Clear();
    UpdateFieldDefs();
    CreateFields();
    for (TField* field : GetFields()) {
        const TProperty* descriptor = viewModel->PropertyByName(field->GetFieldName());
        field->SetVisible(descriptor && !descriptor->IsFalse("ColumnVisible"));
        if (!descriptor)
            continue;
        field->SetDisplayLabel(descriptor->GetValue("ColumnTitle"));
        field->SetReadOnly(field->GetReadOnly() || descriptor->IsTrue("ReadOnly"));
    }
    for (int place = 0; const auto& descriptor : viewModel->Properties()) {
        if (TField* field = FindField(descriptor->Name))
            field->SetIndex(place++);
    }
    SetActive(wasActive);
}

void TDLObjectDataSet::InternalInitFieldDefs()
{
    const TClass itemClass = GetItemClass();
    if (!itemClass)
        throw Exception("Unassigned object class");
    TFieldDefs& defs = GetFieldDefs();
    defs.Clear();
    if (FShowRecNo && !itemClass.FindProperty(RecNoFieldName))
        defs.Add(RecNoFieldName, ftInteger, 0, faReadonly);
    for (const TPropertyInfo& property : itemClass.Properties())
        AddFieldDef(defs, property, FMaxStringSize);
}

std::unique_ptr<TDLDataSetData> TDLObjectDataSet::CreateDataSetData()
{
    return std::make_unique<TDLObjectDataSetData>(*this, GetItemClass());
}

void TDLObjectDataSet::InternalOpen()
{
    TDLDataSet::InternalOpen();
    Store().Arrange(GetItems()->Objects());
    for (QObject* item : GetItems()->Objects())
        ObserveItem(item);
}

void TDLObjectDataSet::InternalClose()
{
    FReloadPending = false;
    TDLDataSet::InternalClose();
}

void TDLObjectDataSet::InternalInsert()
{
    TDLDataSet::InternalInsert();
    Store().ObjectToRecord(*CreateClass(GetItemClass()), *GetActiveRecData(), GetStorePosition());
    GetActiveRecData()->ClearModifiedFlag();
}

/// The stored record reads the object again, and so shows what the setters have kept.
std::optional<qint64> TDLObjectDataSet::WriteRecord(qint64 position)
{
    auto& record = static_cast<TObjectRecData&>(*GetActiveRecData());
    if (GetState() == dsInsert)
        record.Object = InsertObject(position);
    else if (record.Object)
        Store().RecordToObject(record, *record.Object, Modified);
    CheckActive();
    Assert(record.Object != nullptr, "The object of the record is gone");
    // A filter judges this record, not the stored one.
    if (GetFiltered())
        Store().ObjectToRecord(*record.Object, record, position);
    return position;
}

/// The list gets the object only once that has taken all its values.
QObject* TDLObjectDataSet::InsertObject(qint64 position)
{
    TZentObjectListBase& items = RequireItems();
    std::unique_ptr<QObject> object = CreateClass(GetItemClass());
    Store().RecordToObject(*GetActiveRecData(), *object, Modified);
    Assert(items.GetOwnsObjects(), "The list does not own its items");

    const QObject* successor = Store().ObjectAt(position);
    const int index = successor ? items.IndexOf(successor) : -1;
    const QPointer<QObject> added = object.release();
    const QScopedValueRollback<const QObject*> own(FOwnItem, added);
    try {
        items.Insert(index >= 0 ? index : items.Count(), added);
    } catch (...) {
        // An observer has failed, and the list has the object all the same.
        FReloadPending = true;
        HandleException();
    }
    return added;
}

void TDLObjectDataSet::EraseRecord(qint64)
{
    const int index = RequireItems().IndexOf(GetCurrent());
    const QScopedValueRollback<const QObject*> own(FOwnItem, GetCurrent());
    if (index >= 0)
        GetItems()->Delete(index);
}

void TDLObjectDataSet::ListChanged(QObject*, QObject* item, TZentCollectionNotification action)
{
    if (action == vnBeginUpdate) {
        FListUpdate.emplace(*this);
    } else if (action == vnEndUpdate) {
        const TControlsDisabled untilReloaded(*this);
        FListUpdate.reset();
        if (FReloadPending)
            FollowList();
    } else if (!GetActive()) {
        return;
    } else if (action == vnAdded) {
        ItemAdded(item);
    } else if (action == vnModified) {
        ItemChanged(item, {});
    } else if (action == vnListModified) {
        FollowList();
    } else {
        ItemLeaving(item);
    }
}

/// A list reports the changes of the items that it owns; only the others need watching.
void TDLObjectDataSet::ObserveItem(QObject* item)
{
    if (GetItems()->GetOwnsObjects() && qobject_cast<TNotifyPropertyChanged*>(item))
        return;
    if (auto* notifying = dynamic_cast<INotifyPropertyChanged*>(item))
        notifying->AddObserver({this, &TDLObjectDataSet::ItemChanged});
}

void TDLObjectDataSet::ItemAdded(QObject* item)
{
    ObserveItem(item);
    if (item == FOwnItem)
        return;
    // Filling a list item by item must not arrange all records each time.
    const bool appended = GetItems()->Count() == Store().GetCount() + 1 && GetItems()->Objects().last() == item;
    if (!appended || FReloadPending || !CanFollowNow() || GetFiltered() || IsEmpty())
        return FollowList();
    Store().AppendObject(item);
    Resync();
}

/// The item is still in the list, and no notice may follow.
void TDLObjectDataSet::ItemLeaving(QObject* item)
{
    if (auto* notifying = dynamic_cast<INotifyPropertyChanged*>(item))
        notifying->RemoveObserver({this, &TDLObjectDataSet::ItemChanged});
    if (item == FOwnItem)
        return;
    if (GetState() == dsEdit && item == GetCurrent()) {
        FReloadPending = false;
        Cancel();
    }
    Store().ObjectLeft(item);
    if (!CanFollowNow()) {
        FReloadPending = true;
        return;
    }
    QList<QObject*> others = GetItems()->Objects();
    others.removeOne(item);
    ShowObjects(others);
}

void TDLObjectDataSet::ItemChanged(QObject* item, const QString&)
{
    if (!GetActive())
        return;
    Store().ObjectChanged(item);
    if (GetFiltered())
        FollowList();
    else if (CanFollowNow())
        Resync();
}

void TDLObjectDataSet::FollowList()
{
    if (CanFollowNow())
        Reload();
    else
        FReloadPending = true;
}

void TDLObjectDataSet::ShowObjects(const QList<QObject*>& objects)
{
    FReloadPending = false;
    const TBookmark bookmark = GetBookmark();
    {
        const TControlsDisabled disabled(*this);
        Store().Arrange(objects);
        ApplyFilter();
        const std::optional<qint64> index = bookmark.isEmpty() ? std::nullopt : FindBookmark(bookmark);
        if (index && *index != GetRecordIndex())
            MoveToRecord(*index);
        Resync();
    }
    if (GetBookmark() != bookmark)
        AfterScroll(this);
}
