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
    if (!std::ranges::all_of(text, [](QChar c) { return IsDigit(c) || c.category() == QChar::Separator_Space; }))
        return false;
    const qsizetype digits = std::ranges::count_if(text, IsDigit);
    return digits > ExactDigits || (digits > 1 && text.front() == u'0') || (hasPlus && digits >= ShortestPhoneNumber);
}

bool IsCode(const TExportValue& value)
{
    constexpr qint64 Inexact = 1'000'000'000'000'000;
    if (value.Kind == TExportValue::TKind::Integer)
        return value.AsInteger() >= Inexact || value.AsInteger() <= -Inexact;
    return value.Kind == TExportValue::TKind::Text && IsCode(value.AsText());
}

bool IsTooLong(const TExportValue& value)
{
    const int width = value.Kind == TExportValue::TKind::Text ? sizeof(QChar) : 1;
    return value.Kind != TExportValue::TKind::Blob && value.Data.size() / width > LongestText;
}

class TSheetExporter : public TTSVExporter {
public:
    TSheetExporter(const std::vector<bool>& codeColumns, bool withNames)
        : FCodeColumns(codeColumns), FWithNames(withNames)
    {}

protected:
    void BeginExport(QIODevice& stream) override;
    void WriteHeader(QIODevice& stream) override;
    void EndExport(QIODevice& stream) override;
    void BeginValue(size_t column) override;
    void AppendText(QStringView text, bool inTextColumn) override;
    void AppendNull() override;

private:
    void AppendNumber(double number, const QString& format = {});
    bool AppendMoment(const QString& text);

    const std::vector<bool>& FCodeColumns;
    bool FWithNames;
    TFormatSettings FSettings;
    bool FIsEnglish = false;
    /// The user's, with four digits for the year, and without the blanks and the last dot that some countries write.
    QString FDateFormat;
    /// Those of the numbers so far. A cell names its format by the position here.
    QStringList FFormats;
    qint64 FRow = 0;
    bool FIsAmongCodes = false;
};

void TSheetExporter::BeginExport(QIODevice& stream)
{
    static const QRegularExpression year("Y+"), decoration("[^DMY./-]|\\.$");
    const QLocale locale;
    FSettings = TFormatSettings::OfUser();
    FIsEnglish = locale.language() == QLocale::English;
    FDateFormat = locale.dateFormat(QLocale::ShortFormat).toUpper().remove(decoration).replace(year, "YYYY");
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
    FIsAmongCodes = FCodeColumns[column];
    Append(column == 0 ? "C;X1;Y" + QString::number(++FRow) : "\r\nC;X" + QString::number(column + 1));
}

void TSheetExporter::AppendText(QStringView text, bool inTextColumn)
{
    if (text.isEmpty())
        return AppendNull();
    const bool hasExponent = text.contains(u'E', Qt::CaseInsensitive);
    // Calc sorts numbers before texts, and finds neither by the other: a column of postcodes is all texts. In a text,
    // 12E4 is an article.
    if (!FIsAmongCodes && !(inTextColumn && hasExponent) && !text.front().isLetter() &&
        std::ranges::any_of(text, IsDigit)) {
        // The apostrophe on Swiss keyboards is not the one of their locale.
        const QString amount = text.toString().replace(u'\'', u'\u2019');
        if (const auto number = TryStrToFloatGrouped(amount, FSettings); number && std::isfinite(*number))
            return AppendNumber(*number, hasExponent ? "0.00E+00" : QString());
        if (AppendMoment(text.toString()))
            return;
    }
    if (const bool isTrue = SameText(text, u"true"); FIsEnglish && (isTrue || SameText(text, u"false")))
        return AppendNumber(isTrue, "BOOLEAN");
    Append(u";K\"");
    if (std::ranges::any_of(text, [](QChar c) { return c == u';' || c == u'\r' || c == u'\n'; }))
        Append(text.toString().replace(';', ";;").replace("\r\n", "\n").replace('\r', '\n').replace('\n', "\x1B :"));
    else
        Append(text);
    Append(u"\"");
}

/// Without a value, Calc would leave there what the cell had held: in a list pasted over the one of yesterday, a number
/// of somebody else.
void TSheetExporter::AppendNull()
{
    Append(u";K\"\"");
}

void TSheetExporter::AppendNumber(double number, const QString& format)
{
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
    constexpr int HoursOfADay = 24;
    static const QRegularExpression form(
        R"(^(?:(?<iso>\d{4}-\d\d?-\d\d?)|(?<local>(?:\d{4}[-./] ?\d\d?[-./] ?\d\d?|\d\d?[-./] ?\d\d?[-./] ?\d{4})\.?))?)"
        R"((?:(?<gap>^|[ T])(?<time>\d+:\d\d(:\d\d(?<fraction>\.\d{1,3})?)?))?$)");
    // Calc counts older days by the calendar of their time.
    static const TDateTime gregorian = EncodeDate(1582, 10, 15);
    const QRegularExpressionMatch match = form.match(text);
    if (!match.hasMatch())
        return false;
    const QString local = match.captured("local").remove(u' ');
    const QString day = match.captured("iso") + local.chopped(local.endsWith(u'.'));
    const QString dateFormat = local.isEmpty() ? QStringLiteral("YYYY-MM-DD") : FDateFormat;
    QString time = match.captured("time");
    // Working hours and the like add up to more than a day.
    const int hours = day.isEmpty() ? time.section(u':', 0, 0).toInt() : 0;
    if (hours >= HoursOfADay)
        time = QString::number(hours % HoursOfADay) + time.mid(time.indexOf(u':'));
    const auto moment = TryStrToDateTime(day + u' ' + time, dateFormat);
    if (!moment || (!day.isEmpty() && *moment < gregorian))
        return false;
    QString format = day.isEmpty() ? "[HH]:MM:SS" : dateFormat;
    if (!day.isEmpty() && !time.isEmpty())
        format += match.captured("gap").replace('T', "\"T\"") + "HH:MM:SS";
    AppendNumber(*moment + hours / HoursOfADay, match.hasCaptured("fraction") ? format + ".000" : format);
    return true;
}

} // namespace

std::vector<bool> FindCodeColumns(const IRowSource& rows)
{
    std::vector<bool> columns(size_t(rows.GetColumns().size()));
    bool hasLongTexts = false;
    rows.ForEachRow([&](TExportRow row) {
        for (size_t column = 0; column < row.size(); ++column)
            columns[column] = columns[column] || IsCode(row[column]);
        hasLongTexts = hasLongTexts || std::ranges::any_of(row, IsTooLong);
    });
    return hasLongTexts || !std::ranges::count(columns, true) ? std::vector<bool>() : columns;
}

QByteArray ExportToSheet(const IRowSource& rows, const std::vector<bool>& codeColumns, bool withNames)
{
    TSheetExporter sheet(codeColumns, withNames);
    QBuffer buffer;
    buffer.open(QIODevice::WriteOnly);
    sheet.Export(rows, buffer);
    return buffer.data();
}
