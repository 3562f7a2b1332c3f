#include "platform/system/SharedFiles.h"

#include "platform/rtl/Streams.h"
#include "platform/system/SystemError.h"

#include <QDir>
#include <QTemporaryFile>

#include <cstdio>
#include <sys/stat.h>
#include <sys/xattr.h>
#include <unistd.h>

namespace {

constexpr auto SameOwner = static_cast<uid_t>(-1);

struct stat StatusOf(const QString& path)
{
    struct stat status {};
    if (stat(QFile::encodeName(path).constData(), &status) != 0)
        RaiseLastSystemError("look at " + path);
    return status;
}

} // namespace

void ReplaceSharedFile(const QString& fileName, QByteArrayView bytes)
{
    const QString target = QFileInfo(fileName).canonicalFilePath();
    if (target.isEmpty())
        return WriteFileBytes(fileName, bytes, PrivateToGroup);

    const struct stat former = StatusOf(target);
    QTemporaryFile draft(target);
    OpenFile(draft, QIODevice::ReadWrite);
    WriteBuffer(draft, bytes);
    // Only root can hand the file back to its owner.
    const uid_t owner = geteuid() == 0 ? former.st_uid : SameOwner;
    if (!draft.flush() || fchown(draft.handle(), owner, former.st_gid) != 0 ||
        fchmod(draft.handle(), former.st_mode & (S_IRWXU | S_IRWXG)) != 0 || fsync(draft.handle()) != 0 ||
        std::rename(QFile::encodeName(draft.fileName()).constData(), QFile::encodeName(target).constData()) != 0)
        RaiseLastSystemError("replace " + fileName);
    draft.setAutoRemove(false);
}

void CreateSharedFolder(const QString& path, const QString& model)
{
    const QFileInfo folder(QDir::cleanPath(QDir(path).absolutePath()));
    if (folder.isDir())
        return;
    CreateSharedFolder(folder.path(), model);
    const gid_t group = StatusOf(model).st_gid;
    const QByteArray name = QFile::encodeName(folder.filePath());
    if (mkdir(name.constData(), S_IRWXU) != 0 || chown(name.constData(), SameOwner, group) != 0)
        RaiseLastSystemError("create the folder " + folder.filePath());
    // Access lists that the folder above hands down may keep the group out, and let others in. Not every file system
    // knows them.
    for (const char* list : {"system.posix_acl_access", "system.posix_acl_default"})
        removexattr(name.constData(), list);
    if (chmod(name.constData(), S_ISGID | S_IRWXU | S_IRWXG) != 0)
        RaiseLastSystemError("create the folder " + folder.filePath());
}
