#include "platform/rtl/JSON.h"

#include "platform/rtl/Exceptions.h"

#include <rapidjson/stringbuffer.h>
#include <rapidjson/writer.h>

#include <charconv>

namespace {

/// Builds a document, reading its numbers itself: RapidJSON 1.1 rounds doubles wrongly by default, and in
/// its exact mode it reads beyond one of its tables for a number such as 1e-400.
class TDocumentBuilder : public TJSONDocument {
public:
    template <unsigned SyntaxFlags>
    bool Build(const QByteArray& utf8)
    {
        constexpr unsigned Flags = rapidjson::kParseIterativeFlag | rapidjson::kParseNumbersAsStringsFlag |
                                   rapidjson::kParseValidateEncodingFlag | SyntaxFlags;
        rapidjson::MemoryStream bytes(utf8.constData(), size_t(utf8.size()));
        rapidjson::EncodedInputStream<rapidjson::UTF8<>, rapidjson::MemoryStream> stream(bytes);
        bool parsed = false;
        auto parse = [&](TJSONDocument&) {
            return parsed = !rapidjson::Reader().Parse<Flags>(stream, *this).IsError();
        };
        Populate(parse);
        return parsed;
    }

    bool RawNumber(const char* text, rapidjson::SizeType length, bool /*copy*/)
    {
        const auto readsAs = [text, end = text + length](auto& number) {
            const auto result = std::from_chars(text, end, number);
            return result.ec == std::errc() && result.ptr == end;
        };
        if (int64_t integer = 0; readsAs(integer))
            return Int64(integer);
        double number = 0;
        return readsAs(number) && Double(number);
    }

    bool StartObject() { return Descend() && TJSONDocument::StartObject(); }
    bool StartArray() { return Descend() && TJSONDocument::StartArray(); }
    bool EndObject(rapidjson::SizeType count) { return Ascend() && TJSONDocument::EndObject(count); }
    bool EndArray(rapidjson::SizeType count) { return Ascend() && TJSONDocument::EndArray(count); }

private:
    /// Parsing needs no stack, but whoever walks, copies or writes the result does.
    static constexpr int MaxDepth = 500;

    bool Descend() { return ++FDepth <= MaxDepth; }
    bool Ascend() { return --FDepth >= 0; }

    int FDepth = 0;
};

} // namespace

std::optional<TJSONDocument> ParseJSON(const QByteArray& utf8, TJSONSyntax syntax)
{
    TDocumentBuilder builder;
    if (!(syntax == TJSONSyntax::Strict ? builder.Build<rapidjson::kParseNoFlags>(utf8)
                                        : builder.Build<rapidjson::kParseTrailingCommasFlag>(utf8)))
        return std::nullopt;
    return TJSONDocument(std::move(builder));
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
