#include "erp/tools/setwell/stations/ClosedFolders.h"

#include "erp/foundation/Paths.h"
#include "platform/system/SystemError.h"

#include <QDir>

#include <array>
#include <memory>
#include <optional>

#include <acl/libacl.h>
#include <grp.h>
#include <pwd.h>
#include <sys/acl.h>
#include <sys/stat.h>

namespace {

constexpr int Enter = ACL_EXECUTE;
constexpr int Work = ACL_READ | ACL_WRITE | ACL_EXECUTE;

using TMemory = std::unique_ptr<void, int (*)(void*)>;

struct TAccount {
    uid_t User;
    QList<gid_t> Groups;
};

TAccount OwnerOf(const QString& folder)
{
    const QFileInfo info(folder);
    TAccount owner{info.ownerId(), {info.groupId()}};
    if (const passwd* account = getpwuid(owner.User)) {
        int count = 0;
        getgrouplist(account->pw_name, account->pw_gid, nullptr, &count);
        owner.Groups.resize(count);
        getgrouplist(account->pw_name, account->pw_gid, owner.Groups.data(), &count);
    }
    return owner;
}

bool Grants(acl_entry_t entry, int wanted)
{
    acl_permset_t rights = nullptr;
    acl_get_permset(entry, &rights);
    return std::ranges::all_of(std::array{ACL_READ, ACL_WRITE, ACL_EXECUTE},
                               [&](int right) { return (wanted & right) == 0 || acl_get_perm(rights, right) == 1; });
}

/// The account or group that the entry names.
id_t NamedIn(acl_entry_t entry)
{
    return *static_cast<id_t*>(TMemory(acl_get_qualifier(entry), acl_free).get());
}

/// As the kernel decides it: the owner's entry counts before a named account's, that before the groups', of which any
/// will do, and the mask limits all but the owner's and everybody's.
bool May(const TAccount& account, int wanted, const QString& folder)
{
    if (account.User == 0)
        return true;
    const QByteArray name = QFile::encodeName(folder);
    struct stat status {};
    if (stat(name.constData(), &status) != 0)
        RaiseLastSystemError("look at " + folder);
    acl_t list = acl_get_file(name.constData(), ACL_TYPE_ACCESS);
    // The file systems of memory sticks know no lists.
    if (!list && errno == ENOTSUP)
        list = acl_from_mode(status.st_mode);
    if (!list)
        RaiseLastSystemError("read the access list of " + folder);
    const TMemory memory(list, acl_free);

    std::optional<bool> asOwner, asNamed, asMember;
    bool asAnybody = false, withinMask = true;
    acl_entry_t entry = nullptr;
    for (int which = ACL_FIRST_ENTRY; acl_get_entry(list, which, &entry) == 1; which = ACL_NEXT_ENTRY) {
        acl_tag_t tag = ACL_UNDEFINED_TAG;
        acl_get_tag_type(entry, &tag);
        const bool grants = Grants(entry, wanted);
        if (tag == ACL_USER_OBJ && status.st_uid == account.User)
            asOwner = grants;
        else if (tag == ACL_USER && NamedIn(entry) == account.User)
            asNamed = grants;
        else if ((tag == ACL_GROUP_OBJ && account.Groups.contains(status.st_gid)) ||
                 (tag == ACL_GROUP && account.Groups.contains(NamedIn(entry))))
            asMember = grants || asMember.value_or(false);
        else if (tag == ACL_MASK)
            withinMask = grants;
        else if (tag == ACL_OTHER)
            asAnybody = grants;
    }
    if (asOwner)
        return *asOwner;
    if (asNamed || asMember)
        return withinMask && asNamed.value_or(asMember.value_or(false));
    return asAnybody;
}

QString ClosedFolder(const TAccount& account, int wanted, const QFileInfo& folder)
{
    const QFileInfo above(folder.path());
    if (!folder.isRoot()) {
        if (const QString closed = ClosedFolder(account, Enter, above); !closed.isEmpty())
            return closed;
    }
    if (!folder.exists())
        return above.exists() && !above.isWritable() ? above.filePath() : QString();
    if (folder.isSymLink())
        return ClosedFolder(account, wanted, QFileInfo(QDir::cleanPath(folder.symLinkTarget())));
    return May(account, wanted, folder.filePath()) ? QString() : folder.filePath();
}

} // namespace

QString FolderClosedToServices(const QString& path, const QString& home)
{
    const QString folder = QDir::cleanPath(NativePath(path));
    return QDir::isAbsolutePath(folder) ? ClosedFolder(OwnerOf(home), Work, QFileInfo(folder)) : QString();
}
