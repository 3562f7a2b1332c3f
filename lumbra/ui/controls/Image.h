#pragma once

#include "lumbra/ui/controls/Picture.h"
#include "platform/ui/Control.h"

enum TImageFitMode { imNormal, imFitWindow, imFitWidth, imStretch };

/// Shows a picture from its top left corner, or with Stretch over its whole area.
class TImage : public TControl<QWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(bool Stretch READ GetStretch WRITE SetStretch)
public:
    explicit TImage(QWidget* parent = nullptr) : TControl(parent) {}

    const TPicture& GetPicture() const { return FPicture; }
    void SetPicture(const TPicture& value);
    bool GetStretch() const { return FStretch; }
    void SetStretch(bool value);

    QSize sizeHint() const override { return FPicture.GetBitmap().deviceIndependentSize().toSize(); }

protected:
    void paintEvent(QPaintEvent* event) override;

private:
    const QImage& BitmapFor(QSize pixels);

    TPicture FPicture;
    /// The picture at the size at which it was last shown smaller than it is.
    QImage FShrunk;
    bool FStretch = false;
};

/// Sizes and places an image that no layout holds within an area of that size at its parent's top left corner.
void ResizeImage(TImage& image, QSize area, TImageFitMode mode);
