#pragma once

#include <QCache>
#include <QImage>

/// The pictures of the cells that were painted last. Decoding one can take half a second, so it is done once,
/// and only a copy of about the cell's size is kept. One for each grid; main thread.
class TCellPictures {
public:
    /// Whether a cell shows these bytes as a picture: a known format, and not above the largest blob size.
    static bool IsPicture(QByteArrayView bytes);

    /// Never larger than `size`, nor than the picture itself. Null when it is damaged.
    QImage Get(QByteArrayView bytes, QSize size);

private:
    struct TEntry {
        /// Large enough for cells up to Side, so that dragging a column's edge decodes nothing.
        QImage Reduced;
        int Side = 0;
        QImage Fitted;
    };
    static constexpr qsizetype CacheBytes = 32 << 20;

    QCache<QByteArray, TEntry> FCache{CacheBytes};
};
