#include "lumbra/core/files/FileTools.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/StringList.h"

#include <QFileInfo>
#include <QSaveFile>

namespace {

struct TEncodedText {
    QByteArray Bytes;
    TEncoding Encoding;

    void WriteTo(QIODevice& stream) const
    {
        if (Bytes.isEmpty())
            return;
        WriteBuffer(stream, Encoding.GetPreamble());
        WriteBuffer(stream, Bytes);
    }
};

TEncodedText Encode(const QString& text, const TEncoding& encoding)
{
    QByteArray bytes = encoding.GetBytes(text);
    if (encoding.IsUnicode() || encoding.GetString(bytes) == text)
        return {std::move(bytes), encoding};
    return {TEncoding::UTF8().GetBytes(text), TEncoding::UTF8()};
}

TLoadedText Decode(QByteArrayView bytes, const TEncoding& encoding)
{
    const QByteArray mark = encoding.WithMark().GetPreamble();
    const bool isMarked = !mark.isEmpty() && bytes.startsWith(mark);
    const QByteArrayView content = isMarked ? bytes.sliced(mark.size()) : bytes;
    QString text = encoding.GetString(content);
    const bool isLossy = QByteArrayView(encoding.GetBytes(text)) != content;
    return {std::move(text), isMarked ? encoding.WithMark() : encoding.WithoutMark(), isLossy};
}

} // namespace

qint64 GetFileSize(const QString& fileName)
{
    return QFileInfo(fileName).size();
}

TEncoding SaveTextToStream(const QString& text, QIODevice& stream, const TEncoding& encoding)
{
    const TEncodedText encoded = Encode(text, encoding);
    encoded.WriteTo(stream);
    return encoded.Encoding;
}

TEncoding SaveTextToFile(const QString& text, const QString& fileName, const TEncoding& encoding)
{
    // Encoded first: opening may already empty the file, in a folder where no second file can be made.
    const TEncodedText encoded = Encode(text, encoding);
    QSaveFile file(fileName);
    file.setDirectWriteFallback(true);
    OpenFile(file, QIODevice::WriteOnly);
    encoded.WriteTo(file);
    CommitFile(file);
    return encoded.Encoding;
}

TLoadedText LoadTextFromStream(QIODevice& stream, const TEncoding& encoding)
{
    return Decode(stream.isSequential() ? stream.readAll() : ReadBuffer(stream, stream.size() - stream.pos()),
                  encoding);
}

TLoadedText LoadTextFromFile(const QString& fileName, const std::optional<TEncoding>& encoding)
{
    return Decode(ReadFileBytes(fileName), encoding ? *encoding : DetectFileEncoding(fileName));
}

void LoadStringsFromFile(TStringList& strings, const QString& fileName)
{
    strings.SetText(LoadTextFromFile(fileName).Text);
}

QString LoadUnicodeTextFromFile(const QString& fileName)
{
    const QByteArray bytes = ReadFileBytes(fileName);
    for (const TEncoding& encoding : {TEncoding::UTF16LE(), TEncoding::UTF16BE()}) {
        if (bytes.startsWith(encoding.GetPreamble()))
            return Decode(bytes, encoding).Text;
    }
    return Decode(bytes, TEncoding::UTF8()).Text;
}
