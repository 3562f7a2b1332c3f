#include "lumbra/ui/controls/ImageTools.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/ui/controls/Bitmaps.h"
#include "lumbra/ui/controls/Scaling.h"
#include "platform/data/Field.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Streams.h"
#include "platform/ui/Form.h"
#include "platform/ui/Pictures.h"

#include <QGuiApplication>
#include <QRegularExpression>
#include <QScreen>

namespace {

void RequireBlob(const TField& field)
{
    if (!field.IsBlob())
        throw Exception("Not a blob field");
}

const TPicture& RequirePicture(const TImage& image)
{
    if (image.GetPicture().IsEmpty())
        throw Exception(Localize("There is no image to save"));
    return image.GetPicture();
}

bool Show(TImage& image, const std::optional<TPicture>& picture)
{
    image.SetPicture(picture.value_or(TPicture()));
    return !image.GetPicture().IsEmpty();
}

QIcon RequireIcon(const QString& pictureName, const QString& askedFor)
{
    const QIcon icon = FindPicture(pictureName);
    if (icon.isNull())
        throw Exception("Image not found: " + askedFor);
    return icon;
}

QImage Render(const QIcon& icon, int side, TImageType type)
{
    const QIcon::Mode mode = type == itDisabled ? QIcon::Disabled : QIcon::Normal;
    const QImage bitmap = icon.pixmap({side, side}, qGuiApp->devicePixelRatio(), mode).toImage();
    return type == itHot ? MakeHot(bitmap) : bitmap;
}

} // namespace

TImageSignature TImageTools::GetImageFormat(QIODevice& stream) const
{
    const qint64 position = stream.pos();
    stream.reset();
    const QByteArray head = stream.peek(ImageSignatureLength);
    stream.seek(position);
    return DetectImageFormat(head);
}

TImageSignature TImageTools::GetImageFormat(const TField& field) const
{
    return DetectImageFormat(field.GetAsBytes());
}

TImageSignature TImageTools::GetImageFormat(const QString& fileName) const
{
    TSharedFile file(fileName);
    OpenFile(file, QIODevice::ReadOnly);
    return GetImageFormat(file);
}

bool TImageTools::LoadImageFromBytes(TImage& image, const QByteArray& bytes) const
{
    return Show(image, TPicture::FromBytes(bytes));
}

bool TImageTools::LoadImageFromFile(TImage& image, const QString& fileName) const
{
    return Show(image, LoadPictureFromFile(fileName));
}

bool TImageTools::LoadImageFromBlobField(TImage& image, const TField& field) const
{
    RequireBlob(field);
    return LoadImageFromBytes(image, field.GetAsBytes());
}

std::optional<TPicture> TImageTools::LoadPictureFromBlobField(const TField& field) const
{
    RequireBlob(field);
    return TPicture::FromBytes(field.GetAsBytes());
}

QByteArray TImageTools::SaveImageToBytes(const TImage& image) const
{
    return RequirePicture(image).GetBytes();
}

void TImageTools::SaveImageToFile(const TImage& image, const QString& fileName) const
{
    WriteFileBytes(fileName, RequirePicture(image).GetFileBytes());
}

void TImageTools::SaveImageToBlobField(const TImage& image, TField& field) const
{
    RequireBlob(field);
    field.SetAsBytes(SaveImageToBytes(image));
}

std::optional<QByteArray> TImageTools::MakeThumbnail(const QByteArray& source) const
{
    constexpr int ThumbnailSide = 200;
    if (!IsSupportedImageFormat(DetectImageFormat(source).Format))
        return std::nullopt;
    const std::optional<TPicture> picture = TPicture::FromBytes(source);
    const std::optional<QImage> small = picture ? ScaleTo(picture->GetBitmap(), ThumbnailSide) : std::nullopt;
    if (!small)
        return std::nullopt;
    // BMP has no transparency: what shows through would come out black.
    return TPicture(CreateThumbnail(*small, small->width(), small->height(), Qt::white)).GetBytes();
}

QImage TImageTools::LoadBitmapFromRCData(const QString& resourceName) const
{
    const auto trace = TLogging::BeginProc("TImageTools.LoadBitmapFromRCData", resourceName);
    static const QRegularExpression form(R"(^([^_]+)(?:_(\d{1,3})(?:x\d+)?)?(?:_([dh]))?$)");
    const QRegularExpressionMatch parts = form.match(resourceName.toLower());
    const int side = parts.capturedLength(2) > 0 ? parts.captured(2).toInt() : SmallIconSize();
    const TImageType type = parts.captured(3) == "d" ? itDisabled : parts.captured(3) == "h" ? itHot : itNormal;
    return Render(RequireIcon(parts.captured(1), resourceName), side, type);
}

int TImageTools::AddImageToImageList(TImageList& images, const QString& imageName, TImageType type) const
{
    if (imageName.isEmpty())
        return -1;
    const QIcon icon = RequireIcon(imageName, imageName);
    return images.Add(type == itNormal ? icon : QIcon(QPixmap::fromImage(Render(icon, images.GetSize(), type))));
}

const IImageTools& ImageTools()
{
    static const TImageTools tools;
    return tools;
}

std::optional<TPicture> LoadPictureFromStream(QIODevice& stream)
{
    stream.reset();
    return TPicture::FromBytes(ReadBuffer(stream, stream.size()));
}

std::optional<TPicture> LoadPictureFromFile(const QString& fileName)
{
    return TPicture::FromBytes(ReadFileBytes(fileName));
}

bool LoadImageFromStream(TImage& image, QIODevice& stream)
{
    return Show(image, LoadPictureFromStream(stream));
}

void SaveImageToStream(const TImage& image, QIODevice& stream)
{
    stream.reset();
    WriteBuffer(stream, RequirePicture(image).GetBytes());
}

QImage LoadBitmapFromStream(QIODevice& stream)
{
    return LoadPictureFromStream(stream).value_or(TPicture()).GetBitmap();
}

QImage LoadBitmapFromFile(const QString& fileName)
{
    return LoadPictureFromFile(fileName).value_or(TPicture()).GetBitmap();
}

QImage ScreenShot(TScreenShotArea area)
{
    if (area == TScreenShotArea::Screen)
        return QGuiApplication::primaryScreen()->grabWindow().toImage();
    QWidget* window = TForm::ActiveWindow();
    return window ? window->grab().toImage() : QImage();
}
