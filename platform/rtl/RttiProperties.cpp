#include "platform/rtl/Rtti.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <QMetaProperty>

#include <algorithm>
#include <bit>
#include <cstring>

static_assert(std::endian::native == std::endian::little, "Ordinals are copied by their low bytes");

namespace {

constexpr QByteArrayView EventPrefix = "TMethodOf<";
constexpr QByteArrayView SetPrefix = "QFlags<";

/// What a type renames (see Types.h), or the type itself.
QMetaType ValueTypeOf(QMetaType type)
{
    const QMetaObject* gadget = type.flags() & QMetaType::IsGadget ? type.metaObject() : nullptr;
    if (gadget && gadget->propertyCount() == 1 && gadget->property(0).metaType().sizeOf() == type.sizeOf())
        return gadget->property(0).metaType();
    return type;
}

/// "ns::TKind" and "TStringList*" without their decoration.
QString PlainName(QString name)
{
    return name.contains(u'<') ? name : name.remove(u'*').section("::", -1);
}

/// An enumeration's names are known only when it stands in a Q_NAMESPACE or a class with Q_ENUM.
QMetaEnum EnumeratorOf(QMetaType type)
{
    const QByteArray name = type.name();
    const QString enumName = PlainName(name.startsWith(SetPrefix) ? name.sliced(SetPrefix.size()).chopped(1) : name);
    const QMetaObject* scope = type.metaObject();
    for (int i = 0; scope && i < scope->enumeratorCount(); ++i) {
        if (enumName == scope->enumerator(i).enumName())
            return scope->enumerator(i);
    }
    return {};
}

TTypeKind KindOf(QMetaType type)
{
    static const std::pair<QMetaType, TTypeKind> known[] = {
        {QMetaType::fromType<int>(), TTypeKind::Integer},        {QMetaType::fromType<uint>(), TTypeKind::Integer},
        {QMetaType::fromType<short>(), TTypeKind::Integer},      {QMetaType::fromType<ushort>(), TTypeKind::Integer},
        {QMetaType::fromType<uchar>(), TTypeKind::Integer},      {QMetaType::fromType<qint64>(), TTypeKind::Int64},
        {QMetaType::fromType<long>(), TTypeKind::Int64},         {QMetaType::fromType<bool>(), TTypeKind::Boolean},
        {QMetaType::fromType<QChar>(), TTypeKind::Character},    {QMetaType::fromType<Currency>(), TTypeKind::Currency},
        {QMetaType::fromType<TDate>(), TTypeKind::Date},         {QMetaType::fromType<TTime>(), TTypeKind::Time},
        {QMetaType::fromType<TDateTime>(), TTypeKind::DateTime}, {QMetaType::fromType<double>(), TTypeKind::Double},
        {QMetaType::fromType<float>(), TTypeKind::Single},       {QMetaType::fromType<QString>(), TTypeKind::String},
        {QMetaType::fromType<QVariant>(), TTypeKind::Variant},
    };
    for (const auto& [knownType, kind] : known) {
        if (knownType == type)
            return kind;
    }
    const QByteArray name = type.name();
    if (type.flags() & QMetaType::PointerToQObject)
        return TTypeKind::Object;
    if (name.startsWith(EventPrefix))
        return TTypeKind::Event;
    if (name.startsWith(SetPrefix))
        return TTypeKind::Set;
    if (type.flags() & QMetaType::IsEnumeration)
        return TTypeKind::Enumeration;
    // Qt keeps no mark of an interface in a type: ours are known by their names.
    const bool isInterface = name.endsWith('*') && name.startsWith('I') && QChar::isUpper(char32_t(name[1]));
    return isInterface ? TTypeKind::Interface : TTypeKind::Other;
}

/// Splits "A,QHash<B,C>" at the commas outside angle brackets.
QByteArrayList SplitTypeList(const QByteArray& list)
{
    QByteArrayList types;
    int depth = 0;
    for (const char c : list) {
        depth += (c == '<') - (c == '>');
        if (types.isEmpty() || (c == ',' && depth == 0))
            types.append(QByteArray());
        if (c != ',' || depth > 0)
            types.last() += c;
    }
    return types;
}

} // namespace

QString EnumName(QMetaType enumeration, int value)
{
    return QString::fromLatin1(EnumeratorOf(enumeration).valueToKey(value));
}

QString KindName(TTypeKind kind)
{
    switch (kind) {
    case TTypeKind::Integer: return "tkInteger";
    case TTypeKind::Int64: return "tkInt64";
    case TTypeKind::Boolean:
    case TTypeKind::Enumeration: return "tkEnumeration";
    case TTypeKind::Character: return "tkWChar";
    case TTypeKind::Set: return "tkSet";
    case TTypeKind::String: return "tkUString";
    case TTypeKind::Variant: return "tkVariant";
    case TTypeKind::Object: return "tkClass";
    case TTypeKind::Event: return "tkMethod";
    case TTypeKind::Interface: return "tkInterface";
    default: return IsFloatKind(kind) ? "tkFloat" : "tkRecord";
    }
}

bool IsFloatKind(TTypeKind kind)
{
    return kind >= TTypeKind::Currency && kind <= TTypeKind::Single;
}

bool IsValueKind(TTypeKind kind)
{
    return kind <= TTypeKind::Variant;
}

TPropertyInfo::TPropertyInfo(const QMetaProperty& property)
    : FName(property.name()), FType(property.metaType()), FValueType(ValueTypeOf(FType)),
      FTypeName(PlainName(FType.name())), FKind(KindOf(FValueType)), FIndex(property.propertyIndex()),
      FReadable(property.isReadable()), FWritable(property.isWritable())
{
    if (FKind != TTypeKind::Enumeration && FKind != TTypeKind::Set)
        return;
    const QMetaEnum enumerator = EnumeratorOf(FValueType);
    Assert(enumerator.isValid(), Format("The type of property %s needs Q_ENUM_NS or Q_FLAG_NS", FName));
    if (FKind == TTypeKind::Set)
        FTypeName = enumerator.name();
    for (int i = 0; i < enumerator.keyCount(); ++i) {
        const int value = enumerator.value(i);
        FEnumItems.push_back({enumerator.key(i), FKind == TTypeKind::Set ? qint64(uint(value)) : value});
    }
}

QVariant TPropertyInfo::GetValue(const QObject* object) const
{
    switch (FKind) {
    case TTypeKind::Enumeration:
    case TTypeKind::Set: return NamesOf(GetOrdinal(object));
    case TTypeKind::Object: return QVariant::fromValue(GetObject(object));
    default: return Read(object);
    }
}

void TPropertyInfo::SetValue(QObject* object, const QVariant& value) const
{
    switch (FKind) {
    case TTypeKind::Integer:
    case TTypeKind::Int64: return SetOrdinal(object, VarToInt64(value));
    case TTypeKind::Enumeration:
    case TTypeKind::Set: return SetOrdinal(object, OrdinalOf(value));
    case TTypeKind::Object:
        if (!VarIsNull(value) && !value.canConvert<QObject*>())
            throw EInvalidCast();
        return SetObject(object, value.value<QObject*>());
    default: return Write(object, Convert(value));
    }
}

qint64 TPropertyInfo::GetOrdinal(const QObject* object) const
{
    Require(FKind <= TTypeKind::Set);
    const QVariant value = Read(object);
    if (FKind == TTypeKind::Integer || FKind == TTypeKind::Int64)
        return value.toLongLong();
    quint64 bits = 0;
    std::memcpy(&bits, value.constData(), size_t(FValueType.sizeOf()));
    return FKind == TTypeKind::Enumeration ? qint64(int(bits)) : qint64(bits);
}

void TPropertyInfo::SetOrdinal(QObject* object, qint64 value) const
{
    Require(FKind <= TTypeKind::Set);
    if (FKind == TTypeKind::Boolean)
        value = value != 0;
    const auto hasValue = [value](const TEnumItem& item) { return item.Value == value; };
    const bool overflows = FKind == TTypeKind::Integer && QVariant(FValueType, &value).toLongLong() != value;
    const bool unknown = FKind == TTypeKind::Enumeration && std::ranges::none_of(FEnumItems, hasValue);
    if (overflows || unknown)
        throw EPropertyError(Format("Invalid value %d for property %s", value, FName));
    Write(object, QVariant(FValueType, &value));
}

TClass TPropertyInfo::ObjectClass() const
{
    return TClass(FKind == TTypeKind::Object ? FType.metaObject() : nullptr);
}

QObject* TPropertyInfo::GetObject(const QObject* object) const
{
    Require(FKind == TTypeKind::Object);
    return Read(object).value<QObject*>();
}

void TPropertyInfo::SetObject(QObject* object, QObject* value) const
{
    Require(FKind == TTypeKind::Object);
    if (value && !ClassOf(value).InheritsFrom(ObjectClass()))
        throw EInvalidCast();
    // QObject is the first base of every reflected class, so the address is the same.
    Write(object, QVariant(FType, &value));
}

QStringList TPropertyInfo::EventParameterTypes() const
{
    Require(FKind == TTypeKind::Event);
    QStringList types;
    for (const QByteArray& type : SplitTypeList(QByteArray(FType.name()).sliced(EventPrefix.size()).chopped(1)))
        types.append(QMetaObject::normalizedType(type));
    return types;
}

TMethod TPropertyInfo::GetEvent(const QObject* object) const
{
    Require(FKind == TTypeKind::Event);
    return *static_cast<const TMethod*>(Read(object).constData());
}

void TPropertyInfo::SetEvent(QObject* object, const TMethod& handler) const
{
    Require(FKind == TTypeKind::Event);
    QVariant event(FType);
    *static_cast<TMethod*>(event.data()) = handler;
    Write(object, std::move(event));
}

// Not through QMetaProperty: it converts by rules of its own, and answers a refusal only with false.
QVariant TPropertyInfo::Read(const QObject* object) const
{
    if (!FReadable)
        throw EPropertyError(Format("Property %s cannot be read", FName));
    QVariant value = FKind == TTypeKind::Variant ? QVariant() : QVariant(FType);
    void* arguments[] = {FKind == TTypeKind::Variant ? &value : value.data()};
    QMetaObject::metacall(const_cast<QObject*>(object), QMetaObject::ReadProperty, FIndex, arguments);
    return FValueType == FType ? value : FType.metaObject()->property(0).readOnGadget(value.constData());
}

void TPropertyInfo::Write(QObject* object, QVariant value) const
{
    if (!FWritable)
        throw EPropertyError(Format("Property %s is read-only", FName));
    if (FValueType != FType) {
        QVariant renamed(FType);
        FType.metaObject()->property(0).writeOnGadget(renamed.data(), value);
        value = std::move(renamed);
    }
    void* arguments[] = {FKind == TTypeKind::Variant ? &value : value.data()};
    QMetaObject::metacall(object, QMetaObject::WriteProperty, FIndex, arguments);
}

QVariant TPropertyInfo::Convert(const QVariant& value) const
{
    switch (FKind) {
    case TTypeKind::Boolean: return VarToBool(value);
    case TTypeKind::Character: return VarToStr(value).leftJustified(1, QChar()).front();
    case TTypeKind::Currency: return VarFrom(VarToCurrency(value));
    case TTypeKind::Date: return QVariant::fromValue(TDate(VarToDateTime(value)));
    case TTypeKind::Time: return QVariant::fromValue(TTime(VarToDateTime(value)));
    case TTypeKind::DateTime: return VarFrom(VarToDateTime(value));
    case TTypeKind::Double: return VarToDouble(value);
    case TTypeKind::Single: return float(VarToDouble(value));
    case TTypeKind::String: return VarToStr(value);
    case TTypeKind::Variant: return value;
    default: break;
    }
    QVariant converted = VarIsNull(value) ? QVariant(FValueType) : value;
    if (converted.metaType() != FValueType && !converted.convert(FValueType))
        throw EInvalidCast();
    return converted;
}

QString TPropertyInfo::NamesOf(qint64 ordinal) const
{
    QStringList names;
    for (const TEnumItem& item : FEnumItems) {
        if (FKind == TTypeKind::Enumeration && item.Value == ordinal)
            return item.Name;
        if (FKind == TTypeKind::Set && std::has_single_bit(quint64(item.Value)) && (item.Value & ordinal))
            names.append(item.Name);
    }
    return FKind == TTypeKind::Set ? names.join(u',') : QString::number(ordinal);
}

qint64 TPropertyInfo::OrdinalOf(const QVariant& names) const
{
    if (VarType(names) != TVarType::String)
        return VarType(names) == TVarType::Other ? names.toLongLong() : VarToInt64(names);
    const auto valueOf = [this](const QString& name) {
        for (const TEnumItem& item : FEnumItems) {
            if (SameText(item.Name, Trim(name)))
                return item.Value;
        }
        if (const auto number = TryStrToInt64(name))
            return *number;
        throw EPropertyError(Format("Invalid value '%s' for property %s", name, FName));
    };
    if (FKind == TTypeKind::Enumeration)
        return valueOf(names.toString());
    qint64 bits = 0;
    for (const QString& name : Trim(names.toString().remove(u'[').remove(u']')).split(u',', Qt::SkipEmptyParts))
        bits |= valueOf(name);
    return bits;
}

void TPropertyInfo::Require(bool fits) const
{
    if (!fits)
        throw EPropertyError(Format("Property %s is of kind %s", FName, KindName(FKind)));
}
