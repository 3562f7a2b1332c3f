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
        if (SkipOpeningQuote()) {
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

/// Blanks around the quotes are no part of the value.
bool TCSVParser::SkipOpeningQuote()
{
    if (FBuffer.ComesNext(u' ')) {
        TBuffer ahead = FBuffer;
        ahead.ReadUntil([](QChar c) { return c != u' '; });
        if (ahead.ComesNext(u'"'))
            FBuffer = std::move(ahead);
    }
    return FBuffer.Skip(u'"');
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
    QVariantList values;
    if (Eof())
        return values;
    values.reserve(FFieldCount);
    QChar separator;
    do {
        std::optional<QString> quoted = TryReadQuoted();
        values.append(quoted ? std::move(*quoted) : FBuffer.ReadUntil(EndsTSVValue).toString());
    } while (FBuffer.GetChar(separator) && separator != u'\n');
    FFieldCount = values.size();
    return values;
}

/// Takes nothing unless the next value stands in quotes that it needs.
std::optional<QString> TTSVParser::TryReadQuoted()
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
    // Between two ditto marks stand whole values.
    const bool isBetweenMarks = needsQuotes && EndsTSVValue(text.front()) && EndsTSVValue(text.back());
    if (!needsQuotes || isBetweenMarks || !ahead.ReadUntil(EndsTSVValue).isEmpty())
        return std::nullopt;
    FBuffer = std::move(ahead);
    return text;
}

bool IsBlankRecord(const QVariantList& values)
{
    return values.size() == 1 && Trim(values.front().toString()).isEmpty();
}
