#include "platform/system/Files.h"

#include "platform/rtl/Streams.h"
#include "platform/system/SystemError.h"

#include <QFile>
#include <QScopeGuard>

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <sys/statvfs.h>
#include <unistd.h>
#include <utility>

TFileHandle::TFileHandle(TFileHandle&& other) noexcept : FDescriptor(std::exchange(other.FDescriptor, -1)) {}

TFileHandle::~TFileHandle()
{
    if (IsOpen())
        close(FDescriptor);
}

void CreateFileForGroup(const QString& fileName)
{
    if (QFile::exists(fileName))
        return;
    const QByteArray name = QFile::encodeName(fileName);
    QByteArray draft = name + ".XXXXXX";
    // Closed before it gets its name: closing drops the record locks that any of our threads has on a file.
    if (!TFileHandle(mkostemp(draft.data(), O_CLOEXEC)).IsOpen())
        RaiseLastSystemError("create " + fileName);
    const auto removeDraft = qScopeGuard([&] { unlink(draft.constData()); });
    if (chmod(draft.constData(), S_IRUSR | S_IWUSR | S_IRGRP | S_IWGRP) != 0)
        RaiseLastSystemError("create " + fileName);
    if (renameat2(AT_FDCWD, draft.constData(), AT_FDCWD, name.constData(), RENAME_NOREPLACE) == 0 || errno == EEXIST)
        return;
    // Not every file system can rename without replacing.
    if (link(draft.constData(), name.constData()) != 0 && errno != EEXIST)
        RaiseLastSystemError("create " + fileName);
}

void CopyUntrustedFile(const QString& from, const QString& to)
{
    // Without blocking, because opening a named pipe would wait for its writer.
    const TFileHandle handle(open(QFile::encodeName(from).constData(), O_RDONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC));
    struct stat status = {};
    if (!handle.IsOpen() || fstat(handle.Get(), &status) != 0)
        RaiseLastSystemError("open " + from);
    QFile source;
    if (!S_ISREG(status.st_mode) || status.st_nlink != 1 || !source.open(handle.Get(), QIODevice::ReadOnly))
        throw ESystemError(from + " is not a regular file");

    QFile target(to);
    OpenFile(target, QIODevice::WriteOnly | QIODevice::NewOnly | QIODevice::Unbuffered);
    constexpr qint64 piece = 1024 * 1024;
    for (qint64 rest = status.st_size; rest > 0; rest -= piece)
        WriteBuffer(target, ReadBuffer(source, std::min(rest, piece)));
}

TFileLock TFileLock::Acquire(const QString& fileName)
{
    return Lock(fileName, LOCK_EX).value();
}

std::optional<TFileLock> TFileLock::TryAcquire(const QString& fileName)
{
    return Lock(fileName, LOCK_EX | LOCK_NB);
}

std::optional<TFileLock> TFileLock::Lock(const QString& fileName, int operation)
{
    CreateFileForGroup(fileName);
    TFileHandle file(open(QFile::encodeName(fileName).constData(), O_RDONLY | O_CLOEXEC));
    if (!file.IsOpen())
        RaiseLastSystemError("open " + fileName);
    while (flock(file.Get(), operation) != 0) {
        if (errno == EWOULDBLOCK)
            return std::nullopt;
        if (errno != EINTR)
            RaiseLastSystemError("lock " + fileName);
    }
    return TFileLock(std::move(file));
}

TDiskSpace DiskSpace(const QString& path)
{
    struct statvfs disk = {};
    if (statvfs(QFile::encodeName(path).constData(), &disk) != 0)
        RaiseLastSystemError("read the free space of " + path);
    return {static_cast<qint64>(disk.f_bavail * disk.f_frsize), static_cast<qint64>(disk.f_blocks * disk.f_frsize)};
}
