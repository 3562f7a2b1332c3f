#include "platform/rtl/PendingFile.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Streams.h"

#include <QFileInfo>
#include <QScopeGuard>

#include <cerrno>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

namespace {

[[noreturn]] void RaiseFileError(const char* operation, const QString& path)
{
    const QString cause = qt_error_string(errno);
    throw EStreamError(QString("Cannot %1 file \"%2\". %3").arg(operation, path, cause));
}

bool StillNames(const QByteArray& path, int descriptor)
{
    struct stat named {};
    struct stat opened {};
    return stat(path.constData(), &named) == 0 && fstat(descriptor, &opened) == 0 && named.st_ino == opened.st_ino;
}

} // namespace

TPendingFile::TPendingFile(const QString& target, const QString& purpose) : FTarget(target)
{
    const QString stem = QFileInfo(target).path() + "/." + purpose + '-';
    for (int writer = 0; !Claim(stem + QString::number(writer) + ".partial"); ++writer) {
    }
}

TPendingFile::~TPendingFile()
{
    if (FFile.isOpen())
        FFile.remove();
    if (FLock >= 0)
        close(FLock);
}

bool TPendingFile::Claim(const QString& path)
{
    constexpr mode_t AsTheUmaskAllows = 0666;
    const QByteArray name = QFile::encodeName(path);
    const int descriptor = open(name.constData(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, AsTheUmaskAllows);
    if (descriptor < 0)
        RaiseFileError("create", FTarget);
    auto closer = qScopeGuard([descriptor] { close(descriptor); });

    if (flock(descriptor, LOCK_EX | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK)
            RaiseFileError("lock", path);
        return false;
    }
    // The lock's last holder may have given the file its final name since we opened it.
    if (!StillNames(name, descriptor))
        return false;
    FFile.setFileName(path);
    OpenFile(FFile, QIODevice::ReadWrite | QIODevice::Unbuffered);
    // A Windows share takes writes only through the descriptor that holds the lock. A QFile opened on that
    // descriptor would not know its name, which the messages of failed writes need.
    if (dup3(descriptor, FFile.handle(), O_CLOEXEC) < 0 || ftruncate(descriptor, 0) != 0)
        RaiseFileError("create", FTarget);
    closer.dismiss();
    FLock = descriptor;
    return true;
}

void TPendingFile::Write(QByteArrayView bytes)
{
    WriteBuffer(FFile, bytes);
}

void TPendingFile::Append(QFile& source)
{
    CopyFileBytes(source, FFile, source.size() - source.pos());
}

void TPendingFile::WriteAt(qint64 position, QByteArrayView bytes) const
{
    while (!bytes.isEmpty()) {
        const ssize_t written = pwrite(FLock, bytes.data(), bytes.size(), position);
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            RaiseFileError("write", FTarget);
        bytes = bytes.sliced(written);
        position += written;
    }
}

void TPendingFile::Flush() const
{
    if (fsync(FLock) != 0)
        RaiseFileError("write", FTarget);
}

void TPendingFile::Commit()
{
    Flush();
    if (std::rename(QFile::encodeName(FFile.fileName()).constData(), QFile::encodeName(FTarget).constData()) != 0)
        RaiseFileError("replace", FTarget);
    FFile.close();
    close(std::exchange(FLock, -1));
    FlushToDisk(QFileInfo(FTarget).path());
}

void CopyFileBytes(QFile& source, QFile& target, qint64 size)
{
    constexpr qint64 BlockSize = 256 * 1024;
    const qint64 start = target.pos();
    for (qint64 left = size; left > 0; left -= BlockSize)
        WriteBuffer(target, ReadBuffer(source, std::min(left, BlockSize)));
    // Only a hint, which shortens the wait in a later flush; that flush reports any failure.
    sync_file_range(target.handle(), start, size, SYNC_FILE_RANGE_WRITE);
}

void FlushToDisk(const QString& path)
{
    const int descriptor = open(QFile::encodeName(path).constData(), O_RDONLY | O_CLOEXEC);
    if (descriptor < 0)
        RaiseFileError("open", path);
    const auto closer = qScopeGuard([descriptor] { close(descriptor); });
    // Some network file systems cannot flush a folder, and say so with EINVAL.
    if (fsync(descriptor) != 0 && errno != EINVAL)
        RaiseFileError("write", path);
}

void CreateFolder(const QString& path)
{
    std::error_code error;
    std::filesystem::create_directories(QFile::encodeName(path).toStdString(), error);
    if (error)
        throw EStreamError(QString("Failed to make directories: %1 (%2)").arg(QString::number(error.value()), path));
}
