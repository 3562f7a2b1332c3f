#include "lumbra/ui/objecteditor/lists/ItemClipboard.h"

#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "lumbra/ui/objecteditor/ObjectDataSet.h"
#include "platform/rtl/JSON.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Variants.h"

#include <QClipboard>
#include <QGuiApplication>
#include <QMimeData>

namespace {

[[noreturn]] void FailDamaged()
{
    throw EConvertError(Localize("The items on the clipboard are damaged"));
}

std::unique_ptr<QObject> ReadItem(const TDLObjectDataSet& dataSet, const TJSONValue& row)
{
    std::unique_ptr<QObject> item = CreateClass(dataSet.GetItemClass());
    for (const TPropertyInfo& property : dataSet.GetItemClass().Properties()) {
        const TField* field = dataSet.FindField(property.Name());
        if (!field || field->GetReadOnly())
            continue;
        const TJSONValue* value = FindJSONMember(row, property.Name());
        if (!value || !value->IsString())
            FailDamaged();
        WriteFieldValue(*item, property, JSONToString(*value));
    }
    return item;
}

} // namespace

QString ItemClipboardFormat(const TDLObjectDataSet& dataSet)
{
    QString format = Format("ZENT_TObject_%d", dataSet.GetFieldCount());
    for (const TField* field : dataSet.GetFields())
        format += "_" + field->GetFieldName();
    return format;
}

void CopyItems(const TDLObjectDataSet& dataSet, const QList<QObject*>& items, const QString& text)
{
    TJSONDocument rows(rapidjson::kArrayType);
    TJSONAllocator& allocator = rows.GetAllocator();
    for (const QObject* item : items) {
        TJSONValue row(rapidjson::kObjectType);
        for (const TPropertyInfo& property : dataSet.GetItemClass().Properties()) {
            if (dataSet.FindField(property.Name()))
                row.AddMember(StringToJSON(property.Name(), allocator),
                              StringToJSON(VarToStr(ReadFieldValue(*item, property)), allocator), allocator);
        }
        rows.PushBack(row, allocator);
    }

    auto data = std::make_unique<QMimeData>();
    data->setText(text);
    data->setData(ItemClipboardFormat(dataSet), JSONToText(rows));
    QGuiApplication::clipboard()->setMimeData(data.release());
}

std::vector<std::unique_ptr<QObject>> PasteItems(const TDLObjectDataSet& dataSet)
{
    const std::optional<QByteArray> bytes = GetClipboardBytes(ItemClipboardFormat(dataSet));
    if (!bytes)
        return {};
    const std::optional<TJSONDocument> rows = ParseJSON(*bytes);
    if (!rows || !rows->IsArray())
        FailDamaged();

    std::vector<std::unique_ptr<QObject>> items;
    for (const TJSONValue& row : rows->GetArray())
        items.push_back(ReadItem(dataSet, row));
    return items;
}
