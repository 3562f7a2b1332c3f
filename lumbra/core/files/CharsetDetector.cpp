#include "lumbra/core/files/CharsetDetector.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Streams.h"

#include <QBuffer>
#include <QScopeGuard>
#include <QStringDecoder>
#include <QStringEncoder>

#include <unicode/ucsdet.h>

#include <algorithm>

namespace {

constexpr qint64 SampleSize = 1'000'000;

bool IsBeyondAscii(char byte)
{
    return uchar(byte) > 0x7F;
}

bool IsWide(const TEncoding& encoding)
{
    return encoding.IsUnicode() && encoding.GetName() != "UTF-8";
}

/// In UTF-16 the byte in front of a carriage return is nearly always 0.
bool LooksLikeSingleByteText(QByteArrayView bytes)
{
    constexpr uchar lowLimit = 0x50;
    constexpr int zeroShare = 10;
    qint64 zeros = 0;
    qint64 lows = 0;
    for (qsizetype i = 0; i + 1 < bytes.size(); ++i) {
        zeros += bytes[i + 1] == '\r' && bytes[i] == 0;
        lows += bytes[i + 1] == '\r' && uchar(bytes[i]) < lowLimit;
    }
    return zeroShare * zeros < lows;
}

/// ICU goes by the language of a text, and would take any script for English because of its keywords.
QByteArray WordsBeyondAscii(QByteArrayView text)
{
    // From "@" on lie the letters, and the second bytes of East Asian characters.
    const auto endsWord = [](char byte) { return uchar(byte) < '@'; };
    QByteArray words;
    for (auto word = text.begin(); word != text.end(); word = std::find_if_not(word, text.end(), endsWord)) {
        const auto end = std::find_if(word, text.end(), endsWord);
        if (std::any_of(word, end, IsBeyondAscii))
            words.append(word, end - word).append(' ');
        word = end;
    }
    return words;
}

/// ICU takes the Italian "è" for the Russian word "и", and "°C" for a Chinese character. But text in
/// another script has its letters side by side, and no text is written with control characters.
bool LooksMisread(QStringView words)
{
    const auto isForeign = [words](qsizetype i) {
        return i >= 0 && i < words.size() && words[i].script() > QChar::Script_Latin;
    };
    qsizetype foreign = 0;
    qsizetype alone = 0;
    for (qsizetype i = 0; i < words.size(); ++i) {
        if (words[i].category() == QChar::Other_Control && words[i] > u'\x7F')
            return true;
        foreign += isForeign(i);
        alone += isForeign(i) && !isForeign(i - 1) && !isForeign(i + 1);
    }
    return alone > foreign / 2;
}

std::optional<TEncoding> AskIcu(QByteArrayView sample)
{
    UErrorCode status = U_ZERO_ERROR;
    const icu::LocalUCharsetDetectorPointer detector(ucsdet_open(&status));
    ucsdet_setText(detector.getAlias(), sample.data(), int32_t(sample.size()), &status);
    const UCharsetMatch* match = ucsdet_detect(detector.getAlias(), &status);
    const char* name = match ? ucsdet_getName(match, &status) : nullptr;
    return name && U_SUCCESS(status) ? TEncoding::FromName(name) : std::nullopt;
}

/// The rest of a stream that can seek, read as often as the questions about it need.
class TUnknownText {
public:
    explicit TUnknownText(QIODevice& stream) : FStream(stream), FStart(stream.pos()), FSize(stream.size() - FStart) {}

    TEncoding Detect()
    {
        const auto rewind = qScopeGuard([this] { FStream.seek(FStart); });
        if (const std::optional<TEncoding> marked = EncodingOfMark())
            return *marked;

        const bool hasNul = Find([](char byte) { return byte == 0; }).has_value();
        const std::optional<qint64> beyondAscii = Find(IsBeyondAscii);
        if (hasNul) {
            const QByteArray sample = Read(0);
            const std::optional<TEncoding> guess = AskIcu(sample);
            if (guess && IsWide(*guess) && !LooksLikeSingleByteText(sample) && ComesBack(*guess))
                return *guess;
        }
        const TEncoding utf8 = TEncoding::UTF8().WithoutMark();
        if (!beyondAscii || ComesBack(utf8))
            return utf8;

        constexpr qint64 longestWord = 100;
        const QByteArray words = WordsBeyondAscii(Read(std::max<qint64>(*beyondAscii - longestWord, 0)));
        const std::optional<TEncoding> guess = AskIcu(words);
        const bool counts = guess && !guess->IsUnicode() && guess->GetName() != "ISO-8859-1" &&
                            !LooksMisread(guess->GetString(words)) && ComesBack(*guess);
        return counts ? *guess : TEncoding::Windows1252();
    }

private:
    QByteArray Read(qint64 offset)
    {
        if (!FStream.seek(FStart + offset))
            throw EStreamError(Format("Cannot read the text to find its encoding: %s", FStream.errorString()));
        return ReadBuffer(FStream, std::min(SampleSize, FSize - offset));
    }

    std::optional<TEncoding> EncodingOfMark()
    {
        const QByteArray start = Read(0);
        // UTF-32 first: its little-endian mark begins with that of UTF-16.
        for (const char* name : {"UTF-32LE", "UTF-32BE", "UTF-16LE", "UTF-16BE", "UTF-8"}) {
            const TEncoding encoding = TEncoding::FromName(name)->WithMark();
            if (start.startsWith(encoding.GetPreamble()))
                return encoding;
        }
        return std::nullopt;
    }

    template <class Test>
    std::optional<qint64> Find(Test test)
    {
        for (qint64 offset = 0; offset < FSize; offset += SampleSize) {
            const QByteArray piece = Read(offset);
            if (const auto found = std::find_if(piece.begin(), piece.end(), test); found != piece.end())
                return offset + (found - piece.begin());
        }
        return std::nullopt;
    }

    bool ComesBack(const TEncoding& encoding)
    {
        QStringDecoder decoder(encoding.GetName().constData(), QStringConverter::Flag::ConvertInitialBom);
        QStringEncoder encoder(encoding.GetName().constData());
        // A piece may end in the middle of a character, whose bytes then come back with the next one.
        QByteArray owed;
        for (qint64 offset = 0; offset < FSize; offset += SampleSize) {
            const QByteArray piece = Read(offset);
            const QByteArray back = encoder.encode(QString(decoder.decode(piece)));
            if (!owed.append(piece).startsWith(back))
                return false;
            owed.remove(0, back.size());
        }
        return owed.isEmpty();
    }

    QIODevice& FStream;
    const qint64 FStart;
    const qint64 FSize;
};

TEncoding DetectCharset(QByteArrayView bytes)
{
    QByteArray borrowed = QByteArray::fromRawData(bytes.data(), bytes.size());
    QBuffer buffer(&borrowed);
    buffer.open(QIODevice::ReadOnly);
    return TUnknownText(buffer).Detect();
}

} // namespace

TEncoding TEncodingDetectorChsdet::GetBytesEncoding(QByteArrayView bytes) const
{
    if (bytes.isEmpty())
        return TEncodingDetector::GetBytesEncoding(bytes);
    const TEncoding encoding = DetectCharset(bytes);
    return encoding.GetName().startsWith("UTF-32") ? TEncoding::UTF16LE() : encoding;
}

TEncoding TEncodingDetectorChsdet::GetStreamEncoding(QIODevice& stream) const
{
    if (stream.isSequential())
        return DetectCharset(stream.peek(SampleSize));
    return stream.atEnd() ? TEncodingDetector::GetStreamEncoding(stream) : TUnknownText(stream).Detect();
}

TEncoding TEncodingDetectorChsdet::GetFileEncoding(const QString& fileName) const
{
    TSharedFile file(fileName);
    if (!file.exists())
        return TEncodingDetector::GetFileEncoding(fileName);
    OpenFile(file, QIODevice::ReadOnly);
    return GetStreamEncoding(file);
}
