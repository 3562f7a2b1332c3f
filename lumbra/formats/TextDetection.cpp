#include "lumbra/formats/TextDetection.h"

#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/formats/TextParser.h"
#include "platform/rtl/Text.h"

#include <QIODevice>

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
    if (counts.size() < 2)
        return {};
    // The sample may end in the middle of the last record.
    const auto [fewest, most] = std::minmax_element(counts.cbegin(), counts.cend() - 1);
    return *fewest >= *most / 2 ? TSplit{*fewest, *most} : TSplit();
}

/// A value proves the separator with which alone it is a number: +1 for ".", -1 for ",".
int DecimalEvidence(const QString& text)
{
    const auto isNumberWith = [&](QChar decimal, QChar thousand) {
        return TryStrToFloatGrouped(text, {decimal, thousand}).has_value();
    };
    return int(isNumberWith(u'.', u',')) - int(isNumberWith(u',', u'.'));
}

/// Reads on while the sample says nothing: a guess may be wrong for the numbers that follow.
int DecimalEvidence(TBuffer text, QChar delimiter, TFirstRow firstRow)
{
    const std::unique_ptr<TTextParser> parser = TTextParser::Create(std::move(text), delimiter);
    if (firstRow == TFirstRow::Names)
        parser->ReadValues();
    int evidence = 0;
    for (qint64 record = 0; (record < SampleRecords || evidence == 0) && !parser->Eof(); ++record)
        for (const QVariant& value : parser->ReadValues())
            evidence += DecimalEvidence(Trim(value.toString()));
    return evidence;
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
    if (delimiter == u',')
        return u'.';
    int evidence = DecimalEvidence(TBuffer(stream, encoding, SampleBytes), delimiter, firstRow);
    if (evidence == 0 && stream.size() > SampleBytes)
        evidence = DecimalEvidence(TBuffer(stream, encoding), delimiter, firstRow);
    if (evidence == 0)
        return TFormatSettings::OfUser().DecimalSeparator == u',' ? u',' : u'.';
    return evidence > 0 ? u'.' : u',';
}
