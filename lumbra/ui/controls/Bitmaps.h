#pragma once

// Operations on plain bitmaps. A null QImage is an empty bitmap. Any thread.

#include <QColor>
#include <QImage>

#include <optional>

class TImageList;

/// The colour that stands for "see through" in a bitmap without alpha channel.
QRgb TransparentColorOf(const QImage& bitmap);

/// The grey look of a command that is switched off. Meant for light backgrounds.
QImage MakeDisabled(const QImage& source);
/// The stronger look of a command under the mouse.
QImage MakeHot(const QImage& source);

/// The source shows through the overlay's transparent pixels. Raises when their sizes differ.
QImage OverlayImages(const QImage& source, const QImage& overlay);
/// Side by side, without the empty ones. Raises when their heights differ.
QImage CombineImages(const QImage& left, const QImage& right);
QImage CombineImages(const QImage& left, const QImage& middle, const QImage& right);
/// The strip normal, disabled, hot; an empty variant is computed.
QImage MakeCompositeImage(const QImage& normal, const QImage& disabled, const QImage& hot);
QImage MakeCompositeImage(const QString& normalFile, const QString& disabledFile, const QString& hotFile);
QImage SimpleToCompositeImage(const QImage& normal);

/// The list's image that is most like the bitmap, if at least 99 % of the pixels agree; else -1.
int FindImageIndex(const TImageList& images, const QImage& bitmap);

/// The source in the middle of a filled bitmap, shrunk when it doesn't fit. Raises for a size below 1.
QImage CreateThumbnail(const QImage& source, int width, int height, const QColor& fillColor);
/// Shrinks the longer side to maxSize; nothing unless both sides exceed it.
std::optional<QImage> ScaleTo(const QImage& source, int maxSize);
