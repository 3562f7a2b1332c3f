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

} // namespace

TJSONRows::TJSONRows(TDLMemDataSet& dataSet, QIODevice& stream)
    : FDataSet(dataSet), FDocument(ReadDocument(stream)), FRows(FindArray(FDocument, "rows"))
{
    if (const TJSONValue* columns = FindArray(FDocument, "columns"); columns && dataSet.GetFieldCount() == 0)
        CreateFields(dataSet, *columns);
    dataSet.Open();
    for (const TField* field : dataSet.GetFields())
        FNames.append(field->GetFieldName().toUtf8());
}

/// -1 for none. Members mostly come in the fields' order, so the search begins behind the last one.
int TJSONRows::FindField(const TJSONValue& name, int from) const
{
    for (int tried = 0; tried < FNames.size(); ++tried) {
        const int index = (from + tried) % int(FNames.size());
        if (FNames.at(index) == QByteArrayView(name.GetString(), qsizetype(name.GetStringLength())))
            return index;
    }
    return -1;
}

void TJSONRows::Read(qint64 row, TDLRecData& record, QVariantList& stored) const
{
    const TJSONValue& members = (*FRows)[rapidjson::SizeType(row)];
    CheckJSONKind(&members, &TJSONValue::IsObject, "TJSONObject");
    record.Init();
    stored.fill({}, FNames.size());
    int index = -1;
    for (const auto& member : members.GetObject()) {
        index = FindField(member.name, index + 1);
        if (index < 0)
            continue;
        const TField& field = FDataSet.GetFields()[index];
        const TImportedValue value = ValueFromJSON(member.value, field.GetDataType());
        record.SetField(field, value.Typed);
        stored[index] = value.Stored.value_or(QVariant());
    }
}

TStoredValues LoadJSONIntoMemDataSet(TDLMemDataSet& dataSet, QIODevice& stream)
{
    const TControlsDisabled disabled(dataSet);
    const TJSONRows rows(dataSet, stream);
    TStoredValues stored(dataSet.GetFieldCount());
    QVariantList storedInRow;
    for (qint64 row = 0; row < rows.GetCount(); ++row) {
        std::unique_ptr<TDLRecData> record = dataSet.CreateRecData();
        rows.Read(row, *record, storedInRow);
        for (int index = 0; index < storedInRow.size(); ++index) {
            if (!VarIsNull(storedInRow[index])) {
                stored[index].resize(dataSet.GetUnfilteredCount());
                stored[index].append(storedInRow[index]);
            }
        }
        // Straight into the store: nobody watches these rows come.
        dataSet.InternalAddRecData(std::move(record));
    }
    dataSet.Refresh();
    dataSet.First();
    return stored;
}
