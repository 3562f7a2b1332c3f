#include "lumbra/core/files/ChangeWatch.h"

#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"

#include <QDir>
#include <QHash>

#include <fcntl.h>
#include <sys/inotify.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

constexpr quint32 NameEvents = IN_CREATE | IN_DELETE | IN_MOVE;

[[noreturn]] void FailToWatch(const QString& what)
{
    throw EStreamError(Format("Cannot watch %s: %s", what, qt_error_string()));
}

/// The events for changes of an entry's content and attributes.
quint32 ContentEvents(TZentFileNotifyOptions options)
{
    quint32 mask = 0;
    if (options & (foNotifySize | foNotifyLastWrite))
        mask |= IN_MODIFY;
    if (options & (foNotifyAttributes | foNotifyCreation | foNotifySecurity))
        mask |= IN_ATTRIB;
    if (options & foNotifyLastAccess)
        mask |= IN_ACCESS;
    return mask;
}

class TFolderWatch final : public TChangeWatch {
public:
    TFolderWatch(QString folder, TWatchDepth depth, TZentFileNotifyOptions options, std::function<void()> onChange)
        : TChangeWatch(std::move(onChange)), FRoot(std::move(folder)), FDepth(depth), FOptions(options)
    {
        AddTree(FRoot);
    }

private:
    bool Matters(const TEvent& event) override
    {
        if (event.Mask & IN_Q_OVERFLOW) {
            AddSubfolder(FRoot);
            return true;
        }
        if (event.Mask & IN_IGNORED)
            FFolders.remove(event.Watch);
        if (!FFolders.contains(event.Watch))
            return false;
        if (!(event.Mask & NameEvents))
            return event.Mask & ContentEvents(FOptions);
        const bool isFolder = event.Mask & IN_ISDIR;
        if (isFolder && FDepth == TWatchDepth::Subtree)
            FollowSubfolder(FFolders[event.Watch] + u'/' + event.Name, event.Mask);
        return FOptions.testFlag(isFolder ? foNotifyDirname : foNotifyFilename);
    }

    void FollowSubfolder(const QString& folder, quint32 mask)
    {
        if (mask & (IN_CREATE | IN_MOVED_TO))
            AddSubfolder(folder);
        else if (mask & IN_MOVED_FROM)
            RemoveTree(folder);
    }

    /// The watch comes before the listing, so that a subfolder made in between is not missed.
    void AddTree(const QString& folder)
    {
        FFolders.insert(AddWatch(folder, NameEvents | ContentEvents(FOptions)), folder);
        if (FDepth == TWatchDepth::Folder)
            return;
        const auto subfolders = QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot | QDir::NoSymLinks;
        for (const QString& name : QDir(folder).entryList(subfolders, QDir::NoSort))
            AddSubfolder(folder + u'/' + name);
    }

    /// One that is closed to the user, or gone again, doesn't end the watch over the others.
    void AddSubfolder(const QString& folder)
    {
        try {
            AddTree(folder);
        } catch (const EStreamError&) {
            TLogging::LogFailure("TFolderWatch.AddSubfolder", std::current_exception());
        }
    }

    void RemoveTree(const QString& folder)
    {
        FFolders.removeIf([&](const auto& entry) {
            const bool inside = entry.value() == folder || entry.value().startsWith(folder + u'/');
            if (inside)
                RemoveWatch(entry.key());
            return inside;
        });
    }

    const QString FRoot;
    const TWatchDepth FDepth;
    const TZentFileNotifyOptions FOptions;
    QHash<int, QString> FFolders;
};

/// What the options care about of a file; all else stays zero.
struct TFileSnapshot {
    using TTimestamp = std::pair<qint64, quint32>;

    /// Zero while there is no file.
    quint64 Inode = 0;
    quint64 Size = 0;
    quint16 Mode = 0;
    TTimestamp LastWrite;
    TTimestamp LastAccess;
    TTimestamp Creation;

    bool operator==(const TFileSnapshot&) const = default;
};

TFileSnapshot TakeSnapshot(const QString& fileName, TZentFileNotifyOptions options)
{
    struct statx status {};
    if (statx(AT_FDCWD, QFile::encodeName(fileName).constData(), 0, STATX_BASIC_STATS | STATX_BTIME, &status) != 0)
        return {};
    const auto timeIf = [options](TZentFileNotifyOption option, const statx_timestamp& time) {
        return options & option ? TFileSnapshot::TTimestamp(time.tv_sec, time.tv_nsec) : TFileSnapshot::TTimestamp();
    };
    return {.Inode = status.stx_ino,
            .Size = options & foNotifySize ? status.stx_size : 0,
            .Mode = options & foNotifyAttributes ? status.stx_mode : quint16(),
            .LastWrite = timeIf(foNotifyLastWrite, status.stx_mtime),
            .LastAccess = timeIf(foNotifyLastAccess, status.stx_atime),
            .Creation = timeIf(foNotifyCreation, status.stx_btime)};
}

/// Watches the file's folder, because a watch on the file itself ends when the file is replaced.
class TFileWatch final : public TChangeWatch {
public:
    TFileWatch(const QFileInfo& file, TZentFileNotifyOptions options, std::function<void()> onChange)
        : TChangeWatch(std::move(onChange)), FPath(file.absoluteFilePath()), FName(file.fileName()), FOptions(options)
    {
        AddWatch(file.absolutePath(), NameEvents | IN_ATTRIB | ContentEvents(options));
        FSnapshot = TakeSnapshot(FPath, options);
    }

private:
    bool Matters(const TEvent& event) override
    {
        if (event.Name != FName && !(event.Mask & IN_Q_OVERFLOW))
            return false;
        const TFileSnapshot fresh = TakeSnapshot(FPath, FOptions);
        const bool differs = std::exchange(FSnapshot, fresh) != fresh;
        // File times advance in steps of milliseconds: two writes may well carry the same one.
        return differs || ((event.Mask & IN_MODIFY) && FOptions.testFlag(foNotifyLastWrite));
    }

    const QString FPath;
    const QString FName;
    const TZentFileNotifyOptions FOptions;
    TFileSnapshot FSnapshot;
};

} // namespace

TChangeWatch::TChangeWatch(std::function<void()> onChange)
    : FDescriptor(inotify_init1(IN_NONBLOCK | IN_CLOEXEC)), FOnChange(std::move(onChange))
{
    if (FDescriptor < 0)
        FailToWatch("for changes");
    QObject::connect(&FNotifier, &QSocketNotifier::activated, [this] { Guard([this] { ReadEvents(); }); });
    FNotifier.setSocket(FDescriptor);
    FNotifier.setEnabled(true);
}

TChangeWatch::~TChangeWatch()
{
    FNotifier.setEnabled(false);
    close(FDescriptor);
}

int TChangeWatch::AddWatch(const QString& folder, quint32 mask)
{
    const int watch = inotify_add_watch(FDescriptor, QFile::encodeName(folder).constData(), mask | IN_ONLYDIR);
    if (watch < 0)
        FailToWatch(folder);
    return watch;
}

void TChangeWatch::RemoveWatch(int watch)
{
    inotify_rm_watch(FDescriptor, watch);
}

void TChangeWatch::ReadEvents()
{
    // One read only: a folder that never rests must not keep the thread from its other work.
    alignas(inotify_event) char buffer[64 * 1024];
    const ssize_t size = read(FDescriptor, buffer, sizeof buffer);
    bool changed = false;
    for (ssize_t offset = 0; offset < size;) {
        const auto* event = reinterpret_cast<const inotify_event*>(buffer + offset);
        changed |= Matters({event->wd, event->mask, event->len > 0 ? QFile::decodeName(event->name) : QString()});
        offset += ssize_t(sizeof(inotify_event) + event->len);
    }
    if (changed)
        FOnChange();
}

std::unique_ptr<TChangeWatch> WatchFolder(const QString& folder, TWatchDepth depth, TZentFileNotifyOptions options,
                                          std::function<void()> onChange)
{
    return std::make_unique<TFolderWatch>(folder, depth, options, std::move(onChange));
}

std::unique_ptr<TChangeWatch> WatchFile(const QString& fileName, TZentFileNotifyOptions options,
                                        std::function<void()> onChange)
{
    // Writes through a link are reported in the folder where the file really lies.
    const QString realName = QFileInfo(fileName).canonicalFilePath();
    return std::make_unique<TFileWatch>(QFileInfo(realName.isEmpty() ? fileName : realName), options,
                                        std::move(onChange));
}
