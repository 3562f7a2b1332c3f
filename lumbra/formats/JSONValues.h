#pragma once

// Columns and values of the JSON dataset format, {"columns":[…],"rows":[…]}, in both directions.
// A value has the form of its column's type where that gives it back as it is stored. Any other is an object that
// names its storage class and holds a string: {"integer":"5"}, {"real":"1.5"}, {"text":"abc"}, {"blob":""} with
// base64, and {"rawtext":"E9"} with the hexadecimal bytes of a text that is no valid UTF-8.

#include "lumbra/formats/RowSource.h"
#include "platform/rtl/JSON.h"

/// Empty for a type that the format does not carry.
QString JSONTypeName(TFieldType type);
/// Raises for a name that the format does not know.
TFieldType JSONFieldType(const QString& typeName, int size);

/// The value is not Null.
TJSONValue ValueToJSON(const TExportValue& value, TFieldType type, TJSONAllocator& allocator);

struct TImportedValue {
    /// For a field of the column's type; Null where that has no reading of it.
    QVariant Typed;
    /// Only for a value that names its storage class.
    std::optional<QVariant> Stored;
};

/// Raises EConvertError for a value of the wrong kind.
TImportedValue ValueFromJSON(const TJSONValue& value, TFieldType type);
/// Raises "Conversion from … to … is not supported" unless the value is of the wanted kind.
void CheckJSONKind(const TJSONValue* value, bool (TJSONValue::*isWanted)() const, const char* wanted);
