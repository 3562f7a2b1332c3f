#include "lumbra/formats/TextDetection.h"

#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/formats/TextParser.h"
#include "platform/rtl/Text.h"

#include <QIODevice>
#include <QLocale>

namespace {

constexpr int SampleRecords = 256;

/// How many values a delimiter gives a record; 0 where it does not fit.
struct TSplit {
    qsizetype Fewest = 0;
    qsizetype Most = 0;

    bool IsEven() const { return Fewest > 1 && Fewest == Most; }
};

TSplit TryDelimiter(const TBuffer& sample, QChar delimiter)
{
    const std::unique_ptr<TTextParser> parser = TTextParser::Create(sample, delimiter);
    QList<qsizetype> counts;
    for (int record = 0; record < SampleRecords && !parser->Eof(); ++record) {
        const QVariantList values = parser->ReadValues();
        if (IsBlankRecord(values))
            continue;
        // What does not split the names would cut the values short.
        if (counts.isEmpty() && values.size() < 2)
            return {};
        if (!values.isEmpty())
            counts.append(values.size());
    }
    // One row of a spreadsheet. Any other delimiter may as well stand within a text.
    if (counts.size() == 1 && delimiter == u'\t')
        return {counts.front(), counts.front()};
    if (counts.size() < 2)
        return {};
    // The sample may end in the middle of the last record.
    const auto [fewest, most] = std::minmax_element(counts.cbegin(), counts.cend() - 1);
    return *fewest >= *most / 2 ? TSplit{*fewest, *most} : TSplit();
}

/// 192.168.100.101 also has the form of a grouped number.
bool IsNetworkAddress(const QString& text)
{
    constexpr int MostOfAByte = 255;
    const QList<QStringView> parts = QStringView(text).split(u'.');
    return parts.size() == 4 && !text.contains(u',') &&
           std::ranges::all_of(parts, [](QStringView part) { return part.toInt() <= MostOfAByte; });
}

/// A value proves the separator with which alone it is a number: +1 for ".", -1 for ",".
int DecimalEvidence(const QString& text, QChar thousandsBesideComma)
{
    // 600 123 456 is a number in both ways, but only where a blank groups thousands.
    const bool hasSeparator = text.contains(u'.') || text.contains(u',');
    if (!hasSeparator || IsNetworkAddress(text))
        return 0;
    return int(TryStrToFloatGrouped(text, {u'.', u','}).has_value()) -
           int(TryStrToFloatGrouped(text, {u',', thousandsBesideComma}).has_value());
}

/// The sign that groups thousands beside the decimal "," in the user's own numbers.
QChar ThousandsBesideComma()
{
    // Spreadsheets there group with ".", whatever the locale says.
    static constexpr QLocale::Territory GroupWithPoint[] = {QLocale::Austria, QLocale::Belgium, QLocale::Lithuania};
    const TFormatSettings user = TFormatSettings::OfUser();
    const bool hasPoint =
        user.DecimalSeparator != u',' || std::ranges::count(GroupWithPoint, QLocale().territory()) > 0;
    return hasPoint ? u'.' : user.ThousandSeparator;
}

/// Above 0 for ".", below for ",".
struct TDecimalEvidence {
    int Total = 0;
    /// The same with the user's own thousands, for texts in which no value proves anything: who groups with a blank
    /// takes 48.857 for a fraction, unless 8.336.817 beside it shows what the "." is.
    int ForUser = 0;
};

/// Reads on while the sample says nothing: a guess may be wrong for the numbers that follow.
TDecimalEvidence GatherDecimalEvidence(TBuffer text, QChar delimiter, TFirstRow firstRow)
{
    const std::unique_ptr<TTextParser> parser = TTextParser::Create(std::move(text), delimiter);
    if (firstRow == TFirstRow::Names)
        parser->ReadValues();
    const QChar usersThousands = ThousandsBesideComma();
    TDecimalEvidence evidence;
    bool isProven = false;
    for (qint64 record = 0; (record < SampleRecords || evidence.Total == 0) && !parser->Eof(); ++record) {
        for (const QVariant& field : parser->ReadValues()) {
            const QString value = Trim(field.toString());
            const int proof = DecimalEvidence(value, u'.');
            evidence.Total += proof;
            isProven = isProven || proof != 0;
            if (!isProven && usersThousands != u'.')
                evidence.ForUser += DecimalEvidence(value, usersThousands);
        }
    }
    return isProven ? TDecimalEvidence{evidence.Total} : evidence;
}

/// For text with a "," between its values. English text has lists such as "3,4" in quotes, but beside them numbers with
/// a "." or, like "1,234,567", with several commas.
bool HasQuotedDecimalCommas(TBuffer text, TFirstRow firstRow)
{
    if (!text.Contains(u'"'))
        return false;
    const std::unique_ptr<TTextParser> parser = TTextParser::Create(std::move(text), u',');
    if (firstRow == TFirstRow::Names)
        parser->ReadValues();
    bool found = false;
    while (!parser->Eof()) {
        for (const QVariant& field : parser->ReadValues()) {
            const QString value = Trim(field.toString());
            const int proof = DecimalEvidence(value, u'.');
            if (proof > 0 || (proof == 0 && value.contains(u'.') && TryStrToFloat(value)))
                return false;
            found = found || (proof < 0 && value.contains(u','));
        }
    }
    return found;
}

} // namespace

QChar DetectDelimiter(QIODevice& stream, const TEncoding& encoding)
{
    constexpr qint64 SampleBytes = 200'000;
    const TBuffer sample(stream, encoding, SampleBytes);
    // The rarer a character is within names and values, the more it says that it divides all records alike.
    QChar best;
    qsizetype bestCount = 0;
    for (const QChar candidate : QStringView(u"\t|;,")) {
        const TSplit split = sample.Contains(candidate) ? TryDelimiter(sample, candidate) : TSplit();
        if (split.IsEven())
            return candidate;
        // A text may hold a "|" itself, which then doesn't stand in every record.
        if (split.Fewest > bestCount && (candidate != u'|' || split.Fewest > 1)) {
            best = candidate;
            bestCount = split.Fewest;
        }
    }
    return best;
}

QChar DetectDecimalSeparator(QIODevice& stream, const TEncoding& encoding, QChar delimiter, TFirstRow firstRow)
{
    constexpr qint64 SampleBytes = 1'000'000;
    const QChar ofUser = TFormatSettings::OfUser().DecimalSeparator == u',' ? u',' : u'.';
    if (delimiter == u',')
        return ofUser == u',' && HasQuotedDecimalCommas(TBuffer(stream, encoding), firstRow) ? u',' : u'.';
    TDecimalEvidence evidence = GatherDecimalEvidence(TBuffer(stream, encoding, SampleBytes), delimiter, firstRow);
    if (evidence.Total == 0 && stream.size() > SampleBytes)
        evidence = GatherDecimalEvidence(TBuffer(stream, encoding), delimiter, firstRow);
    const int found = evidence.Total != 0 ? evidence.Total : evidence.ForUser;
    if (found == 0)
        return ofUser;
    return found > 0 ? u'.' : u',';
}
