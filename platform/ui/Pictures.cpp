#include "platform/ui/Pictures.h"

#include <QGuiApplication>
#include <QIconEngine>
#include <QPainter>
#include <QPalette>
#include <QPixmapCache>
#include <QRegularExpression>
#include <QSvgRenderer>

#include <algorithm>
#include <span>
#include <string_view>

namespace {

/// One picture as it was drawn for one size; its lines fall on whole pixels only there.
struct TDrawing {
    std::string_view Name;
    int Size;
    std::string_view Svg;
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

/// Draws a picture when it is shown, so that it always has the exact size and the current colours.
class TPictureEngine : public QIconEngine {
public:
    explicit TPictureEngine(std::span<const TDrawing> drawings) : FDrawings(drawings) {}

    QIconEngine* clone() const override { return new TPictureEngine(FDrawings); }

    void paint(QPainter* painter, const QRect& rect, QIcon::Mode mode, QIcon::State state) override
    {
        const qreal scale = painter->device()->devicePixelRatioF();
        painter->drawPixmap(rect, scaledPixmap(rect.size() * scale, mode, state, scale));
    }

    QPixmap pixmap(const QSize& pixels, QIcon::Mode mode, QIcon::State state) override
    {
        return scaledPixmap(pixels, mode, state, 1);
    }

    QPixmap scaledPixmap(const QSize& pixels, QIcon::Mode mode, QIcon::State, qreal scale) override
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

private:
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
        QSvgRenderer(WithTextColor(drawing.Svg, ink)).render(&painter, QRectF(margin, margin, drawnSide, drawnSide));
        if (mode == QIcon::Disabled) {
            // Some pictures have parts in colours of their own.
            painter.setCompositionMode(QPainter::CompositionMode_SourceIn);
            painter.fillRect(image.rect(), ink);
        }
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
