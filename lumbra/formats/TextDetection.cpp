#include "lumbra/formats/TextDetection.h"

#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/formats/TextParser.h"
#include "platform/rtl/Text.h"

#include <QIODevice>

namespace {

constexpr int SampleRecords = 256;

/// The fewest values that this delimiter gives a record; 0 where it does not fit.
qsizetype TryDelimiter(const TBuffer& sample, QChar delimiter)
{
    const std::unique_ptr<TTextParser> parser = TTextParser::Create(sample, delimiter);
    QList<qsizetype> counts;
    for (int record = 0; record < SampleRecords && !parser->Eof(); ++record) {
        const QVariantList values = parser->ReadValues();
        if (IsBlankRecord(values))
            continue;
        // What does not split the names would cut the values short.
        if (counts.isEmpty() && values.size() < 2)
            return 0;
        if (!values.isEmpty())
            counts.append(values.size());
    }
    if (counts.size() < 2)
        return 0;
    // The sample may end in the middle of the last record.
    const auto [fewest, most] = std::minmax_element(counts.cbegin(), counts.cend() - 1);
    return *fewest >= *most / 2 ? *fewest : 0;
}

/// +1 for a number with a decimal point, -1 for one with a decimal comma.
int DecimalEvidence(const QString& text)
{
    const qsizetype point = text.indexOf(u'.');
    const qsizetype comma = text.indexOf(u',');
    if (comma > point)
        return TryStrToFloatGrouped(text, {u',', u'.'}) ? -1 : 0;
    return point > comma && TryStrToFloatGrouped(text, {u'.', u','}) ? 1 : 0;
}

/// Reads on while the sample says nothing: by a mere guess, a later 12.345 might be taken for 12345.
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
    QChar best;
    qsizetype bestCount = 0;
    const auto consider = [&](QStringView candidates, qsizetype leastCount) {
        for (const QChar candidate : candidates) {
            const qsizetype count = sample.Contains(candidate) ? TryDelimiter(sample, candidate) : 0;
            if (count > bestCount && count >= leastCount) {
                best = candidate;
                bestCount = count;
            }
        }
    };
    consider(u",;\t", 1);
    // These also stand in names, "e-mail" for one, and count only where they split every record.
    consider(u"!#$%&()*+-./:<=>?@[\\]{|}~", 2);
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
    return evidence > 0 ? u'.' : u',';
}
