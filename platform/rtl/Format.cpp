#include "platform/rtl/Format.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"

namespace {

/// Keeps a mistyped translation from asking for gigabytes of blanks.
constexpr int LargestNumber = 9999;
constexpr int DefaultDecimals = 2;

struct TSpecifier {
    std::optional<int> Index;
    bool LeftAligned = false;
    int Width = 0;
    std::optional<int> Precision;
    char16_t Type = 0;
};

bool Skip(QStringView& rest, char16_t c)
{
    if (!rest.startsWith(c))
        return false;
    rest = rest.sliced(1);
    return true;
}

std::optional<int> ReadNumber(QStringView& rest)
{
    std::optional<int> number;
    for (; !rest.isEmpty() && IsAsciiDigit(rest[0].unicode()); rest = rest.sliced(1))
        number = std::min(number.value_or(0) * 10 + rest[0].digitValue(), LargestNumber);
    return number;
}

TSpecifier ReadSpecifier(QStringView& rest)
{
    TSpecifier specifier;
    QStringView afterIndex = rest;
    if (const auto index = ReadNumber(afterIndex); index && Skip(afterIndex, u':')) {
        specifier.Index = index;
        rest = afterIndex;
    }
    specifier.LeftAligned = Skip(rest, u'-');
    specifier.Width = ReadNumber(rest).value_or(0);
    if (Skip(rest, u'.'))
        specifier.Precision = ReadNumber(rest).value_or(0);
    if (!rest.isEmpty()) {
        specifier.Type = LoCase(rest[0].unicode());
        rest = rest.sliced(1);
    }
    return specifier;
}

std::optional<QString> FormatFloat(const TSpecifier& specifier, double number)
{
    switch (specifier.Type) {
    case u'f': return QString::number(number, 'f', specifier.Precision.value_or(DefaultDecimals));
    case u'g': return specifier.Precision ? QString::number(number, 'g', *specifier.Precision) : FloatToStr(number);
    case u's': return FloatToStr(number);
    default: return std::nullopt;
    }
}

std::optional<QString> FormatInteger(const TSpecifier& specifier, qint64 number)
{
    const auto padded = [&](const QString& digits) {
        return digits.rightJustified(specifier.Precision.value_or(0), u'0');
    };
    switch (specifier.Type) {
    case u'd': return number < 0 ? u'-' + padded(QString::number(-quint64(number))) : padded(QString::number(number));
    case u'x': return padded(QString::number(quint64(number), 16).toUpper());
    case u's': return QString::number(number);
    default: return FormatFloat(specifier, double(number));
    }
}

/// Empty when the argument doesn't fit the specifier.
std::optional<QString> FormatArgument(const TSpecifier& specifier, const TFormatArgument& argument)
{
    if (const auto* number = std::get_if<qint64>(&argument.Value))
        return FormatInteger(specifier, *number);
    if (const auto* number = std::get_if<double>(&argument.Value))
        return FormatFloat(specifier, *number);
    if (specifier.Type != u's')
        return std::nullopt;
    const auto& text = std::get<QString>(argument.Value);
    return specifier.Precision ? text.left(*specifier.Precision) : text;
}

} // namespace

QString FormatList(QStringView format, std::initializer_list<TFormatArgument> arguments)
{
    QString result;
    size_t next = 0;
    QStringView rest = format;
    for (qsizetype percent; (percent = rest.indexOf(u'%')) >= 0;) {
        result += rest.first(percent);
        rest = rest.sliced(percent + 1);
        if (Skip(rest, u'%')) {
            result += u'%';
            continue;
        }
        const TSpecifier specifier = ReadSpecifier(rest);
        if (specifier.Index)
            next = size_t(*specifier.Index);
        if (next >= arguments.size())
            throw EConvertError(Format("No argument for format '%s'", format));
        const auto text = FormatArgument(specifier, arguments.begin()[next++]);
        if (!text)
            throw EConvertError(Format("Format '%s' invalid or incompatible with argument", format));
        result += specifier.LeftAligned ? text->leftJustified(specifier.Width) : text->rightJustified(specifier.Width);
    }
    return result += rest;
}
