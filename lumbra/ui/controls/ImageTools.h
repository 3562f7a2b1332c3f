#pragma once

#include "lumbra/ui/controls/Image.h"
#include "platform/rtl/Object.h"

class QIODevice;
class TField;
class TImageList;

enum TImageType { itNormal, itDisabled, itHot };

/// Pictures on their way between fields, files, bytes, the program's own stock and the screen.
/// A load answers false for data that is no picture or a damaged one, and leaves the picture empty; a file or
/// field that cannot be read raises. Saving an empty picture raises, so that it cannot replace anything.
/// Main thread only. What needs none of these sources stands in Picture.h and Bitmaps.h.
class IImageTools {
public:
    virtual ~IImageTools() = default;

    /// Looks at a stream from its start, and leaves its position as it was.
    virtual TImageSignature GetImageFormat(QIODevice& stream) const = 0;
    virtual TImageSignature GetImageFormat(const TField& field) const = 0;
    virtual TImageSignature GetImageFormat(const QString& fileName) const = 0;
    static TImageFormat GetImageFormat(const TImage& image) { return image.GetPicture().GetFormat(); }
    template <class Source>
    bool IsSupportedImage(Source&& source) const
    {
        return IsSupportedImageFormat(GetImageFormat(source).Format);
    }

    [[nodiscard]] virtual bool LoadImageFromBytes(TImage& image, const QByteArray& bytes) const = 0;
    [[nodiscard]] virtual bool LoadImageFromFile(TImage& image, const QString& fileName) const = 0;
    [[nodiscard]] virtual bool LoadImageFromBlobField(TImage& image, const TField& field) const = 0;
    virtual std::optional<TPicture> LoadPictureFromBlobField(const TField& field) const = 0;
    virtual QByteArray SaveImageToBytes(const TImage& image) const = 0;
    virtual void SaveImageToFile(const TImage& image, const QString& fileName) const = 0;
    virtual void SaveImageToBlobField(const TImage& image, TField& field) const = 0;

    /// BMP data of at most 200 pixels; nothing for what is no supported picture or not larger than that both ways.
    virtual std::optional<QByteArray> MakeThumbnail(const QByteArray& source) const = 0;

    /// One of the program's pictures, named as "pngApply_24", "pngApply_24_d" (disabled), "pngApply_24_h" (hot)
    /// or "pngLogo_128x128". Raises when there is none. It has the pixels for the screen's scale.
    /// A bitmap doesn't follow the look: controls take icons.
    virtual QImage LoadBitmapFromRCData(const QString& resourceName) const = 0;
    /// The index of the added icon; -1 for an empty name. Raises when the program has no such picture.
    virtual int AddImageToImageList(TImageList& images, const QString& imageName, TImageType type = itNormal) const = 0;
};

Q_DECLARE_INTERFACE(IImageTools, "IImageTools")

/// Has no state.
class TImageTools : public TObject, public IImageTools {
    Q_OBJECT
    Q_INTERFACES(IImageTools)
public:
    TImageSignature GetImageFormat(QIODevice& stream) const override;
    TImageSignature GetImageFormat(const TField& field) const override;
    TImageSignature GetImageFormat(const QString& fileName) const override;
    bool LoadImageFromBytes(TImage& image, const QByteArray& bytes) const override;
    bool LoadImageFromFile(TImage& image, const QString& fileName) const override;
    bool LoadImageFromBlobField(TImage& image, const TField& field) const override;
    std::optional<TPicture> LoadPictureFromBlobField(const TField& field) const override;
    QByteArray SaveImageToBytes(const TImage& image) const override;
    void SaveImageToFile(const TImage& image, const QString& fileName) const override;
    void SaveImageToBlobField(const TImage& image, TField& field) const override;
    std::optional<QByteArray> MakeThumbnail(const QByteArray& source) const override;
    QImage LoadBitmapFromRCData(const QString& resourceName) const override;
    int AddImageToImageList(TImageList& images, const QString& imageName, TImageType type) const override;
};

const IImageTools& ImageTools();

// A stream is read from its start. Data that is no picture gives nothing, false or an empty bitmap.
std::optional<TPicture> LoadPictureFromStream(QIODevice& stream);
std::optional<TPicture> LoadPictureFromFile(const QString& fileName);
[[nodiscard]] bool LoadImageFromStream(TImage& image, QIODevice& stream);
void SaveImageToStream(const TImage& image, QIODevice& stream);
QImage LoadBitmapFromStream(QIODevice& stream);
QImage LoadBitmapFromFile(const QString& fileName);

enum class TScreenShotArea { ActiveWindow, Screen };

/// Empty without an active window, and for the screen where the desktop forbids it, as Wayland does.
QImage ScreenShot(TScreenShotArea area);
