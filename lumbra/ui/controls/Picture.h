#pragma once

#include <QByteArray>
#include <QImage>

#include <optional>

enum TImageFormat { ifUnknown, ifJPG, ifPNG, ifGIF, ifTIFF, ifBMP, ifICO };

struct TImageSignature {
    TImageFormat Format = ifUnknown;
    /// Some databases put a header of 8 bytes in front of the picture.
    int Offset = 0;
};

/// So many bytes from the start are enough for DetectImageFormat.
constexpr int ImageSignatureLength = 128;

TImageSignature DetectImageFormat(QByteArrayView data);
/// TIFF is known and can be loaded, but isn't shown unasked.
bool IsSupportedImageFormat(TImageFormat format);

/// A decoded picture with the bytes that it came from. It is saved from those: encoding it anew would
/// cost a JPEG its quality, and Qt cannot write GIF at all. A plain value, usable on any thread.
class TPicture {
public:
    TPicture() = default;
    /// A picture that was drawn, not loaded; its bytes are those of a BMP file.
    explicit TPicture(const QImage& bitmap);
    /// Nothing when the format is unknown or the data is damaged.
    static std::optional<TPicture> FromBytes(const QByteArray& data);

    bool IsEmpty() const { return FBitmap.isNull(); }
    const QImage& GetBitmap() const { return FBitmap; }
    TImageFormat GetFormat() const { return FSignature.Format; }
    /// Exactly what was loaded.
    const QByteArray& GetBytes() const { return FBytes; }
    /// Without a database's header: what other programs can open.
    QByteArray GetFileBytes() const { return FBytes.sliced(FSignature.Offset); }

private:
    QImage FBitmap;
    QByteArray FBytes;
    TImageSignature FSignature;
};
