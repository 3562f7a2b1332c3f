#include "erp/tools/setwell/backups/LocalBrowser.h"

#include "erp/foundation/Paths.h"
#include "erp/tools/common/Dialogs.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/PendingFile.h"
#include "platform/rtl/Text.h"
#include "platform/ui/Pictures.h"

#include <QAbstractButton>
#include <QAction>
#include <QBoxLayout>
#include <QListWidget>
#include <QStorageInfo>

namespace {

constexpr int OpensRole = Qt::UserRole;

QStringList ListarDiscos()
{
    static const QByteArrayList opticalOrVirtual = {"iso9660", "udf", "tmpfs", "devtmpfs", "squashfs", "efivarfs"};
    QStringList roots = {"/"};
    for (const QStorageInfo& volume : QStorageInfo::mountedVolumes()) {
        if (volume.bytesTotal() > 0 && !opticalOrVirtual.contains(volume.fileSystemType()) &&
            QFileInfo(volume.rootPath()).isDir())
            roots << volume.rootPath();
    }
    roots.removeDuplicates();
    roots.sort();
    return roots;
}

} // namespace

TLocalBrowser::TLocalBrowser() : FList(new QListWidget)
{
    setLayout(Column({Row({NewPictureButton("pngHome", "Ver Discos Locais", [this] { ListarPasta({}); }),
                           NewPictureButton("pngUp", "Voltar", [this] { GoUp(); }), "Diretório Local", FPath}),
                      FList}));
    layout()->setContentsMargins({});
    FList->setSelectionMode(QAbstractItemView::ExtendedSelection);
    FList->setContextMenuPolicy(Qt::ActionsContextMenu);
    ConnectGuarded(FList->addAction("Refresh"), &QAction::triggered, this, [this] { AtualizarLocal(); });
    ConnectGuarded(FList->addAction("Create Folder"), &QAction::triggered, this, [this] { CreateFolder(); });
    ConnectGuarded(FPath, &QLineEdit::returnPressed, this, [this] { OpenTypedPath(); });
    ConnectGuarded(FList, &QListWidget::itemActivated, this, [this](const QListWidgetItem* item) {
        if (const QString folder = item->data(OpensRole).toString(); !folder.isEmpty())
            ListarPasta(folder);
    });
}

void TLocalBrowser::ListarPasta(const QString& folder)
{
    FLocalPath = folder.isEmpty() ? QString() : JoinPath(QDir::cleanPath(QDir(folder).absolutePath()), {});
    FPath->setText(FLocalPath);
    FList->clear();
    if (FLocalPath.isEmpty()) {
        for (const QString& root : ListarDiscos())
            AddItem(root, "pngDrive", root);
        return;
    }
    const QDir::SortFlags order = QDir::DirsFirst | QDir::Name | QDir::IgnoreCase;
    for (const QFileInfo& entry : QDir(FLocalPath).entryInfoList(QDir::AllEntries | QDir::NoDotAndDotDot, order)) {
        if (!entry.isDir())
            AddItem(entry.fileName(), "pngFile");
        else if (!SameText(entry.fileName(), "$Recycle.Bin"))
            AddItem(entry.fileName(), "pngFolder", entry.filePath());
    }
}

void TLocalBrowser::AddItem(const QString& name, const QString& picture, const QString& opens)
{
    (new QListWidgetItem(FindPicture(picture), name, FList))->setData(OpensRole, opens);
}

void TLocalBrowser::OpenTypedPath()
{
    if (const QString typed = NativePath(FPath->text()); typed.isEmpty() || QFileInfo(typed).isDir())
        ListarPasta(typed);
}

void TLocalBrowser::GoUp()
{
    if (!FLocalPath.isEmpty())
        ListarPasta(FLocalPath == "/" ? QString() : FLocalPath + "..");
}

void TLocalBrowser::CreateFolder()
{
    if (FLocalPath.isEmpty())
        return Inform("Abra primeiro um disco ou uma pasta.");
    const QString name = AskText("Name Folder", "Folder").value_or(QString()).trimmed();
    if (name.isEmpty())
        return;
    ::CreateFolder(FLocalPath + name);
    ListarPasta(FLocalPath + name);
}
