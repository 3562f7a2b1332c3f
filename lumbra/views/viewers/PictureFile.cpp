#include "lumbra/views/viewers/PictureFile.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

#include <QBuffer>
#include <QFile>
#include <QUuid>

namespace {

constexpr std::chrono::milliseconds QuietTime(300);

QByteArray BlankJpeg()
{
    constexpr int Side = 96;
    QImage image(Side, Side, QImage::Format_RGB32);
    image.fill(Qt::white);
    QBuffer file;
    Assert(image.save(&file, "JPEG"), "JPEG files cannot be written");
    return file.data();
}

} // namespace

TPictureFileType FileTypeOf(TImageFormat format)
{
    switch (format) {
    case ifPNG: return {"PNG", "PNG files"};
    case ifGIF: return {"GIF", "GIF files"};
    case ifTIFF: return {"TIF", "TIFF files"};
    case ifBMP: return {"BMP", "Bitmap files"};
    case ifICO: return {"ICO", "ICO files"};
    default: return {"JPG", "JPEG files"};
    }
}

TPictureFile::TPictureFile()
{
    FTimer.setInterval(QuietTime);
    ConnectGuarded(&FTimer, &QTimer::timeout, this, [this] { Reload(); });
    FNotif.SetOptions(foNotifyFilename | foNotifySize | foNotifyLastWrite);
    FNotif.OnChanged = {this, [this](QObject*) { FTimer.start(); }};
}

QString TPictureFile::Provide(const TPicture& picture)
{
    const QByteArray bytes = picture.IsEmpty() ? BlankJpeg() : picture.GetFileBytes();
    if (bytes == FKnownBytes && QFile::exists(FFileName))
        return FFileName;
    if (!FFolder || !QFile::exists(FFolder->path()))
        FFolder.emplace(QDir::temp().filePath("Lumbra-XXXXXX"));
    if (!FFolder->isValid())
        throw Exception(Localize("Could not create a temporary folder: %s", FFolder->errorString()));

    FNotif.Stop();
    FTimer.stop();
    const QString name = QUuid::createUuid().toString(QUuid::WithoutBraces);
    FFileName = FFolder->filePath(name + FileTypeOf(picture.GetFormat()).Extension());
    WriteFileBytes(FFileName, bytes);
    FKnownBytes = bytes;
    FNotif.SetFileName(FFileName);
    FNotif.Start();
    return FFileName;
}

/// A file that is missing or damaged is probably still being written, and is tried again at the next tick.
void TPictureFile::Reload()
{
    QFile file(FFileName);
    const QByteArray bytes = file.open(QIODevice::ReadOnly) ? file.readAll() : QByteArray();
    const std::optional<TPicture> picture = TPicture::FromBytes(bytes);
    if (!picture)
        return;
    FTimer.stop();
    if (std::exchange(FKnownBytes, bytes) != bytes)
        OnChanged(*picture);
}
