#include "platform/rtl/SharedFile.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"

#include <QDir>
#include <QMutex>
#include <QTimer>

#include <algorithm>
#include <utility>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

QList<int> DescriptorsOf(const struct stat& file)
{
    QList<int> descriptors;
    for (const QString& name : QDir("/proc/self/fd").entryList(QDir::Files)) {
        struct stat open = {};
        if (fstat(name.toInt(), &open) == 0 && open.st_dev == file.st_dev && open.st_ino == file.st_ino)
            descriptors.append(name.toInt());
    }
    return descriptors;
}

/// The descriptors that nobody reads through at present, but that cannot be closed yet.
class TIdleDescriptors {
public:
    /// -1 if the file can't be opened.
    int Take(const QString& fileName)
    {
        const QMutexLocker lock(&FMutex);
        for (const int descriptor : GetOpenDescriptors(fileName)) {
            if (FDescriptors.removeOne(descriptor)) {
                lseek(descriptor, 0, SEEK_SET);
                return descriptor;
            }
        }
        return ::open(QFile::encodeName(fileName).constData(), O_RDONLY | O_CLOEXEC);
    }

    void Return(int descriptor)
    {
        const QMutexLocker lock(&FMutex);
        FDescriptors.append(descriptor);
        CloseUnneeded();
    }

private:
    /// Looks again until none is left, because SQLite does not tell when it closes a file. That happens on the main
    /// thread, which opens the databases: none can get its locks between the look and the closing.
    void CloseUnneeded()
    {
        const auto isLast = [this](int idle) {
            struct stat file = {};
            fstat(idle, &file);
            return std::ranges::all_of(DescriptorsOf(file), [this](int each) { return FDescriptors.contains(each); });
        };
        for (const int idle : QList(FDescriptors)) {
            if (isLast(idle)) {
                ::close(idle);
                FDescriptors.removeOne(idle);
            }
        }
        if (!FDescriptors.isEmpty() && !std::exchange(FLooksAgain, true))
            MainThread::Post([this] { QTimer::singleShot(1s, [this] { Guard([this] { LookAgain(); }); }); });
    }

    void LookAgain()
    {
        const QMutexLocker lock(&FMutex);
        FLooksAgain = false;
        CloseUnneeded();
    }

    QMutex FMutex;
    QList<int> FDescriptors;
    bool FLooksAgain = false;
};

TIdleDescriptors& IdleDescriptors()
{
    static TIdleDescriptors descriptors;
    return descriptors;
}

} // namespace

QList<int> GetOpenDescriptors(const QString& fileName)
{
    struct stat file = {};
    return stat(QFile::encodeName(fileName).constData(), &file) == 0 ? DescriptorsOf(file) : QList<int>();
}

TSharedFile::~TSharedFile()
{
    TSharedFile::close();
}

bool TSharedFile::open(OpenMode mode)
{
    if (isOpen() || mode.testFlag(WriteOnly) || GetOpenDescriptors(fileName()).isEmpty())
        return QFile::open(mode);
    FName = fileName();
    FDescriptor = IdleDescriptors().Take(FName);
    return FDescriptor < 0 ? QFile::open(mode) : QFile::open(FDescriptor, mode, DontCloseHandle);
}

void TSharedFile::close()
{
    QFile::close();
    if (FDescriptor < 0)
        return;
    setFileName(FName);
    IdleDescriptors().Return(std::exchange(FDescriptor, -1));
}

/// Qt forgets the name of a file that it opens by its descriptor.
QString TSharedFile::fileName() const
{
    return FDescriptor < 0 ? QFile::fileName() : FName;
}
