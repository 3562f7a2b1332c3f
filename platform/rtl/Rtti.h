#pragma once

// Published properties, methods and classes. This is the only code that talks to Qt's meta-objects.
// Names are looked up without regard to case, and what Qt's own classes publish is left out.

#include "platform/rtl/Method.h"

#include <QMetaType>
#include <QStringList>
#include <QVariant>

#include <memory>
#include <vector>

class TPropertyInfo;
class TMethodInfo;

class EPropertyError : public Exception {
public:
    using Exception::Exception;
};

/// A class with Q_OBJECT, as a value that can be compared, hashed and stored; null by default.
/// What it answers about properties and methods stays valid until the program ends. Any thread may ask.
class TClass {
public:
    TClass() = default;
    explicit TClass(const QMetaObject* metaObject) : FMetaObject(metaObject) {}
    template <class T>
    static TClass Of()
    {
        return TClass(&T::staticMetaObject);
    }

    explicit operator bool() const { return FMetaObject != nullptr; }
    bool operator==(const TClass&) const = default;
    friend size_t qHash(TClass value, size_t seed = 0) { return qHash(value.FMetaObject, seed); }

    QString Name() const;
    TClass Parent() const;
    /// True for the class itself too.
    bool InheritsFrom(TClass ancestor) const;

    /// Calls the class's own Q_INVOKABLE constructor that needs no arguments; raises when it has none.
    std::unique_ptr<QObject> Create() const;
    /// Raises EInvalidCast when the new object is no T.
    template <class T>
    std::unique_ptr<T> CreateAs() const
    {
        std::unique_ptr<QObject> object = Create();
        T* typed = CheckedCast<T>(object.get());
        static_cast<void>(object.release());
        return std::unique_ptr<T>(typed);
    }

    /// In declared order, those of ancestors first.
    const std::vector<TPropertyInfo>& Properties() const;
    /// Null when there is none.
    const TPropertyInfo* FindProperty(const QString& name) const;
    /// Raises EPropertyError when there is none.
    const TPropertyInfo& GetProperty(const QString& name) const;
    /// The Q_INVOKABLE method of that name with all its parameters; null when there is none.
    const TMethodInfo* FindMethod(const QString& name) const;

    /// Whether the class or an ancestor was registered with the interface of that identity.
    bool Supports(const QString& interfaceId) const;
    template <class Interface>
    bool Supports() const
    {
        return Supports(qobject_interface_iid<Interface*>());
    }

private:
    const QMetaObject* FMetaObject = nullptr;
};

/// Null for a null object.
TClass ClassOf(const QObject* object);

/// The ordinal kinds stand first, then the floats, then the other values.
enum class TTypeKind {
    Integer,
    Int64,
    Boolean,
    Character,
    Enumeration,
    Set,
    Currency,
    Date,
    Time,
    DateTime,
    Double,
    Single,
    String,
    Variant,
    Object,
    Event,
    Interface,
    Other
};

/// The name that messages print: "tkInteger", "tkEnumeration", "tkFloat", "tkMethod" ...
QString KindName(TTypeKind kind);
/// Currency, the date-times, Double and Single.
bool IsFloatKind(TTypeKind kind);
/// All kinds but Object, Event, Interface and Other: those whose whole content a variant carries.
bool IsValueKind(TTypeKind kind);

/// A member of an enumeration, or of a set with its bit as the value.
struct TEnumItem {
    QString Name;
    qint64 Value;
};

/// The name of an enumeration's member; empty for a value that has none.
QString EnumName(QMetaType enumeration, int value);

/// One published property. Reading or writing what has no accessor for it, or through the functions of
/// another kind, raises EPropertyError; exceptions of the accessors pass.
class TPropertyInfo {
public:
    explicit TPropertyInfo(const QMetaProperty& property);

    const QString& Name() const { return FName; }
    TTypeKind Kind() const { return FKind; }
    /// The declared type; an alias counts as what it stands for.
    QMetaType Type() const { return FType; }
    /// The declared type without namespace and "*".
    const QString& TypeName() const { return FTypeName; }
    bool IsReadable() const { return FReadable; }
    bool IsWritable() const { return FWritable; }

    /// Enumerations as their name, sets as "A,C", renamed types (Types.h) as their value, objects as
    /// QObject*; events, interfaces and others in their own type.
    QVariant GetValue(const QObject* object) const;
    /// Converts the value as Variants.h does. Enumerations and sets take names or numbers, sets also "[A,C]".
    void SetValue(QObject* object, const QVariant& value) const;

    /// Of integers, Booleans (0, 1), characters, enumerations and sets (their bits).
    qint64 GetOrdinal(const QObject* object) const;
    void SetOrdinal(QObject* object, qint64 value) const;
    /// The members of an enumeration or a set, in declared order.
    const std::vector<TEnumItem>& EnumItems() const { return FEnumItems; }

    /// The declared class of an object property; null for other kinds.
    TClass ObjectClass() const;
    QObject* GetObject(const QObject* object) const;
    /// Raises EInvalidCast for a value of another class than the declared one.
    void SetObject(QObject* object, QObject* value) const;

    /// The parameter types of an event, spelled as TMethodInfo::ParameterTypes spells them.
    QStringList EventParameterTypes() const;
    TMethod GetEvent(const QObject* object) const;
    /// The handler must take the event's parameters.
    void SetEvent(QObject* object, const TMethod& handler) const;

private:
    QVariant Read(const QObject* object) const;
    void Write(QObject* object, QVariant value) const;
    QVariant Convert(const QVariant& value) const;
    QString NamesOf(qint64 ordinal) const;
    qint64 OrdinalOf(const QVariant& names) const;
    void Require(bool fits) const;

    QString FName;
    QMetaType FType;
    /// Differs from FType for a renamed type.
    QMetaType FValueType;
    QString FTypeName;
    TTypeKind FKind;
    std::vector<TEnumItem> FEnumItems;
    int FIndex;
    bool FReadable;
    bool FWritable;
};

/// One published (Q_INVOKABLE) method.
class TMethodInfo {
public:
    explicit TMethodInfo(const QMetaMethod& method);

    const QString& Name() const { return FName; }
    bool ReturnsValue() const { return FReturnsValue; }
    /// "QObject*", "bool&"; a const reference counts as its plain type.
    const QStringList& ParameterTypes() const { return FParameterTypes; }

    /// The caller has compared the parameter types. Exceptions of the method pass.
    void Invoke(QObject* object, TMethod::TArguments arguments) const;
    /// The method of that object as a handler for TPropertyInfo::SetEvent; equal to others made this way.
    TMethod Bind(QObject* object) const;

private:
    QString FName;
    QStringList FParameterTypes;
    int FIndex;
    bool FReturnsValue;
};

/// A property by name; raises EPropertyError when the object's class has none.
QVariant GetPropValue(const QObject* object, const QString& name);
void SetPropValue(QObject* object, const QString& name, const QVariant& value);

/// Makes a class known by its name, and with the identities of its interfaces. Registering again is harmless.
void RegisterClass(TClass registered, const QStringList& interfaceIds = {});

/// `RegisterClass<TSettings, IUISettings, IKeyValueSettings>()`.
template <class T, class... Interfaces>
void RegisterClass()
{
    static_assert((std::derived_from<T, Interfaces> && ...));
    RegisterClass(TClass::Of<T>(), {QString(qobject_interface_iid<Interfaces*>())...});
}

/// Null when no class of that name is registered.
TClass TryFindClass(const QString& name);
/// Raises EClassNotFound.
TClass FindClass(const QString& name);
