#include "lumbra/core/objects/JSONSerializer.h"

#include "lumbra/core/objects/Collections.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <cmath>
#include <vector>

namespace {

[[noreturn]] void FailUnsupported(const QObject* object, const TPropertyInfo& property)
{
    throw Exception(Format("TSerializer: Unsupported property type: %s.%s :%s", ClassOf(object).Name(), property.Name(),
                           KindName(property.Kind())));
}

void ExpectKind(bool fits)
{
    if (!fits)
        throw EInvalidCast();
}

bool IsNullDocument(const TJSONValue& json)
{
    return json.IsNull() || (json.IsObject() && json.ObjectEmpty());
}

bool IsTextKind(TTypeKind kind)
{
    return kind == TTypeKind::String || kind == TTypeKind::Character || kind == TTypeKind::Enumeration ||
           kind == TTypeKind::Set;
}

template <class Items, class Convert>
TJSONValue ArrayOf(const Items& items, Convert convert, TJSONAllocator& allocator)
{
    TJSONValue array(rapidjson::kArrayType);
    array.Reserve(rapidjson::SizeType(items.size()), allocator);
    for (const auto& item : items)
        array.PushBack(convert(item, allocator), allocator);
    return array;
}

TJSONValue PublishedContentOf(const QObject* object, TJSONAllocator& allocator)
{
    TJSONValue content(rapidjson::kObjectType);
    if (const auto* list = qobject_cast<const TObjectList*>(object)) {
        const auto toDocument = qOverload<const QObject*, TJSONAllocator&>(ObjectToJSON);
        content.AddMember("Items", ArrayOf(list->Objects(), toDocument, allocator), allocator);
    } else if (const auto* strings = qobject_cast<const TStringList*>(object)) {
        content.AddMember("Items", ArrayOf(strings->Lines(), StringToJSON, allocator), allocator);
    }
    for (const TPropertyInfo& property : ClassOf(object).Properties())
        content.AddMember(StringToJSON(property.Name(), allocator), PropertyToJSON(object, property, allocator),
                          allocator);
    return content;
}

TJSONValue ContentOf(const QObject* object, TJSONAllocator& allocator)
{
    if (const auto* ready = dynamic_cast<const IJSONText*>(object)) {
        const auto content = ParseJSON(ready->GetJSONText().toUtf8());
        if (!content)
            throw EConvertError(Format("TSerializer: The text of %s is not JSON", ClassOf(object).Name()));
        return {*content, allocator};
    }
    if (const auto* serializer = dynamic_cast<const IJSONObjectSerializer*>(object))
        return serializer->ToJSON(allocator);
    return PublishedContentOf(object, allocator);
}

QString TypeOf(const TJSONValue& json)
{
    ExpectKind(json.IsObject());
    const TJSONValue* type = FindJSONMember(json, "Type");
    if (!type)
        throw Exception("Field [Type] not found in JSONToObject");
    return JSONToString(*type);
}

TJSONValue::ConstArray ItemsOf(const TJSONValue& content)
{
    static const TJSONValue none(rapidjson::kArrayType);
    const TJSONValue* items = FindJSONMember(content, "Items");
    ExpectKind(!items || items->IsArray());
    return (items ? *items : none).GetArray();
}

void ReadObjectItems(const TJSONValue& content, TObjectList* list)
{
    auto* observable = qobject_cast<TZentObjectListBase*>(list);
    std::vector<std::unique_ptr<QObject>> items;
    for (const TJSONValue& element : ItemsOf(content)) {
        if (auto item = CreateObjectFromJSON(element)) {
            ExpectKind(!observable || observable->CanHold(ClassOf(item.get())));
            items.push_back(std::move(item));
        }
    }
    Assert(items.empty() || list->GetOwnsObjects(), "Only a list that owns its items can be read from JSON");
    list->Clear();
    for (auto& item : items)
        list->Add(item.release());
}

void ReadStringItems(const TJSONValue& content, TStringList* strings)
{
    QStringList lines;
    for (const TJSONValue& element : ItemsOf(content))
        lines.append(JSONToString(element));
    strings->SetLines(lines);
}

qint64 IntegerOf(const TJSONValue& value, const TPropertyInfo& property)
{
    constexpr double Int64Limit = 0x1p63;
    ExpectKind(value.IsInt64() || (value.IsNumber() && std::abs(value.GetDouble()) < Int64Limit));
    const qint64 number = value.IsInt64() ? value.GetInt64() : qint64(value.GetDouble());
    if (property.Kind() == TTypeKind::Int64)
        return number;
    return property.Type() == QMetaType::fromType<quint32>() ? qint64(quint32(number)) : qint64(qint32(number));
}

QVariant PlainValueOf(const TJSONValue& value, const QObject* object, const TPropertyInfo& property)
{
    const TTypeKind kind = property.Kind();
    if (IsTextKind(kind))
        return JSONToString(value);
    if (kind == TTypeKind::Integer || kind == TTypeKind::Int64)
        return IntegerOf(value, property);
    if (kind == TTypeKind::Boolean) {
        ExpectKind(value.IsBool());
        return value.GetBool();
    }
    if (!IsFloatKind(kind))
        FailUnsupported(object, property);
    ExpectKind(value.IsNumber());
    return value.GetDouble();
}

} // namespace

TJSONValue ObjectToJSON(const QObject* object, TJSONAllocator& allocator)
{
    TJSONValue document(rapidjson::kObjectType);
    if (object) {
        document.AddMember("Type", StringToJSON(ClassOf(object).Name(), allocator), allocator);
        document.AddMember("Value", ContentOf(object, allocator), allocator);
    }
    return document;
}

QString ObjectToJSON(const QObject* object)
{
    TJSONAllocator allocator;
    return QString::fromLatin1(JSONToText(ObjectToJSON(object, allocator)));
}

TJSONValue PropertyToJSON(const QObject* object, const TPropertyInfo& property, TJSONAllocator& allocator)
{
    const TTypeKind kind = property.Kind();
    if (IsTextKind(kind))
        return StringToJSON(property.GetValue(object).toString(), allocator);
    if (kind == TTypeKind::Integer || kind == TTypeKind::Int64)
        return TJSONValue(int64_t(property.GetOrdinal(object)));
    if (kind == TTypeKind::Boolean)
        return TJSONValue(property.GetOrdinal(object) != 0);
    if (kind == TTypeKind::Object)
        return ObjectToJSON(property.GetObject(object), allocator);
    if (!IsFloatKind(kind))
        FailUnsupported(object, property);
    return TJSONValue(VarToDouble(property.GetValue(object)));
}

const TJSONValue& GetJSONContent(const TJSONValue& json, const QObject* object)
{
    if (!SameText(TypeOf(json), ClassOf(object).Name()) && !dynamic_cast<const IAcceptsAnyJSONType*>(object))
        throw Exception("Class type mismatch in JSONToObject");
    const TJSONValue* content = FindJSONMember(json, "Value");
    if (!content || !content->IsObject())
        throw Exception("Field [Value] not found in JSONToObject");
    return *content;
}

void JSONToObject(const TJSONValue& json, QObject* object)
{
    if (json.IsNull() || (!object && IsNullDocument(json)))
        return;
    const TJSONValue& content = GetJSONContent(json, object);
    Assert(object != nullptr, "There is no object to read the document into");
    if (auto* serializer = dynamic_cast<IJSONObjectSerializer*>(object))
        return serializer->FromJSON(content);

    if (auto* list = qobject_cast<TObjectList*>(object))
        ReadObjectItems(content, list);
    else if (auto* strings = qobject_cast<TStringList*>(object))
        ReadStringItems(content, strings);
    for (const TPropertyInfo& property : ClassOf(object).Properties()) {
        if (const TJSONValue* value = FindJSONMember(content, property.Name()))
            JSONToProperty(*value, object, property);
    }
}

bool JSONToObject(const QString& text, QObject* object)
{
    const auto json = ParseJSON(text.toUtf8());
    if (!json)
        return false;
    ExpectKind(json->IsObject());
    JSONToObject(*json, object);
    return true;
}

void JSONToProperty(const TJSONValue& value, QObject* object, const TPropertyInfo& property)
{
    if (property.Kind() == TTypeKind::Object)
        JSONToObject(value, property.GetObject(object));
    else if (property.IsWritable())
        property.SetValue(object, PlainValueOf(value, object, property));
}

std::unique_ptr<QObject> CreateObjectFromJSON(const TJSONValue& json)
{
    if (IsNullDocument(json))
        return nullptr;
    std::unique_ptr<QObject> object = CreateClass(FindClass(TypeOf(json)));
    JSONToObject(json, object.get());
    return object;
}
