#include "lumbra/views/viewers/ImageView.h"

#include "lumbra/sqlite/Storage.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Image.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/forms/OpenDialog.h"
#include "lumbra/views/viewers/OpenWith.h"
#include "platform/data/Field.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"
#include "platform/ui/Placement.h"

#include <QBuffer>
#include <QClipboard>
#include <QEvent>
#include <QFileInfo>
#include <QGuiApplication>
#include <QImageReader>
#include <QScreen>

namespace {

/// A PNG file where a BMP file would lose the transparency.
TPicture PictureOf(const QImage& bitmap)
{
    QBuffer file;
    const bool isWritten = bitmap.save(&file, bitmap.hasAlphaChannel() ? "PNG" : "BMP");
    const std::optional<TPicture> picture = isWritten ? TPicture::FromBytes(file.data()) : std::nullopt;
    if (!picture)
        throw Exception(Localize("The picture cannot be stored"));
    return *picture;
}

} // namespace

void TfrmImageView::EditImage(TField* field)
{
    if (field)
        TfrmImageView(*field).ShowModal();
}

TfrmImageView::TfrmImageView(TField& field)
    : TFieldViewer(field, "ImageEditor", "Image Editor"), FTitle(field.GetFieldName()), FImagePanel(new QWidget(this)),
      FImage(new TImage(FImagePanel))
{
    QPalette black;
    black.setColor(QPalette::Window, Qt::black);
    FImagePanel->setPalette(black);
    FImagePanel->setAutoFillBackground(true);
    FImage->SetStretch(true);
    FImage->setAttribute(Qt::WA_TransparentForMouseEvents);
    SetDataArea(*FImagePanel);
    CreateButtons();
    AddStatusPanel(FTitle);
    FStatusPanelSize = AddStatusPanel();
    FStatusPanelFormat = AddStatusPanel();
    FStatusPanelScale = AddStatusPanel();
    FImagePanel->installEventFilter(this);
    if (!GetReadOnly())
        FFile.OnChanged = {this, &TfrmImageView::ChangePicture};

    const bool isBlob = StorageClassOf(Source()) == TStorageClass::Blob;
    ShowPicture(TPicture::FromBytes(isBlob ? Source().toByteArray() : QByteArray()).value_or(TPicture()));
}

void TfrmImageView::CreateButtons()
{
    AddEditButton("Load", "Load image from file", [this] { Load(); });
    AddButton("Save", "Save image to file", [this] { Save(); });
    AddButton("Copy", "Copy image to clipboard", [this] { Copy(); });
    AddEditButton("Paste", "Paste image from clipboard", [this] { Paste(); });
    AddEditButton("Clear", "Clear text", [this] { ChangePicture({}); });
    AddButton("Open", "Open with external editor", [this] { OpenInDefaultProgram(FFile.Provide(Picture())); });
    AddButton("Open with...", "Open with...", [this] { OpenInChosenProgram(FFile.Provide(Picture())); });
    FOKButton = AddClosingButtons();
}

const TPicture& TfrmImageView::Picture() const
{
    return FImage->GetPicture();
}

QVariant TfrmImageView::GetValue() const
{
    return Picture().IsEmpty() ? QVariant() : Picture().GetBytes();
}

void TfrmImageView::Load()
{
    AskAndLoad(Localize("Load image from file"), Localize("Image files") +
                                                     " (*.BMP, *.JPG, *.JPEG, *.PNG, *.ICO, *.GIF, *.TIF)"
                                                     "|*.BMP;*.JPG;*.JPEG;*.PNG;*.ICO;*.GIF;*.TIF");
}

void TfrmImageView::LoadFromFile(const QString& fileName)
{
    const std::optional<TPicture> picture = TPicture::FromBytes(ReadFileBytes(fileName));
    if (!picture)
        throw Exception(Localize("%s is no picture, or a damaged one", fileName));
    ChangePicture(*picture);
}

void TfrmImageView::Save()
{
    if (Picture().GetFormat() == ifUnknown)
        return;
    // An outside program may change the picture while the dialog is open.
    const TPicture picture = Picture();
    const TPictureFileType type = FileTypeOf(picture.GetFormat());
    const std::shared_ptr<IOpenDialog> dialog = GetOpenDialog();
    dialog->SetIsSaveDialog(true);
    dialog->SetTitle(Localize("Save image to file"));
    dialog->SetFilter(Localize(type.Description) + Format(" (*.%s)|*.%s", type.Name, type.Name));
    dialog->SetDefaultExt(type.Extension());
    if (!dialog->Execute())
        return;
    QString fileName = dialog->GetFileName();
    // Programs go by the ending, so that of another kind of picture is exchanged.
    if (const QFileInfo chosen(fileName);
        QImageReader::supportedImageFormats().contains(chosen.suffix().toLower().toLatin1()))
        fileName = chosen.dir().filePath(chosen.completeBaseName() + type.Extension());
    if (MaySaveTo(fileName))
        WriteFileBytes(fileName, picture.GetFileBytes());
}

void TfrmImageView::Copy() const
{
    if (!Picture().IsEmpty())
        QGuiApplication::clipboard()->setImage(Picture().GetBitmap());
}

void TfrmImageView::Paste()
{
    if (const QImage bitmap = QGuiApplication::clipboard()->image(); !bitmap.isNull())
        ChangePicture(PictureOf(bitmap));
}

void TfrmImageView::ChangePicture(const TPicture& picture)
{
    FModified = true;
    ShowPicture(picture);
}

void TfrmImageView::ShowPicture(const TPicture& picture)
{
    const bool shows = !picture.IsEmpty();
    const QSize size = picture.GetBitmap().size();
    FImage->SetPicture(picture);
    FOKButton->setEnabled(FModified);
    ShowModified();
    SetCaption(shows ? Localize("Image Editor") + Format(": %s", FTitle) : FTitle);
    FStatusPanelSize->setText(shows ? Format("%dx%d", size.width(), size.height()) : QString());
    FStatusPanelFormat->setText(picture.GetFormat() == ifUnknown ? "" : FileTypeOf(picture.GetFormat()).Name);
    if (shows && !isMaximized())
        FitWindow();
    PlacePicture();
}

/// A large picture is shown at a whole fraction of its size.
void TfrmImageView::FitWindow()
{
    constexpr double ShareOfScreen = 0.7;
    const QSizeF picture = Picture().GetBitmap().size();
    const QSizeF room = QSizeF(screen()->size()) * ShareOfScreen;
    const double divisor =
        std::round(std::max({picture.height() / room.height(), picture.width() / room.width(), 1.0}));
    QRect place({}, SizeAround((picture / divisor).toSize()).expandedTo(minimumSize()));
    place.moveCenter(geometry().center());
    place = MovedInto(place, UsableArea(*screen()));
    if (isVisible())
        setGeometry(place);
    else
        resize(place.size());
}

void TfrmImageView::PlacePicture()
{
    const QSize picture = Picture().GetBitmap().size();
    const QSize panel = FImagePanel->size();
    FImage->setVisible(!picture.isEmpty());
    if (picture.isEmpty())
        return FStatusPanelScale->clear();
    QRect place({}, picture.scaled(panel, Qt::KeepAspectRatio));
    place.moveCenter(FImagePanel->rect().center());
    FImage->setGeometry(place);
    const int percent = std::min(panel.width() * 100 / picture.width(), panel.height() * 100 / picture.height());
    FStatusPanelScale->setText(Format("%d%%", percent));
}

bool TfrmImageView::eventFilter(QObject* watched, QEvent* event)
{
    if (watched == FImagePanel && event->type() == QEvent::Resize)
        Guard([this] { PlacePicture(); });
    if (watched == FImagePanel && event->type() == QEvent::MouseButtonDblClick)
        setWindowState(windowState() ^ Qt::WindowMaximized);
    return TFieldViewer::eventFilter(watched, event);
}
