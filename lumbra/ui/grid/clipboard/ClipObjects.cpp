#include "lumbra/ui/grid/clipboard/ClipObjects.h"

#include "lumbra/core/objects/JSON.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "platform/rtl/Localize.h"

QByteArray ComponentToText(const TClipObjects& component)
{
    TJSONDocument object(rapidjson::kObjectType);
    TJSONAllocator& allocator = object.GetAllocator();
    TJSONValue items(rapidjson::kArrayType);
    for (const QString& item : component.Items.Lines())
        items.PushBack(StringToJSON(item, allocator), allocator);
    object.AddMember("Class", StringToJSON(component.ClassName(), allocator), allocator);
    object.AddMember("Items", items, allocator);
    object.AddMember("DatabaseAlias", StringToJSON(component.DatabaseAlias, allocator), allocator);
    return JSONToText(object);
}

std::unique_ptr<TClipObjects> TextToComponent(const QByteArray& text)
{
    auto component = std::make_unique<TClipObjects>();
    const TJSONDocument object = ParseJSON(text).value_or(TJSONDocument());
    const TJSONValue* className = FindJSONMember(object, "Class");
    const TJSONValue* items = FindJSONMember(object, "Items");
    const TJSONValue* alias = FindJSONMember(object, "DatabaseAlias");
    const auto isText = [](const TJSONValue& value) { return value.IsString(); };
    if (!className || !isText(*className) || JSONToString(*className) != component->ClassName() || !alias ||
        !isText(*alias) || !items || !items->IsArray() || !std::all_of(items->Begin(), items->End(), isText))
        throw EConvertError(Localize("The clipboard does not hold a list of database objects"));

    component->DatabaseAlias = JSONToString(*alias);
    for (const TJSONValue& item : items->GetArray())
        component->Items.Add(JSONToString(item));
    return component;
}

void CopyComponentToClipboard(const QString& format, const TClipObjects& component)
{
    SetClipboardBytes(format, ComponentToText(component));
}

std::unique_ptr<TClipObjects> PasteComponentFromClipboard(const QString& format)
{
    const QByteArray text = GetClipboardBytes(format).value_or(QByteArray());
    return text.isEmpty() ? nullptr : TextToComponent(text);
}
