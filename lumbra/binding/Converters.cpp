#include "lumbra/binding/Converters.h"

#include "lumbra/binding/Exceptions.h"
#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/StringList.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

#include <list>

namespace {

using TTypeTest = bool (*)(const TPropertyInfo&);

template <TTypeKind... Kinds>
bool Is(const TPropertyInfo& property)
{
    return ((property.Kind() == Kinds) || ...);
}

constexpr TTypeTest IsInteger = Is<TTypeKind::Integer>;
constexpr TTypeTest IsEnum = Is<TTypeKind::Enumeration, TTypeKind::Boolean>;
constexpr TTypeTest IsSet = Is<TTypeKind::Set>;
constexpr TTypeTest IsString = Is<TTypeKind::String>;
constexpr TTypeTest IsObject = Is<TTypeKind::Object>;
constexpr TTypeTest IsInterface = Is<TTypeKind::Interface>;

bool IsStrings(const TPropertyInfo& property)
{
    return property.ObjectClass().InheritsFrom(TClass::Of<TStringList>());
}

bool IsPlainValue(const TPropertyInfo& property)
{
    return IsValueKind(property.Kind()) || property.Kind() == TTypeKind::Other;
}

template <TTypeTest SourceFits, TTypeTest TargetFits>
bool FromTo(const TPropertyInfo& source, const TPropertyInfo& target)
{
    return SourceFits(source) && TargetFits(target);
}

QVariant ValueOf(TBoundProperty property)
{
    return property.Info->GetValue(property.Object);
}

TStringList* StringsOf(TBoundProperty property)
{
    return CheckedCast<TStringList>(property.Info->GetObject(property.Object));
}

/// Without a final line break. A property that holds no list has no lines.
QString JoinedLines(TBoundProperty property)
{
    const TStringList* strings = StringsOf(property);
    return strings ? strings->Lines().join(CrLf) : QString();
}

void SetLines(TBoundProperty target, const QString& text)
{
    TStringList* strings = StringsOf(target);
    Assert(strings != nullptr, Format("Property %s holds no string list", target.Info->Name()));
    strings->SetText(text);
}

void WriteIfDifferent(TBoundProperty target, const QVariant& value)
{
    if (!VarSameValue(value, ValueOf(target)))
        target.Info->SetValue(target.Object, value);
}

void CopyValue(TBoundProperty source, TBoundProperty target)
{
    WriteIfDifferent(target, ValueOf(source));
}

void CopyOrdinal(TBoundProperty source, TBoundProperty target)
{
    const qint64 ordinal = source.Info->GetOrdinal(source.Object);
    if (ordinal != target.Info->GetOrdinal(target.Object))
        target.Info->SetOrdinal(target.Object, ordinal);
}

void CopyObject(TBoundProperty source, TBoundProperty target)
{
    QObject* object = source.Info->GetObject(source.Object);
    // A source may still name an object that has announced its end; nobody would take it back later.
    if (IsDestroying(object))
        object = nullptr;
    if (object == target.Info->GetObject(target.Object))
        return;
    Assert(!qobject_cast<TStringList*>(object));
    target.Info->SetObject(target.Object, object);
}

void CopyLines(TBoundProperty source, TBoundProperty target)
{
    if (TrimRight(JoinedLines(source)) != TrimRight(JoinedLines(target)))
        SetLines(target, StringsOf(source) ? StringsOf(source)->GetText() : QString());
}

void CopyLinesToText(TBoundProperty source, TBoundProperty target)
{
    WriteIfDifferent(target, JoinedLines(source));
}

void CopyTextToLines(TBoundProperty source, TBoundProperty target)
{
    // Lines are compared, not texts: a text with other line breaks than CR LF would differ for ever.
    const QString text = ValueOf(source).toString();
    if (text != JoinedLines(target) && SplitLines(text).join(CrLf) != JoinedLines(target))
        SetLines(target, text);
}

constexpr TPropertyConverter BuiltInConverters[] = {
    {"TPropertyConverterInterface", FromTo<IsInterface, IsInterface>, CopyValue},
    {"TPropertyConverterStringToStrings", FromTo<IsString, IsStrings>, CopyTextToLines},
    {"TPropertyConverterStringsToString", FromTo<IsStrings, IsString>, CopyLinesToText},
    {"TPropertyConverterStrings", FromTo<IsStrings, IsStrings>, CopyLines},
    {"TPropertyConverterObject", FromTo<IsObject, IsObject>, CopyObject},
    {"TPropertyConverterIntegerToSet", FromTo<IsInteger, IsSet>, CopyOrdinal},
    {"TPropertyConverterSetToInteger", FromTo<IsSet, IsInteger>, CopyOrdinal},
    {"TPropertyConverterOrdinalToEnum", FromTo<IsInteger, IsEnum>, CopyOrdinal},
    {"TPropertyConverterEnumToOrdinal", FromTo<IsEnum, IsInteger>, CopyOrdinal},
    {"TPropertyConverter", FromTo<IsPlainValue, IsPlainValue>, CopyValue},
};

/// The first that handles a pair is taken.
std::list<TPropertyConverter>& Converters()
{
    static std::list<TPropertyConverter> converters(std::begin(BuiltInConverters), std::end(BuiltInConverters));
    return converters;
}

} // namespace

void RegisterPropertyConverter(const TPropertyConverter& converter)
{
    Converters().push_front(converter);
}

const TPropertyConverter& TPropertyConverter::Find(const TPropertyInfo& source, const TPropertyInfo& target)
{
    for (const TPropertyConverter& converter : Converters()) {
        if (converter.Handles(source, target))
            return converter;
    }
    throw EBindingException(Format("Unhandled conversion from %s to %s", source.TypeName(), target.TypeName()));
}

void TPropertyConverter::UpdateProperty(TBoundProperty source, TBoundProperty target) const
{
    TLogScope trace;
    if (TLogging::GetEnabled())
        trace = TLogging::BeginProc(Format("%s.UpdateProperty", Name),
                                    Format("%s.%s", ClassOf(target.Object).Name(), target.Info->Name()));
    Copy(source, target);
}
