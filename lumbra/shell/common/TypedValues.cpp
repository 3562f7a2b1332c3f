#include "lumbra/shell/common/TypedValues.h"

#include "lumbra/core/SQLLiterals.h"
#include "platform/rtl/Text.h"

#include <QLocale>

namespace {

/// Without grouping: to a German, "1.500" is no reason to store 1500.
std::optional<double> TryLocalFloat(QString text, const QString& separator)
{
    if (separator != u"." && text.contains(u'.'))
        return std::nullopt;
    return TryStrToFloat(text.replace(separator, "."));
}

} // namespace

std::optional<QVariant> TryReadLiteral(const QString& text)
{
    if (SameText(text, "NULL"))
        return QVariant();
    if (text.size() >= 2 && text.startsWith(u'\'') && text.endsWith(u'\''))
        return text.sliced(1, text.size() - 2);
    if (IsBlobLiteral(text))
        return HexToBytes(QStringView(text).sliced(2, text.size() - 3));
    return std::nullopt;
}

QVariant TextToVariant(const QString& text)
{
    const QString separator = QLocale().decimalPoint();
    if (const std::optional<QVariant> literal = TryReadLiteral(text))
        return *literal;
    if (text.size() >= 2 && text.startsWith(u'0') && !text.sliced(1).startsWith(separator))
        return text;
    if (const std::optional<qint64> whole = TryStrToInt64(text))
        return std::in_range<int>(*whole) ? QVariant(int(*whole)) : QVariant(*whole);
    if (const std::optional<double> number = TryLocalFloat(text, separator))
        return *number;
    return text;
}
