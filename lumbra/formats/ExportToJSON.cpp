#include "lumbra/formats/ExportToJSON.h"

#include "lumbra/formats/JSONValues.h"
#include "platform/rtl/Streams.h"

void TJSONExporter::WriteHeader(QIODevice& stream)
{
    FWritten.clear();
    TJSONDocument columns(rapidjson::kArrayType);
    TJSONAllocator& allocator = columns.GetAllocator();
    for (qsizetype index = 0; index < GetColumns().size(); ++index) {
        const TExportColumn& column = GetColumns()[index];
        const QString typeName = JSONTypeName(column.DataType);
        if (typeName.isEmpty() || (!IncludeBlobs && BinaryFieldTypes.Contains(column.DataType)))
            continue;
        FWritten.append({size_t(index), column.DataType, column.Name.toUtf8()});
        TJSONValue object(rapidjson::kObjectType);
        object.AddMember("name", StringToJSON(column.Name, allocator), allocator);
        object.AddMember("type", StringToJSON(typeName, allocator), allocator);
        object.AddMember("size", column.Size, allocator);
        columns.PushBack(object, allocator);
    }
    WriteBuffer(stream, R"({"columns":)" + JSONToText(columns) + R"(,"rows":[)");
}

void TJSONExporter::WriteRecord(QIODevice& stream, TExportRow row, qint64 index)
{
    alignas(std::max_align_t) std::array<char, 4096> usuallyEnough;
    TJSONAllocator allocator(usuallyEnough.data(), usuallyEnough.size());
    TJSONValue object(rapidjson::kObjectType);
    for (const TWrittenColumn& column : std::as_const(FWritten)) {
        const TExportValue& value = row[column.Index];
        if (value.Kind != TExportValue::TKind::Null && (IncludeBlobs || !value.IsBinary()))
            object.AddMember(rapidjson::StringRef(column.Name.constData(), size_t(column.Name.size())),
                             ValueToJSON(value, column.DataType, allocator), allocator);
    }
    if (index > 0)
        WriteBuffer(stream, ",");
    WriteBuffer(stream, JSONToText(object));
}

void TJSONExporter::EndExport(QIODevice& stream)
{
    WriteBuffer(stream, "]}");
}
