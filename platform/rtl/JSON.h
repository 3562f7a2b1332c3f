#pragma once

// JSON values are RapidJSON's, which keep the order of members. Their texts are UTF-8, and their memory
// belongs to the allocator of some document.

#include "platform/rtl/RapidJson.h"

#include <QByteArray>
#include <QString>

#include <rapidjson/document.h>

#include <optional>

using TJSONValue = rapidjson::Value;
using TJSONDocument = rapidjson::Document;
using TJSONAllocator = rapidjson::Document::AllocatorType;

enum class TJSONSyntax { Strict, TrailingCommas };

/// None unless the whole text is one JSON value of a sane depth, with numbers that a double can hold.
/// Those are read exactly.
std::optional<TJSONDocument> ParseJSON(const QByteArray& utf8, TJSONSyntax syntax = TJSONSyntax::Strict);
/// Compact and plain ASCII: other characters, and the solidus, are escaped.
/// Raises EConvertError for a number that is not finite.
QByteArray JSONToText(const TJSONValue& value);

TJSONValue StringToJSON(QStringView text, TJSONAllocator& allocator);
/// Raises EInvalidCast for any other kind of value.
QString JSONToString(const TJSONValue& value);
/// Null when the value is no object or has no member of exactly that name.
const TJSONValue* FindJSONMember(const TJSONValue& object, QAnyStringView name);
