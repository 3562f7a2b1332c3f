#include "lumbra/core/values/GroupedNumbers.h"

#include "platform/rtl/Text.h"

#include <QList>
#include <QLocale>

#include <algorithm>

namespace {

bool HasOnlyDigits(QStringView text)
{
    return std::ranges::all_of(text, [](QChar c) { return c >= u'0' && c <= u'9'; });
}

/// Whether the user writes 1234567 as 12,34,567, which is usual in India.
bool GroupsByTwo(QChar separator)
{
    const QString sample = QLocale().toString(100'000);
    return sample.size() == 8 && sample[1] == separator && sample[4] == separator;
}

bool IsGrouped(QStringView text, QChar separator)
{
    text = text.trimmed();
    if (text.startsWith(u'-') || text.startsWith(u'+'))
        text = text.sliced(1);
    const QList<QStringView> groups = text.split(separator);
    const QStringView first = groups.front();
    if (first.isEmpty() || first.front() == u'0' || !std::ranges::all_of(groups, HasOnlyDigits))
        return false;
    const auto second = groups.begin() + 1;
    const auto hasSize = [](qsizetype size) { return [=](QStringView group) { return group.size() == size; }; };
    if (first.size() <= 3 && std::all_of(second, groups.end(), hasSize(3)))
        return true;
    // The locale comes last: pasting asks this for each value.
    return groups.size() > 2 && first.size() <= 2 && std::all_of(second, groups.end() - 1, hasSize(2)) &&
           groups.back().size() == 3 && GroupsByTwo(separator);
}

/// Invisible, and copied along from web pages, letters and spreadsheets.
bool IsDirectionMark(QChar c)
{
    return c == u'\u061C' || c == u'\u200E' || c == u'\u200F' || (c >= u'\u202A' && c <= u'\u202E') ||
           (c >= u'\u2066' && c <= u'\u2069');
}

/// Also the no-break ones.
bool IsBlank(QChar c)
{
    return c.category() == QChar::Separator_Space;
}

/// The no-break space that groups thousands in French and Polish is on no keyboard, and spreadsheets differ in theirs.
bool HasOtherBlanks(QStringView text, const TFormatSettings& settings)
{
    return IsBlank(settings.ThousandSeparator) &&
           std::ranges::any_of(text, [&](QChar c) { return c != settings.ThousandSeparator && IsBlank(c); });
}

QString WithOwnBlanks(QStringView text, const TFormatSettings& settings)
{
    QString result = text.trimmed().toString();
    std::ranges::replace_if(result, IsBlank, settings.ThousandSeparator);
    return result;
}

QString WithoutGrouping(QStringView text, const TFormatSettings& settings)
{
    return text.toString().remove(settings.ThousandSeparator);
}

} // namespace

TFormatSettings TFormatSettings::OfUser()
{
    const QLocale locale;
    const auto firstOf = [](const QString& text) { return text.isEmpty() ? QChar() : text.front(); };
    return {firstOf(locale.decimalPoint()), firstOf(locale.groupSeparator())};
}

QString WithLatinDigitsAndNoMarks(QString text)
{
    // As Chinese and Japanese input methods write them between digits.
    constexpr QStringView Wide = u"。．，￥", Latin = u"..,¥";
    text.removeIf(IsDirectionMark);
    for (QChar& character : text) {
        if (character.isDigit())
            character = QChar(u'0' + character.digitValue());
        else if (const qsizetype sign = Wide.indexOf(character); sign >= 0)
            character = Latin[sign];
    }
    return text;
}

std::optional<double> TryStrToLocalFloat(QStringView text, const TFormatSettings& settings)
{
    if (settings.DecimalSeparator == u'.')
        return TryStrToFloat(text);
    if (text.contains(u'.'))
        return std::nullopt;
    return TryStrToFloat(text.toString().replace(settings.DecimalSeparator, u'.'));
}

std::optional<qint64> TryStrToInt64Grouped(QStringView text, const TFormatSettings& settings)
{
    if (const auto value = TryStrToInt64(text))
        return value;
    if (HasOtherBlanks(text, settings))
        return TryStrToInt64Grouped(WithOwnBlanks(text, settings), settings);
    if (!IsGrouped(text, settings.ThousandSeparator))
        return std::nullopt;
    return TryStrToInt64(WithoutGrouping(text, settings));
}

std::optional<double> TryStrToFloatGrouped(QStringView text, const TFormatSettings& settings)
{
    if (const auto value = TryStrToLocalFloat(text, settings))
        return value;
    if (HasOtherBlanks(text, settings))
        return TryStrToFloatGrouped(WithOwnBlanks(text, settings), settings);
    const qsizetype point = text.indexOf(settings.DecimalSeparator);
    const QStringView whole = point < 0 ? text : text.first(point);
    if (!IsGrouped(whole, settings.ThousandSeparator))
        return std::nullopt;
    return TryStrToLocalFloat(WithoutGrouping(whole, settings) + text.sliced(whole.size()).toString(), settings);
}
