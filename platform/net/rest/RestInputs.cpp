#include "platform/net/rest/RestInputs.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/JSON.h"
#include "platform/rtl/Text.h"

namespace {

using enum TRestInput::TType;

[[noreturn]] void RaiseUnfitting(const TRestInput& input)
{
    throw EConvertError(Format("The value of %s is missing or not of its type", input.Name));
}

QVariant FromText(const TRestInput& input, const QString& text)
{
    switch (input.Type) {
    case Text: return text;
    case Integer:
        if (const std::optional<qint64> number = TryStrToInt64(text); number && std::in_range<int>(*number))
            return int(*number);
        break;
    case Boolean:
        if (SameText(text, "true") || SameText(text, "false"))
            return SameText(text, "true");
        break;
    case JsonArray:
        if (const std::optional<TJSONDocument> json = ParseJSON(text.toUtf8()); json && json->IsArray())
            return text.toUtf8();
        break;
    }
    RaiseUnfitting(input);
}

QVariant FromJson(const TRestInput& input, const TJSONValue& value)
{
    if (input.Type == JsonArray && value.IsArray())
        return JSONToText(value);
    if (value.IsArray() || value.IsObject())
        RaiseUnfitting(input);
    if (value.IsString())
        return FromText(input, JSONToString(value));
    return FromText(input, value.IsNull() ? QString() : QString::fromLatin1(JSONToText(value)));
}

/// Some clients write "//" between two values.
void DropSurplusEmptyValues(QStringList& values, qsizetype wanted)
{
    for (qsizetype index = values.size() - 1; index >= 0 && values.size() > wanted; --index) {
        if (values[index].isEmpty())
            values.removeAt(index);
    }
}

} // namespace

QVariantList ReadRestInputs(const QList<TRestInput>& inputs, QStringList addressValues, const QByteArray& body)
{
    const bool hasBody = !body.trimmed().isEmpty();
    const std::optional<TJSONDocument> json = hasBody ? ParseJSON(body) : std::nullopt;
    if (hasBody && !json)
        throw EConvertError("The body of the request is not JSON");

    QList<const TJSONValue*> bodyValues;
    const TJSONValue* listed = json ? FindJSONMember(*json, "_parameters") : nullptr;
    const bool isList = listed && listed->IsArray();
    if (isList) {
        for (const TJSONValue& value : listed->GetArray())
            bodyValues << &value;
    } else if (json) {
        bodyValues << &*json;
    }

    const qsizetype room = inputs.size() - bodyValues.size();
    DropSurplusEmptyValues(addressValues, room);
    if (addressValues.size() > room)
        throw EConvertError(Format("Too many values: the method takes %d", inputs.size()));

    // A list goes on where the address ends; any other body is the last input.
    const qsizetype firstOfBody = isList ? addressValues.size() : room;
    QVariantList values;
    for (qsizetype index = 0; index < inputs.size(); ++index) {
        const TJSONValue* inBody = bodyValues.value(index - firstOfBody);
        values << (inBody ? FromJson(inputs[index], *inBody) : FromText(inputs[index], addressValues.value(index)));
    }
    return values;
}
