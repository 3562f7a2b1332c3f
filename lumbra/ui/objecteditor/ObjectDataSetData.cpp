#include "lumbra/ui/objecteditor/ObjectDataSetData.h"

#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/core/objects/JSONSerializer.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

QVariant ReadFieldValue(const QObject& object, const TPropertyInfo& property)
{
    if (property.Kind() == TTypeKind::Object)
        return ObjectToJSON(property.GetObject(&object));
    return property.GetValue(&object);
}

void WriteFieldValue(QObject& object, const TPropertyInfo& property, const QVariant& value)
{
    const QString text = VarToStr(value);
    switch (property.Kind()) {
    case TTypeKind::Character: return property.SetOrdinal(&object, text.isEmpty() ? 0 : text.front().unicode());
    case TTypeKind::Set: return property.SetValue(&object, text.isEmpty() ? "[]" : text);
    case TTypeKind::Enumeration:
        if (!text.isEmpty())
            property.SetValue(&object, text);
        return;
    case TTypeKind::Object:
        if (QObject* inner = property.GetObject(&object); inner && !text.isEmpty() && !JSONToObject(text, inner))
            throw EConvertError(Localize("The value of %s is not valid JSON", property.Name()));
        return;
    default: property.SetValue(&object, value);
    }
}

void TObjectRecData::Assign(const TDLRecData& source)
{
    TDLRecData::Assign(source);
    Object = static_cast<const TObjectRecData&>(source).Object;
    ReadAt = -1;
}

TDLObjectDataSetData::TDLObjectDataSetData(TDLDataSet& dataSet, TClass itemClass) : TDLMemDataSetData(dataSet)
{
    // In declared order, whatever the order of the fields: one setter may undo the work of another.
    for (const TPropertyInfo& property : itemClass.Properties()) {
        if (const TField* field = dataSet.FindField(property.Name()))
            FColumns.emplace_back(field, &property);
    }
    if (!itemClass.FindProperty(RecNoFieldName))
        FRecNoField = dataSet.FindField(RecNoFieldName);
}

void TDLObjectDataSetData::Arrange(const QList<QObject*>& objects)
{
    std::unordered_map<const QObject*, std::unique_ptr<TDLRecData>> former;
    for (std::unique_ptr<TDLRecData>& record : GetList()) {
        if (const QObject* object = static_cast<TObjectRecData&>(*record).Object)
            former.emplace(object, std::move(record));
    }
    Clear();
    FRecordsByObject.reserve(objects.size());

    for (QObject* object : objects) {
        auto kept = former.extract(object);
        if (!kept) {
            AppendObject(object);
            continue;
        }
        auto* record = static_cast<TObjectRecData*>(GetList().emplace_back(std::move(kept.mapped())).get());
        record->ReadAt = -1;
        FRecordsByObject.insert(object, record);
    }
}

void TDLObjectDataSetData::AppendObject(QObject* object)
{
    std::unique_ptr<TDLRecData> record = CreateRecData(RecDataClassOf<TObjectRecData>);
    static_cast<TObjectRecData&>(*record).Object = object;
    Append(std::move(record));
}

void TDLObjectDataSetData::ObjectChanged(const QObject* object)
{
    for (auto [record, end] = FRecordsByObject.equal_range(object); record != end; ++record)
        (*record)->ReadAt = -1;
}

void TDLObjectDataSetData::ObjectLeft(const QObject* object)
{
    while (TObjectRecData* record = FRecordsByObject.take(object)) {
        record->Object = nullptr;
        record->ReadAt = -1;
    }
}

TObjectRecData* TDLObjectDataSetData::RecordAt(qint64 position)
{
    return static_cast<TObjectRecData*>(TDLMemDataSetData::GetItems(position));
}

QObject* TDLObjectDataSetData::ObjectAt(qint64 position)
{
    const TObjectRecData* record = RecordAt(position);
    return record ? record->Object.data() : nullptr;
}

void TDLObjectDataSetData::ObjectToRecord(const QObject& object, TDLRecData& record, qint64 position) const
{
    if (FRecNoField)
        record.SetField(*FRecNoField, position + 1);
    for (const auto& [field, property] : FColumns)
        record.SetField(*field, ReadFieldValue(object, *property));
}

void TDLObjectDataSetData::RecordToObject(const TDLRecData& record, QObject& object, TFieldChoice choice) const
{
    for (const auto& [field, property] : FColumns) {
        if (property->IsWritable() && (choice == TFieldChoice::All || record.GetModified(*field)))
            WriteFieldValue(object, *property, record.GetField(*field));
    }
}

TDLRecData* TDLObjectDataSetData::GetItems(qint64 position)
{
    TObjectRecData* record = RecordAt(position);
    if (record && record->ReadAt != position) {
        if (record->Object)
            ObjectToRecord(*record->Object, *record, position);
        else
            record->Init();
        record->ReadAt = position;
    }
    return record;
}

void TDLObjectDataSetData::Insert(qint64 position, std::unique_ptr<TDLRecData> item)
{
    auto* record = static_cast<TObjectRecData*>(item.get());
    TDLMemDataSetData::Insert(position, std::move(item));
    record->Key = record->Object;
    FRecordsByObject.insert(record->Key, record);
}

void TDLObjectDataSetData::Delete(qint64 position)
{
    CheckIndex(position, GetCount());
    TObjectRecData* record = RecordAt(position);
    FRecordsByObject.remove(record->Key, record);
    TDLMemDataSetData::Delete(position);
}

void TDLObjectDataSetData::Clear()
{
    FRecordsByObject.clear();
    TDLMemDataSetData::Clear();
}

void TDLObjectDataSetData::Sort(const TField& field, Qt::SortOrder order)
{
    for (qint64 position = 0; position < GetCount(); ++position)
        GetItems(position);
    TDLMemDataSetData::Sort(field, order);
}
