#include "lumbra/ui/controls/Image.h"

#include <QPainter>

void TImage::SetPicture(const TPicture& value)
{
    FPicture = value;
    FShrunk = {};
    updateGeometry();
    update();
}

void TImage::SetStretch(bool value)
{
    FStretch = value;
    update();
}

void TImage::paintEvent(QPaintEvent*)
{
    if (FPicture.IsEmpty())
        return;
    const QRect target = FStretch ? rect() : QRect(QPoint(), sizeHint());
    QPainter painter(this);
    painter.setRenderHint(QPainter::SmoothPixmapTransform);
    painter.drawImage(target, BitmapFor(target.size() * devicePixelRatioF()));
}

const QImage& TImage::BitmapFor(QSize pixels)
{
    // A painter shrinks by picking pixels, which makes a photo grainy.
    const QImage& whole = FPicture.GetBitmap();
    if (pixels.width() >= whole.width() || pixels.height() >= whole.height())
        return whole;
    if (FShrunk.size() != pixels)
        FShrunk = whole.scaled(pixels, Qt::IgnoreAspectRatio, Qt::SmoothTransformation);
    return FShrunk;
}

void ResizeImage(TImage& image, QSize area, TImageFitMode mode)
{
    const QSize picture = image.sizeHint();
    image.SetStretch(mode != imNormal);
    if (mode == imStretch || mode == imNormal || picture.isEmpty()) {
        image.setGeometry({QPoint(), mode == imStretch ? area : picture});
        return;
    }
    const QSize size =
        picture.scaled(area.width(), mode == imFitWindow ? area.height() : QWIDGETSIZE_MAX, Qt::KeepAspectRatio);
    image.setGeometry({QPoint((area.width() - size.width()) / 2, (area.height() - size.height()) / 2), size});
}
