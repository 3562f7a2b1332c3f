#include "lumbra/formats/TextParser.h"

#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QStringConverter>

namespace {

/// In one pass: QString::replace would move the rest of the text for every thousand lines.
void UnifyLineEnds(QString& text)
{
    QChar* written = text.data();
    bool afterReturn = false;
    for (const QChar character : std::as_const(text)) {
        if (!std::exchange(afterReturn, character == u'\r') || character != u'\n')
            *written++ = character == u'\r' ? u'\n' : character;
    }
    text.truncate(written - text.constData());
}

constexpr auto EndsTSVValue = [](QChar c) { return c == u'\t' || c == u'\n'; };

} // namespace

TBuffer::TBuffer(QIODevice& stream, const TEncoding& encoding, qint64 limit)
{
    stream.reset();
    const QByteArray bytes = ReadBuffer(stream, std::min(stream.size(), limit));
    const auto marked = QStringConverter::encodingForData(bytes);
    FData = (marked ? *TEncoding::FromName(QStringConverter::nameForEncoding(*marked)) : encoding).GetString(bytes);
    if (FData.startsWith(QChar::ByteOrderMark))
        FData.remove(0, 1);
    while (FData.endsWith(QChar()))
        FData.chop(1);
    UnifyLineEnds(FData);
    if (FData.endsWith(u'\n'))
        FData.chop(1);
}

bool TBuffer::GetChar(QChar& character)
{
    if (AtEnd())
        return false;
    character = FData.at(FCurrent++);
    return true;
}

bool TBuffer::Skip(QChar character)
{
    const bool comesNext = ComesNext(character);
    FCurrent += comesNext ? 1 : 0;
    return comesNext;
}

std::unique_ptr<TTextParser> TTextParser::Create(TBuffer buffer, QChar delimiter)
{
    if (delimiter == u'\t')
        return std::make_unique<TTSVParser>(std::move(buffer));
    return std::make_unique<TCSVParser>(std::move(buffer), delimiter);
}

QVariantList TCSVParser::ReadValues()
{
    FLastError.clear();
    QVariantList values;
    if (Eof())
        return values;
    QChar separator;
    do {
        if (FBuffer.Skip(u'"')) {
            values.append(ReadQuoted());
        } else {
            const QStringView text = ReadPlain();
            if (text.contains(u'"'))
                FLastError = Localize("CSV parser error: unexpected double-quote character.");
            values.append(text.isEmpty() ? QVariant() : text.toString());
        }
    } while (FBuffer.GetChar(separator) && separator != u'\n');
    return FLastError.isEmpty() ? values : QVariantList();
}

QStringView TCSVParser::ReadPlain()
{
    const QChar delimiter = FDelimiter.isNull() ? u'\n' : FDelimiter;
    return FBuffer.ReadUntil([delimiter](QChar c) { return c == delimiter || c == u'\n'; });
}

QString TCSVParser::ReadQuoted()
{
    QString text;
    for (;;) {
        text += FBuffer.ReadUntil([](QChar c) { return c == u'"'; });
        if (!FBuffer.Skip(u'"'))
            FLastError = Localize("CSV parser error: missing closing double-quote character.");
        if (!FBuffer.Skip(u'"'))
            break;
        text += u'"';
    }
    if (!ReadPlain().trimmed().isEmpty())
        FLastError = Localize("CSV parser error: unexpected text after a closing double-quote character.");
    return text;
}

QVariantList TTSVParser::ReadValues()
{
    FBuffer.ReadUntil([](QChar c) { return c != u'\n'; });
    if (Eof())
        return {};
    FRecord = FBuffer;
    QVariantList values;
    // The record before tells how many values there are.
    for (const TTabs tabs : {TTabs::InQuotedText, TTabs::InAnyQuotes, TTabs::Divide}) {
        FBuffer = FRecord;
        values = ReadRecord(tabs);
        if (FFieldCount == 0 || values.size() == FFieldCount)
            break;
    }
    FFieldCount = values.size();
    return values;
}

QVariantList TTSVParser::ReadRecord(TTabs tabs)
{
    QVariantList values;
    values.reserve(FFieldCount);
    QChar separator;
    do {
        std::optional<QString> lines = TryReadLines(tabs);
        values.append(lines ? std::move(*lines) : FBuffer.ReadUntil(EndsTSVValue).toString());
    } while (FBuffer.GetChar(separator) && separator != u'\n');
    return values;
}

/// Takes nothing unless the next value stands in quotes that it needs.
std::optional<QString> TTSVParser::TryReadLines(TTabs tabs)
{
    if (!FBuffer.ComesNext(u'"'))
        return std::nullopt;
    TBuffer ahead = FBuffer;
    ahead.Skip(u'"');
    QString text;
    do {
        text += ahead.ReadUntil([](QChar c) { return c == u'"'; });
        if (!ahead.Skip(u'"'))
            return std::nullopt;
        text += u'"';
    } while (ahead.Skip(u'"'));
    text.chop(1);
    const bool needsQuotes = text.startsWith(u'"') || std::ranges::any_of(text, EndsTSVValue);
    if (!needsQuotes || !ahead.ReadUntil(EndsTSVValue).isEmpty())
        return std::nullopt;
    const bool mayBeDittoMarks = EndsTSVValue(text.front()) || EndsTSVValue(text.back());
    const bool takesTabs = tabs == TTabs::InAnyQuotes || (tabs == TTabs::InQuotedText && !mayBeDittoMarks);
    if (text.contains(u'\t') && (!takesTabs || (text.contains(u'\n') && EndsLaterRecord(ahead))))
        return std::nullopt;
    FBuffer = std::move(ahead);
    return text;
}

/// Other programs leave quotes bare. Then all lines from `"open` to the `5"` of a later record have as many values,
/// which a note's own lines hardly have, but with two columns, or where TABs indent them.
bool TTSVParser::EndsLaterRecord(const TBuffer& closingQuote) const
{
    constexpr auto endsLine = [](QChar c) { return c == u'\n'; };
    TBuffer lines = FRecord;
    const qsizetype tabs = lines.ReadUntil(endsLine).count(u'\t');
    while (lines.IsBefore(closingQuote)) {
        lines.Skip(u'\n');
        const QStringView line = lines.ReadUntil(endsLine);
        if (line.startsWith(u'\t') || line.count(u'\t') != tabs)
            return false;
    }
    return tabs > 1 && (FFieldCount == 0 || FFieldCount == tabs + 1);
}

bool IsBlankRecord(const QVariantList& values)
{
    return values.size() == 1 && Trim(values.front().toString()).isEmpty();
}
