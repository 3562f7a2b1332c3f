#pragma once

// Copying and comparing objects through their published properties. Only properties that can be both
// read and written take part. Main thread only.

#include "platform/rtl/Rtti.h"

#include <memory>

/// For an object with content beyond its published properties; called after those have been copied.
class ICopyProperties {
public:
    virtual ~ICopyProperties() = default;
    virtual void CopyProperties(const QObject* source) = 0;
};
Q_DECLARE_INTERFACE(ICopyProperties, "{D19524F9-EC10-4C0F-871C-0AE9AE8A1412}")

/// For an object that decides by itself whether another of its class is the same.
class ICompareProperties {
public:
    virtual ~ICompareProperties() = default;
    virtual bool SameProperties(const QObject* other) const = 0;
};
Q_DECLARE_INTERFACE(ICompareProperties, "{BB330EEF-CD76-4A54-9671-536FCF1C5FD6}")

/// Decides whether a property has the same value in two objects. This class serves all types; a derived
/// one takes over one declared type, and is owned by the registry.
class TPropertyComparer {
public:
    virtual ~TPropertyComparer() = default;

    virtual QMetaType GetTypeInfo() const { return {}; }
    virtual bool SameProperty(const QObject* source, const QObject* target, const TPropertyInfo& property) const;

    static const TPropertyComparer& GetComparer(QMetaType type);
    /// Raises when the type has a comparer already.
    static void RegisterComparer(std::unique_ptr<TPropertyComparer> comparer);
    static void UnregisterComparer(QMetaType type);
};

std::unique_ptr<QObject> CreateClass(TClass objectClass);

/// `dest` must be of the source's class or a derived one. An object property's reference goes to the
/// setter, which copies the content if its object owns the property.
void CopyObjectProperties(const QObject* source, QObject* dest);

std::unique_ptr<QObject> CloneObject(const QObject* object);

template <class T>
std::unique_ptr<T> CloneObject(const T* object)
{
    return std::unique_ptr<T>(static_cast<T*>(CloneObject(static_cast<const QObject*>(object)).release()));
}

/// Invalid when the object publishes no such property.
QMetaType GetPropertyTypeInfo(const QObject* object, const QString& propertyName);

/// Also compares the items of object lists and the lines of string lists. Null equals null.
bool SameObjectProperties(const QObject* a, const QObject* b);

/// The names of the properties that differ; "ClassType" alone for objects of different classes, and
/// none when either is null.
QStringList GetChangedProperties(const QObject* a, const QObject* b);
