#include "platform/ui/FileDialog.h"

#include <QAbstractItemView>
#include <QChildEvent>
#include <QCompleter>
#include <QCoreApplication>
#include <QFileIconProvider>
#include <QFileSystemModel>
#include <QLineEdit>
#include <QListView>
#include <QMimeDatabase>

#include <chrono>
#include <future>
#include <thread>

namespace {

/// Tells the kind of a file by its name alone. The model asks from a thread of its own.
class TIconsByName : public QFileIconProvider {
public:
    using QFileIconProvider::icon;

    QIcon icon(const QFileInfo& file) const override
    {
        if (file.isDir())
            return QFileIconProvider::icon(file);
        const QMimeType kind = KindOf(file);
        const QIcon known = QIcon::fromTheme(kind.iconName(), QIcon::fromTheme(kind.genericIconName()));
        return known.isNull() ? icon(File) : known;
    }

    QString type(const QFileInfo& file) const override
    {
        if (!file.isFile())
            return QFileIconProvider::type(file);
        const QMimeType kind = KindOf(file);
        return kind.comment().isEmpty() ? kind.name() : kind.comment();
    }

private:
    static QMimeType KindOf(const QFileInfo& file)
    {
        return QMimeDatabase().mimeTypeForFile(file, QMimeDatabase::MatchExtension);
    }
};

using TLook = QStringList(const QString& folder);

/// All that `look` finds in those folders that answer at once. A folder of a silent server keeps whoever looks at it
/// waiting, and meanwhile also whoever lists the folder above it. So each look has a thread of its own, which nobody
/// joins.
QStringList LookAtEach(const QStringList& folders, TLook* look)
{
    constexpr std::chrono::milliseconds Patience(500);
    std::vector<std::future<QStringList>> answers;
    for (const QString& folder : folders) {
        std::packaged_task<QStringList()> task([folder, look] { return look(folder); });
        answers.push_back(task.get_future());
        std::thread(std::move(task)).detach();
    }
    const auto end = std::chrono::steady_clock::now() + Patience;
    QStringList found;
    for (std::future<QStringList>& answer : answers) {
        if (answer.wait_until(end) == std::future_status::ready)
            found += answer.get();
    }
    return found;
}

/// The folder itself, if it can be read.
QStringList ReadableFolder(const QString& folder)
{
    const QFileInfo file(folder);
    return file.isDir() && file.isReadable() ? QStringList(folder) : QStringList();
}

QStringList ListFolder(const QString& folder)
{
    // With any other filter Qt would look at each entry.
    const auto all = QDir::AllEntries | QDir::Hidden | QDir::System | QDir::NoDotAndDotDot;
    QStringList entries;
    for (const QString& name : QDir(folder).entryList(all))
        entries.append(QDir::cleanPath(folder + u'/' + name));
    return entries;
}

/// The memory sticks, disks and network folders that the desktop has mounted for its user.
QStringList MountedFolders()
{
    const QString user = qEnvironmentVariable("USER");
    const QStringList parents{"/media/" + user, "/run/media/" + user,
                              qEnvironmentVariable("XDG_RUNTIME_DIR") + "/gvfs"};
    return LookAtEach(LookAtEach(parents, ListFolder), ReadableFolder);
}

} // namespace

/// Lives while Qt's constructor runs, which already lists the last folder, or would have the desktop's dialog do so.
class TFileDialog::TPreparation : public QObject {
public:
    TPreparation()
    {
        QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs);
        QCoreApplication::instance()->installEventFilter(this);
    }

    ~TPreparation() override { QCoreApplication::setAttribute(Qt::AA_DontUseNativeDialogs, FHadNoNativeDialogs); }

protected:
    /// The dialog's model is complete, and has listed nothing, when the first control follows it.
    bool eventFilter(QObject* watched, QEvent* event) override
    {
        static TIconsByName& icons = *new TIconsByName; // used by the models' threads until the very end
        if (event->type() == QEvent::ChildAdded) {
            if (auto* files = watched->findChild<QFileSystemModel*>({}, Qt::FindDirectChildrenOnly))
                files->setIconProvider(&icons);
        }
        return false;
    }

private:
    const bool FHadNoNativeDialogs = QCoreApplication::testAttribute(Qt::AA_DontUseNativeDialogs);
};

TFileDialog::TFileDialog(const QString& title, const QString& folder)
    : TFileDialog(title, LookAtEach({folder, FLastFolder}, ReadableFolder).value(0), TPreparation())
{}

TFileDialog::TFileDialog(const QString& title, const QString& folder, const TPreparation&)
    : QFileDialog(nullptr, title, folder)
{
    setOption(DontUseNativeDialog);
    auto* name = findChild<QLineEdit*>("fileNameEdit");
    // A real popup takes the keyboard for itself: accents and words that are being composed would be lost.
    name->completer()->popup()->setParent(this, Qt::ToolTip);
    name->installEventFilter(this);

    const QList<QUrl> places = sidebarUrls();
    for (const QString& folder : MountedFolders()) {
        if (const auto place = QUrl::fromLocalFile(folder); !places.contains(place))
            FMountedFolders.append(place);
    }
    setSidebarUrls(places + FMountedFolders);
    // Network folders have long names, which differ at their ends. Half of the dialog is left to the files.
    auto* sidebar = findChild<QListView*>("sidebar");
    sidebar->setTextElideMode(Qt::ElideMiddle);
    sidebar->setMinimumWidth(
        std::min(sidebar->sizeHintForColumn(0) + 2 * sidebar->frameWidth(), sizeHint().width() / 2));
}

TFileDialog::~TFileDialog()
{
    setHistory(history()); // the current folder counts as a recent place only while it is shown
    // Qt remembers the folder and the places, and the next dialog would look for them however long that takes.
    FLastFolder = directory().path();
    setDirectory(QDir::homePath());
    QList<QUrl> places = sidebarUrls();
    places.removeIf([this](const QUrl& place) { return FMountedFolders.contains(place); });
    setSidebarUrls(places);
}

bool TFileDialog::eventFilter(QObject* watched, QEvent* event)
{
    QWidget* suggestions = static_cast<QLineEdit*>(watched)->completer()->popup();
    if (suggestions->isVisible() && event->type() == QEvent::FocusOut)
        suggestions->hide();
    if (!suggestions->isVisible() || event->type() != QEvent::KeyPress)
        return QFileDialog::eventFilter(watched, event);
    // The completer waits for keys there, and hands on to the field what it doesn't need.
    QCoreApplication::sendEvent(suggestions, event);
    event->accept();
    return true;
}
