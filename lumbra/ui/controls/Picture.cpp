#include "lumbra/ui/controls/Picture.h"

#include <QBuffer>
#include <QImageReader>
#include <QtEndian>

#include <algorithm>

namespace {

constexpr int DatabaseHeaderLength = 8;
/// Qt's own limit of 128 MB refuses a photo of 45 megapixels.
constexpr int LargestBitmapMegabytes = 1024;

struct TKnownFormat {
    TImageFormat Format;
    const char* QtName;
    int Length;
    bool (*Matches)(QByteArrayView head);
};

bool IsBitmap(QByteArrayView head)
{
    constexpr int HeaderSizeOffset = 14;
    // Those of OS/2 1 and 2, and of Windows 3, 4 and 5.
    constexpr quint32 KnownSizes[] = {12, 64, 40, 108, 124};
    const auto headerSize = qFromLittleEndian<quint32>(head.data() + HeaderSizeOffset);
    return head.startsWith("BM") && std::ranges::find(KnownSizes, headerSize) != std::end(KnownSizes);
}

bool IsIcon(QByteArrayView head)
{
    const auto word = [&](int index) { return qFromLittleEndian<quint16>(head.data() + 2 * index); };
    return word(0) == 0 && word(1) < 2 && word(2) >= 1 && word(2) <= 255;
}

constexpr TKnownFormat KnownFormats[] = {
    {ifJPG, "jpeg", 3, [](QByteArrayView head) { return head.startsWith("\xFF\xD8\xFF"); }},
    {ifPNG, "png", 8, [](QByteArrayView head) { return head.startsWith("\x89PNG\r\n\x1A\n"); }},
    {ifGIF, "gif", 6,
     [](QByteArrayView head) {
         return head.compare("GIF87A", Qt::CaseInsensitive) == 0 || head.compare("GIF89A", Qt::CaseInsensitive) == 0;
     }},
    {ifTIFF, "tiff", 8,
     [](QByteArrayView head) {
         return head.startsWith(QByteArrayView("II*\0", 4)) || head.startsWith(QByteArrayView("MM\0*", 4));
     }},
    {ifBMP, "bmp", 18, IsBitmap},
    {ifICO, "ico", 6, IsIcon},
};

} // namespace

TImageSignature DetectImageFormat(QByteArrayView data)
{
    for (const int offset : {0, DatabaseHeaderLength}) {
        for (const TKnownFormat& known : KnownFormats) {
            if (data.size() > offset + known.Length && known.Matches(data.sliced(offset, known.Length)))
                return {known.Format, offset};
        }
    }
    return {};
}

bool IsSupportedImageFormat(TImageFormat format)
{
    return format != ifUnknown && format != ifTIFF;
}

TPicture::TPicture(const QImage& bitmap) : FBitmap(bitmap)
{
    QBuffer buffer(&FBytes);
    if (bitmap.save(&buffer, "bmp"))
        FSignature.Format = ifBMP;
}

std::optional<TPicture> TPicture::FromBytes(const QByteArray& data)
{
    TPicture picture;
    picture.FBytes = data;
    picture.FSignature = DetectImageFormat(data);
    const auto known = std::ranges::find(KnownFormats, picture.GetFormat(), &TKnownFormat::Format);
    if (known == std::end(KnownFormats))
        return std::nullopt;

    const int offset = picture.FSignature.Offset;
    QByteArray content = QByteArray::fromRawData(data.constData() + offset, data.size() - offset);
    QBuffer buffer(&content);
    QImageReader::setAllocationLimit(LargestBitmapMegabytes);
    QImageReader reader(&buffer, known->QtName);
    // Left to guess, Qt would hand data from a database to every decoder it has, the one for SVG too.
    reader.setAutoDetectImageFormat(false);
    if (!reader.read(&picture.FBitmap))
        return std::nullopt;
    return picture;
}
