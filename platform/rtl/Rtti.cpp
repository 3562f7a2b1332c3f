#include "platform/rtl/Rtti.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QHash>
#include <QMetaProperty>

#include <mutex>
#include <unordered_map>

namespace {

/// Everything that a class publishes; the hashes are keyed by upper-case names.
struct TPublished {
    std::vector<TPropertyInfo> Properties;
    QHash<QString, size_t> PropertyIndexes;
    std::unordered_map<QString, TMethodInfo> Methods;
};

struct TRegistry {
    std::mutex Lock;
    std::unordered_map<const QMetaObject*, TPublished> Published;
    QHash<QString, TClass> ClassesByName;
    QHash<TClass, QStringList> InterfaceIds;
};

TRegistry& Registry()
{
    static TRegistry registry;
    return registry;
}

bool IsQtClass(const QMetaObject* metaObject)
{
    const char* name = metaObject->className();
    return name[0] == 'Q' && QChar::isUpper(char32_t(name[1]));
}

const QMetaObject* LastQtAncestor(const QMetaObject* metaObject)
{
    while (!IsQtClass(metaObject))
        metaObject = metaObject->superClass();
    return metaObject;
}

TPublished ReadPublished(const QMetaObject* metaObject)
{
    TPublished published;
    const QMetaObject* qtBase = LastQtAncestor(metaObject);
    for (int i = qtBase->propertyCount(); i < metaObject->propertyCount(); ++i) {
        TPropertyInfo property(metaObject->property(i));
        const QString key = UpperCase(property.Name());
        // A property that is declared again keeps the place that the ancestor gave it.
        if (published.PropertyIndexes.contains(key)) {
            published.Properties[published.PropertyIndexes[key]] = std::move(property);
        } else {
            published.PropertyIndexes.insert(key, published.Properties.size());
            published.Properties.push_back(std::move(property));
        }
    }
    for (int i = qtBase->methodCount(); i < metaObject->methodCount(); ++i) {
        const QMetaMethod method = metaObject->method(i);
        if (method.methodType() != QMetaMethod::Signal && !(method.attributes() & QMetaMethod::Cloned))
            published.Methods.insert_or_assign(UpperCase(QString(method.name())), TMethodInfo(method));
    }
    return published;
}

const TPublished& PublishedOf(const QMetaObject* metaObject)
{
    Assert(metaObject != nullptr, "A null class publishes nothing");
    TRegistry& registry = Registry();
    const std::lock_guard lock(registry.Lock);
    auto found = registry.Published.find(metaObject);
    if (found == registry.Published.end())
        found = registry.Published.emplace(metaObject, ReadPublished(metaObject)).first;
    return found->second;
}

} // namespace

QString TClass::Name() const
{
    return FMetaObject ? QString(FMetaObject->className()) : QString();
}

TClass TClass::Parent() const
{
    return TClass(FMetaObject ? FMetaObject->superClass() : nullptr);
}

bool TClass::InheritsFrom(TClass ancestor) const
{
    return FMetaObject && FMetaObject->inherits(ancestor.FMetaObject);
}

std::unique_ptr<QObject> TClass::Create() const
{
    for (int i = 0; FMetaObject && i < FMetaObject->constructorCount(); ++i) {
        if (FMetaObject->constructor(i).parameterCount() == 0) {
            QObject* created = nullptr;
            void* arguments[] = {&created};
            FMetaObject->static_metacall(QMetaObject::CreateInstance, i, arguments);
            return std::unique_ptr<QObject>(created);
        }
    }
    throw Exception("Constructor not found for class " + Name());
}

const std::vector<TPropertyInfo>& TClass::Properties() const
{
    return PublishedOf(FMetaObject).Properties;
}

const TPropertyInfo* TClass::FindProperty(const QString& name) const
{
    const TPublished& published = PublishedOf(FMetaObject);
    const auto found = published.PropertyIndexes.find(UpperCase(name));
    return found == published.PropertyIndexes.end() ? nullptr : &published.Properties[*found];
}

const TPropertyInfo& TClass::GetProperty(const QString& name) const
{
    if (const TPropertyInfo* property = FindProperty(name))
        return *property;
    throw EPropertyError(Format("Property %s does not exist in class %s", name, Name()));
}

const TMethodInfo* TClass::FindMethod(const QString& name) const
{
    const auto& methods = PublishedOf(FMetaObject).Methods;
    const auto found = methods.find(UpperCase(name));
    return found == methods.end() ? nullptr : &found->second;
}

bool TClass::Supports(const QString& interfaceId) const
{
    const std::lock_guard lock(Registry().Lock);
    for (TClass candidate = *this; candidate; candidate = candidate.Parent()) {
        if (Registry().InterfaceIds.value(candidate).contains(interfaceId, Qt::CaseInsensitive))
            return true;
    }
    return false;
}

TClass ClassOf(const QObject* object)
{
    return TClass(object ? object->metaObject() : nullptr);
}

TMethodInfo::TMethodInfo(const QMetaMethod& method)
    : FName(method.name()), FIndex(method.methodIndex()), FReturnsValue(qstrcmp(method.typeName(), "void") != 0)
{
    // The meta-type sees through aliases, as the type of an event does; a reference has none.
    for (int i = 0; i < method.parameterCount(); ++i) {
        const QByteArray written = method.parameterTypeName(i);
        const QMetaType type = method.parameterMetaType(i);
        FParameterTypes.append(type.isValid() && !written.endsWith('&') ? QByteArray(type.name()) : written);
    }
}

void TMethodInfo::Invoke(QObject* object, TMethod::TArguments arguments) const
{
    // Qt's list begins with the place for the result.
    QVarLengthArray<void*, 8> all{nullptr};
    all.append(arguments, FParameterTypes.size());
    QMetaObject::metacall(object, QMetaObject::InvokeMetaMethod, FIndex, all.data());
}

TMethod TMethodInfo::Bind(QObject* object) const
{
    struct TPublishedTarget final : TMethod::TTarget {
        TPublishedTarget(QObject* owner, const TMethodInfo* method) : TTarget(owner), Method(method) {}
        void Call(TMethod::TArguments arguments) override { Method->Invoke(Owner(), arguments); }
        bool Equals(const TTarget& other) const override
        {
            const auto* same = dynamic_cast<const TPublishedTarget*>(&other);
            return same && same->Owner() == Owner() && same->Method->FIndex == Method->FIndex;
        }

        const TMethodInfo* Method;
    };
    return TMethod(std::make_shared<TPublishedTarget>(object, this));
}

QVariant GetPropValue(const QObject* object, const QString& name)
{
    return ClassOf(object).GetProperty(name).GetValue(object);
}

void SetPropValue(QObject* object, const QString& name, const QVariant& value)
{
    ClassOf(object).GetProperty(name).SetValue(object, value);
}

void RegisterClass(TClass registered, const QStringList& interfaceIds)
{
    const std::lock_guard lock(Registry().Lock);
    TClass& known = Registry().ClassesByName[UpperCase(registered.Name())];
    Assert(!known || known == registered, "A class named " + registered.Name() + " already exists");
    known = registered;
    QStringList& ids = Registry().InterfaceIds[registered];
    ids += interfaceIds;
    ids.removeDuplicates();
}

TClass TryFindClass(const QString& name)
{
    const std::lock_guard lock(Registry().Lock);
    return Registry().ClassesByName.value(UpperCase(name));
}

TClass FindClass(const QString& name)
{
    if (const TClass found = TryFindClass(name))
        return found;
    throw EClassNotFound(Format("Class %s not found", name));
}
