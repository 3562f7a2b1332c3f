#include "lumbra/core/dataset/MemDataSet.h"
#include "lumbra/ui/controls/Bitmaps.h"
#include "lumbra/ui/controls/ImageTools.h"
#include "platform/ui/Pictures.h"
#include "tests/support/Testing.h"

#include <QBuffer>
#include <QtEndian>

namespace {

constexpr QRgb Fuchsia = qRgb(255, 0, 255);

const QByteArray OnePixelGif =
    QByteArray::fromHex("47494638396101000100800000ff0000ffffff2c00000000010001000002024401003b");

QImage Filled(int width, int height, QRgb color, QImage::Format format = QImage::Format_RGB32)
{
    QImage image(width, height, format);
    image.fill(QColor::fromRgba(color));
    return image;
}

QByteArray Encoded(const QImage& image, const char* format)
{
    QBuffer buffer;
    EXPECT_TRUE(image.save(&buffer, format)) << format;
    return buffer.data();
}

/// A row that begins with the transparent colour.
QImage RowOf(std::initializer_list<QRgb> pixels)
{
    QImage image = Filled(static_cast<int>(pixels.size()) + 1, 1, Fuchsia);
    int x = 0;
    for (const QRgb pixel : pixels)
        image.setPixel(++x, 0, pixel);
    return image;
}

TEST(Bitmaps, VariantsLeaveTheTransparentColourAlone)
{
    const QImage source = RowOf({qRgb(0, 0, 0), qRgb(128, 128, 128), qRgb(255, 255, 255)});
    EXPECT_EQ(MakeDisabled(source), RowOf({qRgb(64, 64, 64), qRgb(160, 160, 160), qRgb(255, 255, 255)}));
    EXPECT_EQ(MakeHot(source), RowOf({qRgb(0, 0, 0), qRgb(86, 86, 86), qRgb(255, 255, 255)}));
}

TEST(Bitmaps, VariantsKeepAlpha)
{
    const QImage source = Filled(1, 1, qRgba(128, 255, 0, 128), QImage::Format_ARGB32);
    EXPECT_EQ(MakeHot(source).pixel(0, 0), qRgba(96, 255, 0, 128));
    const QImage disabled = MakeDisabled(source);
    EXPECT_EQ(disabled.format(), QImage::Format_ARGB32_Premultiplied);
    EXPECT_EQ(disabled.pixel(0, 0), qRgba(96, 96, 96, 128));
}

TEST(Bitmaps, OverlayAndStrips)
{
    const QRgb red = qRgb(255, 0, 0);
    const QRgb blue = qRgb(0, 0, 255);
    const QImage overlaid = OverlayImages(Filled(2, 1, red), RowOf({blue}));
    EXPECT_EQ(overlaid.pixel(0, 0), red);
    EXPECT_EQ(overlaid.pixel(1, 0), blue);
    EXPECT_RAISES(OverlayImages(Filled(3, 1, red), RowOf({blue})), Exception, "Image sizes differ");

    const QImage normal = RowOf({red});
    EXPECT_EQ(SimpleToCompositeImage(normal).copy(2, 0, 2, 1), MakeDisabled(normal));
    EXPECT_EQ(CombineImages(QImage(), normal), normal);
    EXPECT_RAISES(CombineImages(normal, Filled(2, 2, red)), Exception, "Image heights differ");
}

TEST(Bitmaps, FindsTheImageThatIsNearlyTheSame)
{
    QImage wanted = Filled(16, 16, qRgb(0, 0, 255));
    TImageList images(16);
    images.Add(QPixmap::fromImage(Filled(16, 16, qRgb(255, 0, 0))));
    images.Add(QPixmap::fromImage(wanted));
    for (const auto& [x, index] : {std::pair(0, 1), {1, 1}, {2, -1}}) {
        wanted.setPixel(x, 0, qRgb(0, 0, 0));
        EXPECT_EQ(FindImageIndex(images, wanted), index);
    }
}

TEST(Bitmaps, ThumbnailsFitTheirFrame)
{
    const QRgb red = qRgb(255, 0, 0);
    const QImage thumbnail = CreateThumbnail(Filled(300, 200, red), 100, 20, Qt::white);
    EXPECT_EQ(thumbnail.pixel(34, 10), qRgb(255, 255, 255));
    EXPECT_EQ(thumbnail.pixel(35, 0), red);
    EXPECT_RAISES(CreateThumbnail({}, 0, 1, Qt::white), Exception, "Cannot create thumbnail: invalid width");

    EXPECT_FALSE(ImageTools().MakeThumbnail(Encoded(Filled(1000, 150, red), "png")));
    const auto small = TPicture::FromBytes(ImageTools().MakeThumbnail(Encoded(Filled(900, 300, red), "png")).value());
    EXPECT_EQ(small->GetFormat(), ifBMP);
    EXPECT_EQ(small->GetBitmap().size(), QSize(200, 66));
}

TEST(Picture, EveryFormatComesBackByteForByte)
{
    const QImage source = Filled(16, 16, qRgb(10, 200, 30));
    const std::pair<QByteArray, TImageFormat> cases[] = {
        {Encoded(source, "jpeg"), ifJPG},  {Encoded(source, "png"), ifPNG}, {OnePixelGif, ifGIF},
        {Encoded(source, "tiff"), ifTIFF}, {Encoded(source, "bmp"), ifBMP}, {Encoded(source, "ico"), ifICO}};
    const TTempFolder folder;
    for (const auto& [file, format] : cases) {
        for (const QByteArray& data : {file, QByteArray("8 bytes!" + file)}) {
            TImage image;
            ASSERT_TRUE(ImageTools().LoadImageFromBytes(image, data)) << format;
            EXPECT_EQ(image.GetPicture().GetFormat(), format);
            EXPECT_EQ(ImageTools().SaveImageToBytes(image), data);
            ImageTools().SaveImageToFile(image, folder.Path("picture"));
            EXPECT_EQ(folder.Read("picture"), file);
            EXPECT_EQ(ImageTools().IsSupportedImage(folder.Path("picture")), format != ifTIFF);
        }
    }
}

TEST(Picture, NearMissesAreNoPictures)
{
    const QByteArray bitmap = Encoded(Filled(1, 1, 0), "bmp");
    for (const QByteArray& data :
         {bitmap.left(18), QByteArray("XM" + bitmap.mid(2)), QByteArray::fromHex("00000200010000"),
          QByteArray("<svg xmlns='http://www.w3.org/2000/svg' width='9' height='9'/>")}) {
        EXPECT_EQ(DetectImageFormat(data).Format, ifUnknown) << data.toHex().constData();
    }
    EXPECT_EQ(DetectImageFormat("gif89a...").Format, ifGIF);
}

TEST(Picture, BitmapsLoadWithTheHeadersOfToday)
{
    constexpr int HeaderStart = 14;
    constexpr int ContentOffset = 10;
    const QByteArray bitmap = Encoded(Filled(2, 2, 0xFF336699), "bmp");
    for (const int headerSize : {108, 124}) {
        const int added = headerSize - 40;
        QByteArray recent = bitmap;
        recent.insert(HeaderStart + 40, QByteArray(added, '\0'));
        qToLittleEndian<quint32>(quint32(headerSize), recent.data() + HeaderStart);
        qToLittleEndian(qFromLittleEndian<quint32>(recent.constData() + ContentOffset) + quint32(added),
                        recent.data() + ContentOffset);
        const std::optional<TPicture> picture = TPicture::FromBytes(recent);
        ASSERT_TRUE(picture) << headerSize;
        EXPECT_EQ(picture->GetBitmap().pixel(1, 1), 0xFF336699u);
    }
}

TEST(Picture, PhotoOf45MegapixelsLoads)
{
    // One bit for each pixel keeps the file small; Qt's limit counts four bytes all the same.
    QImage photo(8192, 5504, QImage::Format_Mono);
    photo.fill(0);
    EXPECT_TRUE(TPicture::FromBytes(Encoded(photo, "png")));
}

TEST(ImageTools, DamagedPictureCannotReplaceAStoredOne)
{
    TDLMemDataSet table;
    TField& photo = table.AddField("photo", ftBlob);
    TField& number = table.AddField("number", ftInteger);
    table.Open();
    table.AppendRecord({OnePixelGif, 1});
    TImage image;
    EXPECT_TRUE(ImageTools().IsSupportedImage(photo));
    EXPECT_TRUE(ImageTools().LoadImageFromBlobField(image, photo));
    EXPECT_RAISES(ImageTools().LoadImageFromBlobField(image, number), Exception, "Not a blob field");

    table.Edit();
    EXPECT_FALSE(ImageTools().LoadImageFromBytes(image, Encoded(Filled(9, 9, 0), "png").left(30)));
    EXPECT_RAISES(ImageTools().SaveImageToBlobField(image, photo), Exception, "There is no image to save");
    EXPECT_EQ(photo.GetAsBytes(), OnePixelGif);
}

TEST(ImageTools, StreamsAreReadAndWrittenFromTheirStart)
{
    QBuffer source, target;
    source.setData(OnePixelGif);
    source.open(QIODevice::ReadOnly);
    target.open(QIODevice::ReadWrite);
    TImage image;
    source.seek(5);
    ASSERT_TRUE(LoadImageFromStream(image, source));
    EXPECT_EQ(IImageTools::GetImageFormat(image), ifGIF);
    EXPECT_EQ(LoadBitmapFromStream(source).pixel(0, 0), qRgb(255, 0, 0));

    target.write("no picture");
    EXPECT_TRUE(LoadBitmapFromStream(target).isNull());
    SaveImageToStream(image, target);
    EXPECT_EQ(target.data(), OnePixelGif);

    const TTempFolder folder;
    EXPECT_EQ(LoadBitmapFromFile(folder.Write("named.png", OnePixelGif)), image.GetPicture().GetBitmap());
    EXPECT_THROW(LoadBitmapFromFile(folder.Path("missing.png")), EStreamError);
}

TEST(ImageTools, ProgramPicturesByName)
{
    EXPECT_EQ(ImageTools().LoadBitmapFromRCData("pngLogo_128x128").size(), QSize(128, 128));
    EXPECT_NE(ImageTools().LoadBitmapFromRCData("PNGAPPLY_24_D"), ImageTools().LoadBitmapFromRCData("pngApply_24"));
    TImageList images(24);
    EXPECT_EQ(ImageTools().AddImageToImageList(images, ""), -1);
    EXPECT_EQ(ImageTools().AddImageToImageList(images, "PNGAPPLY"), 0);
    EXPECT_RAISES(ImageTools().AddImageToImageList(images, "pngNothing"), Exception, "Image not found: pngNothing");
}

TEST(Image, FitsItsArea)
{
    QWidget parent;
    auto* image = new TImage(&parent);
    image->SetPicture(TPicture(Filled(50, 100, 0)));
    const std::pair<TImageFitMode, QRect> cases[] = {{imNormal, {0, 0, 50, 100}},
                                                     {imFitWindow, {150, 0, 100, 200}},
                                                     {imFitWidth, {0, -300, 400, 800}},
                                                     {imStretch, {0, 0, 400, 200}}};
    for (const auto& [mode, place] : cases) {
        ResizeImage(*image, {400, 200}, mode);
        EXPECT_EQ(image->geometry(), place) << mode;
    }
}

} // namespace
