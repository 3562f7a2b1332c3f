#pragma once

// Objects as JSON documents {"Type": class name, "Value": {"Items": [...], property: value, ...}}.
// "Items" is there for object lists and string lists only; a null object is {}. Main thread only.

#include "lumbra/core/objects/JSON.h"
#include "platform/rtl/Rtti.h"

#include <memory>

/// For an object that writes and reads its "Value" by itself.
class IJSONObjectSerializer {
public:
    virtual ~IJSONObjectSerializer() = default;
    virtual TJSONValue ToJSON(TJSONAllocator& allocator) const = 0;
    virtual void FromJSON(const TJSONValue& value) = 0;
};
Q_DECLARE_INTERFACE(IJSONObjectSerializer, "{B7141623-5B07-4650-BF58-342F1C68D6AC}")

/// For an object that has its "Value" as a JSON text already. Used for writing only.
class IJSONText {
public:
    virtual ~IJSONText() = default;
    virtual QString GetJSONText() const = 0;
};
Q_DECLARE_INTERFACE(IJSONText, "{5E7D35BF-3FE9-452F-B343-1CC9F146E572}")

/// Marks a class that stored files know by other names too: it reads a document of any "Type".
class IAcceptsAnyJSONType {
public:
    virtual ~IAcceptsAnyJSONType() = default;
};

TJSONValue ObjectToJSON(const QObject* object, TJSONAllocator& allocator);
QString ObjectToJSON(const QObject* object);

/// Unknown members are ignored, and properties without a member keep their values. An object property is
/// read into the object that it holds. After a failure the properties read so far keep their new values;
/// a list is replaced only once all its items have been read.
void JSONToObject(const TJSONValue& json, QObject* object);
/// Answers false, and changes nothing, when the text is empty or no JSON.
bool JSONToObject(const QString& text, QObject* object);

/// The class must be registered (RegisterClass). Null for the document of a null object.
std::unique_ptr<QObject> CreateObjectFromJSON(const TJSONValue& json);

// The steps of the above, for a caller that goes through an object property by property.

/// Checks the document's "Type" against the object and answers its "Value".
const TJSONValue& GetJSONContent(const TJSONValue& json, const QObject* object);
TJSONValue PropertyToJSON(const QObject* object, const TPropertyInfo& property, TJSONAllocator& allocator);
/// A plain value that cannot be written is left as it is.
void JSONToProperty(const TJSONValue& value, QObject* object, const TPropertyInfo& property);
