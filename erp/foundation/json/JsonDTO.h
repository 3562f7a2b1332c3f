#pragma once

// A JSON message is a struct with the list of its keys:
//
//     struct TItem {
//         int id = 0;
//         Currency total;
//         QList<QString> tags;
//
//         JSON_MESSAGE(id, total, tags)
//     };
//
// Members are texts, int, qint64, double, Currency, bool, QDateTime, other messages, and a QList, std::optional,
// TListProperty or TLenient of any of these. JsonReader.h and JsonWriter.h say how each is read and written.

#include "erp/foundation/json/JsonReader.h"
#include "erp/foundation/json/JsonWriter.h"

/// Compact, in UTF-8. The root may be a message or a QList.
template <class TMessage>
QByteArray AsJson(const TMessage& message)
{
    TJsonWriter writer;
    writer.Write(message);
    return writer.Text();
}

/// Fills a message from an object, and a QList, or a message's list property "Items", from an array. Anything that
/// is no JSON, and null, changes nothing and answers false; any other value raises EConvertError.
template <class TMessage>
bool SetAsJson(TMessage& message, const QByteArray& utf8, const TJsonOptions& options = {})
{
    const std::optional<TJSONDocument> document = ParseJSON(utf8, options.Syntax);
    if (!document || document->IsNull())
        return false;
    if (!document->IsObject() && !document->IsArray())
        throw EConvertError("The input value is not a valid Object");
    return TJsonReader(options).ReadRoot(*document, message);
}

/// For a peer's answer: raises EConvertError unless the text is JSON of the message's own kind.
template <class TMessage>
TMessage FromJson(const QByteArray& utf8, const TJsonOptions& options = {})
{
    TMessage message{};
    if (!SetAsJson(message, utf8, options))
        throw EConvertError("The answer is not the JSON that was expected");
    return message;
}
