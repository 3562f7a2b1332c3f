#include "lumbra/core/objects/ObjectProperties.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/ObjectList.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/TypeName.h"
#include "platform/rtl/Variants.h"

#include <algorithm>

namespace {

const TPropertyComparer DefaultComparer;
std::vector<std::unique_ptr<TPropertyComparer>> Comparers;

bool TakesPart(const TPropertyInfo& property)
{
    return property.IsReadable() && property.IsWritable();
}

/// Wraps the exception being caught.
[[noreturn]] void FailProperty(const char* verb, const QObject* object, const TPropertyInfo& property)
{
    throw Exception(Format("Can not %s property %s.%s", verb, ClassOf(object).Name(), property.Name()),
                    std::current_exception());
}

void CopyProperty(const QObject* source, QObject* dest, const TPropertyInfo& property)
{
    if (IsValueKind(property.Kind()))
        property.SetValue(dest, property.GetValue(source));
    else if (property.Kind() == TTypeKind::Object)
        property.SetObject(dest, property.GetObject(source));
    else if (property.Kind() == TTypeKind::Event)
        property.SetEvent(dest, property.GetEvent(source));
    else
        throw Exception("Unsupported property type: " + property.Name());
}

bool SameByComparer(const QObject* a, const QObject* b, const TPropertyInfo& property)
{
    try {
        return TPropertyComparer::GetComparer(property.Type()).SameProperty(a, b, property);
    } catch (const std::exception&) {
        FailProperty("compare", a, property);
    }
}

/// Both are of one class.
bool SameItems(const QObject* a, const QObject* b)
{
    if (const auto* list = qobject_cast<const TObjectList*>(a)) {
        const QList<QObject*>& others = static_cast<const TObjectList*>(b)->Objects();
        return std::equal(list->Objects().begin(), list->Objects().end(), others.begin(), others.end(),
                          SameObjectProperties);
    }
    if (const auto* strings = qobject_cast<const TStringList*>(a))
        return strings->Lines() == static_cast<const TStringList*>(b)->Lines();
    return true;
}

} // namespace

bool TPropertyComparer::SameProperty(const QObject* source, const QObject* target, const TPropertyInfo& property) const
{
    if (!TakesPart(property))
        return true;
    if (IsValueKind(property.Kind()))
        return VarSameValue(property.GetValue(source), property.GetValue(target));
    if (property.Kind() == TTypeKind::Object)
        return SameObjectProperties(property.GetObject(source), property.GetObject(target));
    if (property.Kind() == TTypeKind::Event)
        return property.GetEvent(source) == property.GetEvent(target);
    throw Exception("Unsupported property type");
}

const TPropertyComparer& TPropertyComparer::GetComparer(QMetaType type)
{
    for (const auto& comparer : Comparers) {
        if (comparer->GetTypeInfo() == type)
            return *comparer;
    }
    return DefaultComparer;
}

void TPropertyComparer::RegisterComparer(std::unique_ptr<TPropertyComparer> comparer)
{
    if (&GetComparer(comparer->GetTypeInfo()) != &DefaultComparer)
        throw Exception("Property comparer already registered");
    Comparers.push_back(std::move(comparer));
}

void TPropertyComparer::UnregisterComparer(QMetaType type)
{
    std::erase_if(Comparers, [type](const auto& comparer) { return comparer->GetTypeInfo() == type; });
}

std::unique_ptr<QObject> CreateClass(TClass objectClass)
{
    const auto trace = TLogging::GetEnabled() ? TLogging::BeginProc("CreateClass " + objectClass.Name()) : nullptr;
    return objectClass.Create();
}

void CopyObjectProperties(const QObject* source, QObject* dest)
{
    Assert(source && dest, "CopyObjectProperties needs two objects");
    const TClass sourceClass = ClassOf(source);
    if (!ClassOf(dest).InheritsFrom(sourceClass))
        throw Exception(Format("Cannot copy %s to %s", sourceClass.Name(), ClassOf(dest).Name()));
    for (const TPropertyInfo& property : sourceClass.Properties()) {
        try {
            if (TakesPart(property))
                CopyProperty(source, dest, property);
        } catch (const std::exception&) {
            FailProperty("copy", source, property);
        }
    }
    if (auto* copier = dynamic_cast<ICopyProperties*>(dest))
        copier->CopyProperties(source);
}

std::unique_ptr<QObject> CloneObject(const QObject* object)
{
    Assert(object != nullptr, "CloneObject needs an object");
    std::unique_ptr<QObject> clone = CreateClass(ClassOf(object));
    // A class without Q_OBJECT passes for its ancestor, and would be cloned as one.
    const QObject& created = *clone;
    if (typeid(created) != typeid(*object))
        throw Exception(Format("Error creating class: expected %s actual %s", PlainTypeName(typeid(*object)),
                               ClassOf(&created).Name()));
    CopyObjectProperties(object, clone.get());
    return clone;
}

QMetaType GetPropertyTypeInfo(const QObject* object, const QString& propertyName)
{
    const TPropertyInfo* property = ClassOf(object).FindProperty(propertyName);
    return property ? property->Type() : QMetaType();
}

bool SameObjectProperties(const QObject* a, const QObject* b)
{
    if (a == b)
        return true;
    if (ClassOf(a) != ClassOf(b))
        return false;
    if (const auto* comparable = dynamic_cast<const ICompareProperties*>(a))
        return comparable->SameProperties(b);
    const auto& properties = ClassOf(a).Properties();
    return std::all_of(properties.begin(), properties.end(),
                       [&](const TPropertyInfo& property) { return SameByComparer(a, b, property); }) &&
           SameItems(a, b);
}

QStringList GetChangedProperties(const QObject* a, const QObject* b)
{
    if (!a || !b || a == b)
        return {};
    if (ClassOf(a) != ClassOf(b))
        return {"ClassType"};
    QStringList names;
    for (const TPropertyInfo& property : ClassOf(a).Properties()) {
        if (!SameByComparer(a, b, property))
            names.append(property.Name());
    }
    return names;
}
