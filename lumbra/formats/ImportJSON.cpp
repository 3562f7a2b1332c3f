#include "lumbra/formats/ImportJSON.h"

#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/formats/JSONValues.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

namespace {

TJSONDocument ReadDocument(QIODevice& stream)
{
    stream.reset();
    QByteArray text = ReadBuffer(stream, stream.size());
    // Some systems hand out more of the clipboard than was put there.
    while (text.endsWith('\0'))
        text.chop(1);
    std::optional<TJSONDocument> document = ParseJSON(text);
    if (!document || !document->IsObject())
        throw EConvertError(Localize("The data is not a valid JSON object"));
    return std::move(*document);
}

const TJSONValue* FindArray(const TJSONValue& object, QAnyStringView name)
{
    const TJSONValue* array = FindJSONMember(object, name);
    if (array)
        CheckJSONKind(array, &TJSONValue::IsArray, "TJSONArray");
    return array;
}

void CreateFields(TDLMemDataSet& dataSet, const TJSONValue& columns)
{
    dataSet.Close();
    dataSet.GetFieldDefs().Clear();
    for (const TJSONValue& column : columns.GetArray()) {
        CheckJSONKind(&column, &TJSONValue::IsObject, "TJSONObject");
        const TJSONValue* name = FindJSONMember(column, "name");
        const TJSONValue* type = FindJSONMember(column, "type");
        const TJSONValue* size = FindJSONMember(column, "size");
        CheckJSONKind(name, &TJSONValue::IsString, "string");
        CheckJSONKind(type, &TJSONValue::IsString, "string");
        CheckJSONKind(size, &TJSONValue::IsInt, "Integer");
        dataSet.AddField(JSONToString(*name), JSONFieldType(JSONToString(*type), size->GetInt()), size->GetInt());
    }
}

/// Finds the field of each member. Members mostly come in the fields' order, so the search goes on from the last.
class TFieldFinder {
public:
    explicit TFieldFinder(const TFields& fields)
    {
        for (const TField* field : fields)
            FNames.append(field->GetFieldName().toUtf8());
    }

    /// -1 for none.
    int Find(const TJSONValue& name)
    {
        for (qsizetype tried = 0; tried < FNames.size(); ++tried) {
            FLast = (FLast + 1) % int(FNames.size());
            if (FNames.at(FLast) == QByteArrayView(name.GetString(), qsizetype(name.GetStringLength())))
                return FLast;
        }
        return -1;
    }

private:
    QList<QByteArray> FNames;
    int FLast = -1;
};

/// Straight into the store: nobody watches these rows come.
TStoredValues AppendRows(TDLMemDataSet& dataSet, const TJSONValue& rows)
{
    TStoredValues stored(dataSet.GetFieldCount());
    TFieldFinder finder(dataSet.GetFields());
    for (const TJSONValue& row : rows.GetArray()) {
        CheckJSONKind(&row, &TJSONValue::IsObject, "TJSONObject");
        std::unique_ptr<TDLRecData> record = dataSet.CreateRecData();
        for (const auto& member : row.GetObject()) {
            const int index = finder.Find(member.name);
            if (index < 0)
                continue;
            const TField& field = dataSet.GetFields()[index];
            const TImportedValue value = ValueFromJSON(member.value, field.GetDataType());
            record->SetField(field, value.Typed);
            if (value.Stored) {
                stored[index].resize(dataSet.GetUnfilteredCount());
                stored[index].append(*value.Stored);
            }
        }
        dataSet.InternalAddRecData(std::move(record));
    }
    return stored;
}

} // namespace

TStoredValues LoadJSONIntoMemDataSet(TDLMemDataSet& dataSet, QIODevice& stream)
{
    const TJSONDocument document = ReadDocument(stream);
    const TControlsDisabled disabled(dataSet);
    if (const TJSONValue* columns = FindArray(document, "columns"); columns && dataSet.GetFieldCount() == 0)
        CreateFields(dataSet, *columns);
    dataSet.Open();
    const TJSONValue* rows = FindArray(document, "rows");
    if (!rows)
        return TStoredValues(dataSet.GetFieldCount());
    TStoredValues stored = AppendRows(dataSet, *rows);
    dataSet.Refresh();
    dataSet.First();
    return stored;
}
