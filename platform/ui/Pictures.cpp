#include "platform/ui/Pictures.h"

#include <QGuiApplication>
#include <QIconEngine>
#include <QLibraryInfo>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QRegularExpression>
#include <QSvgRenderer>
#include <QVersionNumber>

#include <algorithm>
#include <span>
#include <string_view>

namespace {

/// One picture as it was drawn for one size; its lines fall on whole pixels only there.
struct TDrawing {
    std::string_view Name;
    int Size;
    std::string_view Svg;
    /// Small signs over the lower right and the lower left corner; empty for none.
    std::string_view Emblems[2];
};

/// The drawings of one picture stand together, smallest first.
constexpr TDrawing Drawings[] = {
#include "Drawings.inc"
};

/// A drawing that is at most this much too small gets a margin, because stretching would blur it.
constexpr int LargestPadding = 2;

QLatin1String Latin1(std::string_view text)
{
    return QLatin1String(text.data(), static_cast<qsizetype>(text.size()));
}

QColor InkFor(QIcon::Mode mode)
{
    const QPalette palette = QGuiApplication::palette();
    if (mode == QIcon::Disabled)
        return palette.color(QPalette::Disabled, QPalette::WindowText);
    return palette.color(QPalette::Active, mode == QIcon::Selected ? QPalette::HighlightedText : QPalette::WindowText);
}

QByteArray WithTextColor(std::string_view svg, const QColor& color)
{
    static const QRegularExpression textColor(R"((\.ColorScheme-Text\s*\{\s*color\s*:\s*)#[0-9a-fA-F]+)");
    QString text = QString::fromUtf8(svg.data(), static_cast<qsizetype>(svg.size()));
    return text.replace(textColor, "\\1" + color.name()).toUtf8();
}

/// A gap around the emblem keeps it apart from the lines below.
void DrawEmblem(QPainter& painter, const QByteArray& svg, const QRect& picture, Qt::Corner corner)
{
    constexpr int EmblemGrid = 8;
    QSvgRenderer renderer(svg);
    const QRectF whole = renderer.viewBoxF();
    const bool isIcon = whole.width() > EmblemGrid;
    if (isIcon) {
        // An ordinary icon leaves an eighth free on each side, and needs more room to stay legible.
        const qreal margin = whole.width() / 8;
        renderer.setViewBox(whole.adjusted(margin, margin, -margin, -margin));
    }
    const int side = picture.width() * (isIcon ? 9 : 8) / 16;
    const int gap = std::max(1, picture.width() / 16);
    QRect place(0, 0, side, side);
    if (corner == Qt::BottomRightCorner)
        place.moveBottomRight(picture.bottomRight());
    else
        place.moveBottomLeft(picture.bottomLeft());

    painter.setCompositionMode(QPainter::CompositionMode_Clear);
    painter.fillRect(place.adjusted(-gap, -gap, 0, 0), Qt::black);
    painter.setCompositionMode(QPainter::CompositionMode_SourceOver);
    renderer.render(&painter, place);
}

/// Some pictures have parts in colours of their own. White ones become holes, or a sign would vanish in its plate.
void Recolor(QImage& image, const QColor& ink)
{
    constexpr int LightestColor = 200;
    for (int y = 0; y < image.height(); ++y) {
        for (int x = 0; x < image.width(); ++x) {
            const QColor pixel = image.pixelColor(x, y);
            QColor result = ink;
            result.setAlpha(pixel.lightness() > LightestColor ? 0 : pixel.alpha() * ink.alpha() / 255);
            image.setPixelColor(x, y, result);
        }
    }
}

/// Draws a picture when it is shown, so that it always has the exact size and the current colours.
class TPictureEngine : public QIconEngine {
public:
    explicit TPictureEngine(std::span<const TDrawing> drawings) : FDrawings(drawings) {}

    QIconEngine* clone() const override { return new TPictureEngine(FDrawings); }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State) override
    {
        const qreal scale = painter->device()->devicePixelRatioF();
        painter->drawPixmap(rect, Picture(rect.size() * scale, mode, scale));
    }

    QPixmap pixmap(const QSize& pixels, QIcon::Mode mode, QIcon::State) override { return Picture(pixels, mode, 1); }

    QPixmap scaledPixmap(const QSize& size, QIcon::Mode mode, QIcon::State, qreal scale) override
    {
        // Newer releases of Qt give the size that the picture has on the screen, and 6.4 gives its pixels.
        static const bool isInPixels = QLibraryInfo::version() < QVersionNumber(6, 8);
        return Picture(isInPixels ? size : size * scale, mode, scale);
    }

private:
    QPixmap Picture(const QSize& pixels, QIcon::Mode mode, qreal scale) const
    {
        const int side = std::min(pixels.width(), pixels.height());
        if (side <= 0)
            return {};
        const QColor ink = InkFor(mode);
        const QString key = QString("picture %1 %2 %3 %4 %5")
                                .arg(Latin1(FDrawings.front().Name), ink.name(QColor::HexArgb))
                                .arg(side)
                                .arg(scale)
                                .arg(mode);
        QPixmap result;
        if (!QPixmapCache::find(key, &result)) {
            result = QPixmap::fromImage(Draw(side, scale, ink, mode));
            QPixmapCache::insert(key, result);
        }
        return result;
    }

    const TDrawing& DrawingFor(int size) const
    {
        const auto largeEnough = std::ranges::find_if(
            FDrawings, [size](const TDrawing& drawing) { return drawing.Size + LargestPadding >= size; });
        return largeEnough != FDrawings.end() ? *largeEnough : FDrawings.back();
    }

    QImage Draw(int side, qreal scale, const QColor& ink, QIcon::Mode mode) const
    {
        const int size = std::max(1, qRound(side / scale));
        const TDrawing& drawing = DrawingFor(size);
        const bool padded = size > drawing.Size && size - drawing.Size <= LargestPadding;
        const int drawnSide = padded ? qRound(drawing.Size * scale) : side;
        const int margin = (side - drawnSide) / 2;

        QImage image(side, side, QImage::Format_ARGB32_Premultiplied);
        image.fill(Qt::transparent);
        QPainter painter(&image);
        const QRect place(margin, margin, drawnSide, drawnSide);
        // Lines that are about to be recoloured must not be taken for white parts.
        const QColor lines = mode == QIcon::Disabled ? QColor(Qt::black) : ink;
        QSvgRenderer(WithTextColor(drawing.Svg, lines)).render(&painter, place);
        if (!drawing.Emblems[1].empty())
            DrawEmblem(painter, WithTextColor(drawing.Emblems[1], lines), place, Qt::BottomLeftCorner);
        if (!drawing.Emblems[0].empty())
            DrawEmblem(painter, WithTextColor(drawing.Emblems[0], lines), place, Qt::BottomRightCorner);
        painter.end();
        if (mode == QIcon::Disabled)
            Recolor(image, ink);
        return image;
    }

    std::span<const TDrawing> FDrawings;
};

} // namespace

QIcon FindPicture(const QString& name)
{
    const auto isNamed = [&](const TDrawing& drawing) {
        return name.compare(Latin1(drawing.Name), Qt::CaseInsensitive) == 0;
    };
    const auto first = std::ranges::find_if(Drawings, isNamed);
    if (first == std::end(Drawings))
        return {};
    return QIcon(new TPictureEngine({first, std::find_if_not(first, std::end(Drawings), isNamed)}));
}

QStringList PictureNames()
{
    QStringList names;
    for (const TDrawing& drawing : Drawings)
        names.append(Latin1(drawing.Name));
    names.removeDuplicates();
    return names;
}

int TImageList::Add(const QIcon& icon)
{
    FIcons.append(icon);
    return Count() - 1;
}
