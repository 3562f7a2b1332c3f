#include "lumbra/core/JSON.h"

#include "platform/rtl/Exceptions.h"

#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <algorithm>

namespace {

/// Parsing needs no stack, but whoever walks, copies or writes the result does.
constexpr int MaxDepth = 500;

bool FitsDepth(const TJSONValue& value, int levels)
{
    if (value.IsArray())
        return levels > 0 &&
               std::all_of(value.Begin(), value.End(), [&](const auto& item) { return FitsDepth(item, levels - 1); });
    if (value.IsObject())
        return levels > 0 && std::all_of(value.MemberBegin(), value.MemberEnd(),
                                         [&](const auto& member) { return FitsDepth(member.value, levels - 1); });
    return true;
}

} // namespace

std::optional<TJSONDocument> ParseJSON(const QByteArray& utf8)
{
    constexpr unsigned Flags =
        rapidjson::kParseIterativeFlag | rapidjson::kParseFullPrecisionFlag | rapidjson::kParseValidateEncodingFlag;
    TJSONDocument document;
    if (document.Parse<Flags>(utf8.constData(), size_t(utf8.size())).HasParseError() || !FitsDepth(document, MaxDepth))
        return std::nullopt;
    return document;
}

QByteArray JSONToText(const TJSONValue& value)
{
    rapidjson::StringBuffer buffer;
    rapidjson::Writer<rapidjson::StringBuffer, rapidjson::UTF8<>, rapidjson::ASCII<>> writer(buffer);
    if (!value.Accept(writer))
        throw EConvertError("The value holds a number or a character that JSON cannot express");
    return QByteArray(buffer.GetString(), qsizetype(buffer.GetSize())).replace('/', "\\/");
}

TJSONValue StringToJSON(QStringView text, TJSONAllocator& allocator)
{
    const QByteArray utf8 = text.toUtf8();
    return {utf8.constData(), rapidjson::SizeType(utf8.size()), allocator};
}

QString JSONToString(const TJSONValue& value)
{
    if (!value.IsString())
        throw EInvalidCast();
    return QString::fromUtf8(value.GetString(), value.GetStringLength());
}

const TJSONValue* FindJSONMember(const TJSONValue& object, QAnyStringView name)
{
    if (!object.IsObject())
        return nullptr;
    for (const auto& member : object.GetObject()) {
        if (name == QUtf8StringView(member.name.GetString(), member.name.GetStringLength()))
            return &member.value;
    }
    return nullptr;
}
