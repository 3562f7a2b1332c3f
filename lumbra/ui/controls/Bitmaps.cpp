#include "lumbra/ui/controls/Bitmaps.h"

#include "platform/rtl/Exceptions.h"
#include "platform/ui/Pictures.h"

#include <QPainter>

#include <cmath>
#include <span>

namespace {

constexpr QRgb Fuchsia = qRgb(255, 0, 255);

/// Halves go to the even neighbour.
int Nearest(double value)
{
    return static_cast<int>(std::lrint(value));
}

template <typename Transform>
QImage Transformed(const QImage& source, QImage::Format format, Transform transform)
{
    QImage result = source.convertToFormat(format);
    for (int y = 0; y < result.height(); ++y) {
        for (QRgb& pixel : std::span(reinterpret_cast<QRgb*>(result.scanLine(y)), result.width()))
            pixel = transform(pixel);
    }
    return result;
}

template <typename Transform>
QImage TransformedExceptTransparent(const QImage& source, Transform transform)
{
    const QRgb transparent = TransparentColorOf(source);
    return Transformed(source, QImage::Format_RGB32,
                       [&](QRgb pixel) { return pixel == transparent ? pixel : transform(pixel); });
}

template <typename Transform>
QRgb EachChannel(QRgb pixel, Transform transform)
{
    return qRgba(transform(qRed(pixel)), transform(qGreen(pixel)), transform(qBlue(pixel)), qAlpha(pixel));
}

int ChannelSum(QRgb pixel)
{
    return qRed(pixel) + qGreen(pixel) + qBlue(pixel);
}

QImage Masked(const QImage& bitmap, QRgb transparent)
{
    return Transformed(bitmap, QImage::Format_ARGB32,
                       [&](QRgb pixel) { return pixel == transparent || qAlpha(pixel) == 0 ? 0 : pixel; });
}

/// In percent of the pixels.
int Similarity(const QImage& first, const QImage& second)
{
    if (first.size() != second.size())
        return 0;
    int equal = 0;
    for (int y = 0; y < first.height(); ++y) {
        for (int x = 0; x < first.width(); ++x)
            equal += first.pixel(x, y) == second.pixel(x, y);
    }
    return equal * 100 / (first.width() * first.height());
}

QImage Stretched(const QImage& source, QSize size)
{
    return source.scaled(size.expandedTo({1, 1}), Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
}

} // namespace

QRgb TransparentColorOf(const QImage& bitmap)
{
    if (bitmap.isNull() || bitmap.pixel(0, 0) == Fuchsia)
        return Fuchsia;
    return bitmap.pixel(0, bitmap.height() - 1);
}

QImage MakeDisabled(const QImage& source)
{
    if (!source.hasAlphaChannel()) {
        return TransformedExceptTransparent(source, [](QRgb pixel) {
            const int grey = Nearest((ChannelSum(pixel) + 255) / 4.0);
            return qRgb(grey, grey, grey);
        });
    }
    QImage result = Transformed(source, QImage::Format_ARGB32, [](QRgb pixel) {
        // The mean of the channels, lifted halfway to white and multiplied by alpha.
        const int grey = Nearest(qAlpha(pixel) * (ChannelSum(pixel) + 3 * 255) / (6 * 255.0));
        return qRgba(grey, grey, grey, qAlpha(pixel));
    });
    result.reinterpretAsFormat(QImage::Format_ARGB32_Premultiplied);
    return result;
}

QImage MakeHot(const QImage& source)
{
    if (!source.hasAlphaChannel()) {
        return TransformedExceptTransparent(source, [](QRgb pixel) {
            return EachChannel(pixel, [](int channel) { return std::max(0, channel - (255 - channel) / 3); });
        });
    }
    return Transformed(source, QImage::Format_ARGB32, [](QRgb pixel) {
        // Two straight lines that meet at 128 -> 96 and leave black and white as they are.
        return EachChannel(pixel, [](int channel) {
            return Nearest(channel <= 128 ? 3 * channel / 4.0 : 159 * channel / 127.0 - 64);
        });
    });
}

QImage OverlayImages(const QImage& source, const QImage& overlay)
{
    if (source.isNull() || overlay.isNull())
        return source.isNull() ? overlay : source;
    if (source.size() != overlay.size())
        throw Exception("Image sizes differ");
    QImage result = source.convertToFormat(source.hasAlphaChannel() ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    QPainter(&result).drawImage(0, 0, Masked(overlay, TransparentColorOf(overlay)));
    return result;
}

QImage CombineImages(const QImage& left, const QImage& right)
{
    if (left.isNull() || right.isNull())
        return left.isNull() ? right : left;
    if (left.height() != right.height())
        throw Exception("Image heights differ");
    const bool hasAlpha = left.hasAlphaChannel() || right.hasAlphaChannel();
    QImage result(left.width() + right.width(), left.height(), hasAlpha ? QImage::Format_ARGB32 : QImage::Format_RGB32);
    QPainter painter(&result);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    painter.drawImage(0, 0, left);
    painter.drawImage(left.width(), 0, right);
    return result;
}

QImage CombineImages(const QImage& left, const QImage& middle, const QImage& right)
{
    return CombineImages(CombineImages(left, middle), right);
}

QImage MakeCompositeImage(const QImage& normal, const QImage& disabled, const QImage& hot)
{
    if (normal.isNull())
        return {};
    return CombineImages(normal, disabled.isNull() ? MakeDisabled(normal) : disabled,
                         hot.isNull() ? MakeHot(normal) : hot);
}

QImage MakeCompositeImage(const QString& normalFile, const QString& disabledFile, const QString& hotFile)
{
    return MakeCompositeImage(QImage(normalFile), QImage(disabledFile), QImage(hotFile));
}

QImage SimpleToCompositeImage(const QImage& normal)
{
    return MakeCompositeImage(normal, QImage(), QImage());
}

int FindImageIndex(const TImageList& images, const QImage& bitmap)
{
    constexpr int ComparedSize = 16;
    constexpr int LeastSimilarity = 99;
    if (bitmap.isNull())
        return -1;
    const QImage wanted = Masked(bitmap.copy(0, 0, ComparedSize, ComparedSize), Fuchsia);
    const QSize size(images.GetSize(), images.GetSize());
    int bestIndex = -1;
    int bestSimilarity = LeastSimilarity - 1;
    for (int index = 0; index < images.Count(); ++index) {
        const int similarity = Similarity(wanted, Masked(images.GetIcon(index).pixmap(size, 1).toImage(), Fuchsia));
        if (similarity > bestSimilarity) {
            bestSimilarity = similarity;
            bestIndex = index;
        }
    }
    return bestIndex;
}

QImage CreateThumbnail(const QImage& source, int width, int height, const QColor& fillColor)
{
    if (width < 1)
        throw Exception("Cannot create thumbnail: invalid width");
    if (height < 1)
        throw Exception("Cannot create thumbnail: invalid height");
    QImage drawn = source;
    if (source.width() > width || source.height() > height) {
        const double factor = std::min(double(width) / source.width(), double(height) / source.height());
        drawn = Stretched(source, {Nearest(source.width() * factor), Nearest(source.height() * factor)});
    }
    QImage result(width, height, QImage::Format_RGB32);
    result.fill(fillColor);
    QPainter(&result).drawImage((width - drawn.width()) / 2, (height - drawn.height()) / 2, drawn);
    return result;
}

std::optional<QImage> ScaleTo(const QImage& source, int maxSize)
{
    if (maxSize >= source.width() || maxSize >= source.height())
        return std::nullopt;
    return Stretched(source, source.size().scaled(maxSize, maxSize, Qt::KeepAspectRatio));
}
