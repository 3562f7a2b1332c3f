#include "lumbra/formats/ExportToSheet.h"

#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/formats/ExportToText.h"
#include "platform/rtl/DateTime.h"
#include "platform/rtl/Text.h"

#include <QBuffer>
#include <QLocale>
#include <QRegularExpression>

#include <cmath>

namespace {

/// Calc cuts a line of SYLK at 64 KB, and a character may take three bytes.
constexpr qsizetype LongestText = 20'000;

bool IsDigit(QChar c)
{
    return IsAsciiDigit(c.unicode());
}

/// A phone number, a postcode or another row of digits that is no quantity.
bool IsCode(QStringView text)
{
    constexpr qsizetype ExactDigits = 15, ShortestPhoneNumber = 7;
    text = text.trimmed();
    const bool hasPlus = text.startsWith(u'+');
    if (hasPlus || text.startsWith(u'-'))
        text = text.sliced(1);
    const qsizetype digits = std::ranges::count_if(text, IsDigit);
    const auto isBlank = [](QChar c) { return c.category() == QChar::Separator_Space; };
    return (digits > ExactDigits || (digits > 1 && text.front() == u'0') ||
            (hasPlus && digits >= ShortestPhoneNumber)) &&
           std::ranges::all_of(text, [&](QChar c) { return IsDigit(c) || isBlank(c); });
}

bool IsCode(const TExportValue& value)
{
    constexpr qint64 Inexact = 1'000'000'000'000'000;
    if (value.Kind == TExportValue::TKind::Integer)
        return value.AsInteger() >= Inexact || value.AsInteger() <= -Inexact;
    return value.Kind == TExportValue::TKind::Text && IsCode(value.AsText());
}

class TSheetExporter : public TTSVExporter {
public:
    explicit TSheetExporter(bool withNames) : FWithNames(withNames) {}

    /// After an export: whether Calc would cut off a text, or take no number at all.
    bool IsLossy() const { return FIsLossy; }

protected:
    void BeginExport(QIODevice& stream) override;
    void WriteHeader(QIODevice& stream) override;
    void EndExport(QIODevice& stream) override;
    void BeginValue(size_t column) override;
    void AppendText(QStringView text, bool inTextColumn) override;

private:
    void AppendNumber(double number, const QString& format = {});
    bool AppendMoment(const QString& text);

    bool FWithNames;
    TFormatSettings FSettings;
    bool FIsEnglish = false;
    /// The user's, with four digits for the year.
    QString FDateFormat;
    /// Those of the numbers so far. A cell names its format by the position here.
    QStringList FFormats;
    qint64 FRow = 0;
    bool FIsLossy = false;
};

void TSheetExporter::BeginExport(QIODevice& stream)
{
    static const QRegularExpression year("y+");
    const QLocale locale;
    FSettings = TFormatSettings::OfUser();
    FIsEnglish = locale.language() == QLocale::English;
    FDateFormat = locale.dateFormat(QLocale::ShortFormat).replace(year, "yyyy").toUpper();
    TTSVExporter::BeginExport(stream);
    Append(u"ID;PLUMBRA\r\n");
}

void TSheetExporter::WriteHeader(QIODevice& stream)
{
    if (FWithNames)
        TTSVExporter::WriteHeader(stream);
}

void TSheetExporter::EndExport(QIODevice& stream)
{
    Append(u"E\r\n");
    TTSVExporter::EndExport(stream);
}

void TSheetExporter::BeginValue(size_t column)
{
    Append(column == 0 ? "C;X1;Y" + QString::number(++FRow) : "\r\nC;X" + QString::number(column + 1));
}

void TSheetExporter::AppendText(QStringView text, bool)
{
    // An empty cell leaves what Calc has there.
    if (text.isEmpty() || FIsLossy)
        return;
    if (!text.front().isLetter() && std::ranges::any_of(text, IsDigit) && !IsCode(text)) {
        if (const auto number = TryStrToFloatGrouped(text, FSettings))
            return AppendNumber(*number, text.contains(u'E', Qt::CaseInsensitive) ? "0.00E+00" : QString());
        if (AppendMoment(text.toString()))
            return;
    }
    if (const bool isTrue = SameText(text, u"true"); FIsEnglish && (isTrue || SameText(text, u"false")))
        return AppendNumber(isTrue, "BOOLEAN");
    FIsLossy = text.size() > LongestText;
    Append(u";K\"");
    if (std::ranges::any_of(text, [](QChar c) { return c == u';' || c == u'\r' || c == u'\n'; }))
        Append(text.toString().replace(';', ";;").replace("\r\n", "\n").replace('\r', '\n').replace('\n', "\x1B :"));
    else
        Append(text);
    Append(u"\"");
}

void TSheetExporter::AppendNumber(double number, const QString& format)
{
    FIsLossy |= !std::isfinite(number);
    Append(";K" + FloatToStr(number));
    if (format.isEmpty())
        return;
    if (!FFormats.contains(format)) {
        FFormats.append(format);
        Append("\r\nP;P" + format);
    }
    Append("\r\nF;P" + QString::number(FFormats.indexOf(format)));
}

bool TSheetExporter::AppendMoment(const QString& text)
{
    static const QRegularExpression form(R"(^(?:(?<iso>\d{4}-\d\d?-\d\d?)|(?<local>\d\d?[-./]\d\d?[-./]\d{4}))?)"
                                         R"((?:(?<gap>^|[ T])\d\d?:\d\d(:\d\d(?<fraction>\.\d{1,3})?)?)?$)");
    // Calc counts older days by the calendar of their time.
    static const TDateTime gregorian = EncodeDate(1582, 10, 15);
    const QRegularExpressionMatch match = form.match(text);
    const bool hasFraction = match.hasCaptured("fraction");
    if (!match.hasMatch() || (hasFraction && FSettings.DecimalSeparator != u'.'))
        return false;
    const QString dateFormat = match.hasCaptured("local") ? FDateFormat : QStringLiteral("YYYY-MM-DD");
    const bool hasDay = match.hasCaptured("local") || match.hasCaptured("iso");
    const auto moment = TryStrToDateTime(text, dateFormat);
    if (!moment || (hasDay && *moment < gregorian))
        return false;
    QString format = hasDay ? dateFormat : QString();
    if (match.hasCaptured("gap"))
        format += QString(match.captured("gap")).replace('T', "\"T\"") + "HH:MM:SS";
    AppendNumber(*moment, hasFraction ? format + ".000" : format);
    return true;
}

} // namespace

QByteArray ExportToSheet(const IRowSource& rows, bool withNames)
{
    bool hasCodes = false;
    rows.ForEachRow([&](TExportRow row) {
        hasCodes = hasCodes || std::ranges::any_of(row, [](const TExportValue& value) { return IsCode(value); });
    });
    if (!hasCodes)
        return {};
    TSheetExporter sheet(withNames);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    sheet.Export(rows, buffer);
    return sheet.IsLossy() ? QByteArray() : buffer.data();
}
