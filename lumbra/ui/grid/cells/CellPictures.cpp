#include "lumbra/ui/grid/cells/CellPictures.h"

#include "lumbra/sqlite/Storage.h"
#include "lumbra/ui/controls/Picture.h"

namespace {

QSize ShrunkTo(QSize size, QSize room)
{
    const bool fits = size.width() <= room.width() && size.height() <= room.height();
    return fits ? size : size.scaled(room, Qt::KeepAspectRatio).expandedTo({1, 1});
}

QImage Shrink(const QImage& image, QSize room)
{
    if (image.isNull())
        return {};
    return image.scaled(ShrunkTo(image.size(), room), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

} // namespace

bool TCellPictures::IsPicture(QByteArrayView bytes)
{
    return bytes.size() <= StorageOptions().MaxBlobSize &&
           DetectImageFormat(bytes.first(std::min<qsizetype>(bytes.size(), ImageSignatureLength))).Format != ifUnknown;
}

QImage TCellPictures::Get(QByteArrayView bytes, QSize size)
{
    constexpr int SideStep = 128;
    constexpr int LargestSide = 8 * SideStep;
    const int side = std::min((std::min(size.width(), size.height()) / SideStep + 1) * SideStep, LargestSide);
    const QByteArray key = bytes.toByteArray();
    TEntry* entry = FCache.object(key);
    if (!entry || entry->Side < side) {
        const QImage whole = TPicture::FromBytes(key).value_or(TPicture()).GetBitmap();
        // A cell is seldom square, and may be either way round.
        entry = new TEntry{Shrink(whole, QSize(side, side) * 2), side, {}};
        FCache.insert(key, entry, std::min(key.size() + 2 * entry->Reduced.sizeInBytes(), CacheBytes));
    }
    if (entry->Fitted.size() != ShrunkTo(entry->Reduced.size(), size))
        entry->Fitted = Shrink(entry->Reduced, size);
    return entry->Fitted;
}
