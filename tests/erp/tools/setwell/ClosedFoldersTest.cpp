#include "erp/tools/setwell/stations/ClosedFolders.h"

#include "platform/system/SharedFiles.h"
#include "tests/support/Testing.h"

#include <QDir>

#include <sys/acl.h>
#include <unistd.h>

namespace {

constexpr uid_t Nobody = 65534;

void SetAccess(const QString& folder, const char* list, acl_type_t type = ACL_TYPE_ACCESS)
{
    acl_t access = acl_from_text(list);
    EXPECT_EQ(acl_set_file(qPrintable(folder), type, access), 0) << folder << ' ' << list;
    acl_free(access);
}

} // namespace

TEST(ClosedFolders, RightsAreThoseThatTheKernelGivesTheServicesAccount)
{
    if (geteuid() != 0)
        GTEST_SKIP() << "Only root can give a folder to another account";
    const TTempFolder folder;
    const QString home = folder.Path("home");
    const QString person = folder.Path("person");
    const QString disk = folder.Path("person/disk");
    for (const QString& path : {home, disk})
        ASSERT_TRUE(QDir().mkpath(path));
    ASSERT_EQ(chown(qPrintable(home), Nobody, Nobody), 0);
    SetAccess(folder.Path(), "u::rwx,g::r-x,o::r-x");
    ASSERT_TRUE(QFile::link(disk, folder.Path("link")));

    struct TCase {
        const char* OfPerson;
        const char* OfDisk;
        /// For the disk, and for a folder that is still to be made on it.
        QStringList Closed;
    };
    const TCase cases[] = {
        {"u::rwx,g::---,o::---", "u::rwx,g::rwx,o::rwx", {person, person}},
        {"u::rwx,g::r-x,o::r-x", "u::rwx,g::rwx,o::r-x", {disk, ""}},
        {"u::rwx,g::r-x,o::--x", "u::rwx,g::---,o::rwx", {"", ""}},
        {"u::rwx,u:65534:--x,g::---,m::--x,o::---", "u::rwx,u:65534:rwx,g::---,m::rwx,o::---", {"", ""}},
        {"u::rwx,u:1000:r-x,g::---,m::r-x,o::---", "u::rwx,g::rwx,o::rwx", {person, person}},
        {"u::rwx,g::r-x,o::r-x", "u::rwx,u:65534:rwx,g::rwx,m::r-x,o::rwx", {disk, ""}},
        {"u::rwx,g::r-x,o::r-x", "u::rwx,u:65534:r-x,g::rwx,m::rwx,o::rwx", {disk, ""}},
        {"u::rwx,g::r-x,o::r-x", "u::rwx,g::---,g:65534:rwx,m::rwx,o::---", {"", ""}},
        {"u::rwx,g::r-x,o::r-x", "u::rwx,g::---,g:65534:---,m::rwx,o::rwx", {disk, disk}},
    };
    for (const TCase& test : cases) {
        SetAccess(person, test.OfPerson);
        SetAccess(disk, test.OfDisk);
        for (const QString& path : {disk, folder.Path("link")})
            EXPECT_EQ(QStringList({FolderClosedToServices(path, home), FolderClosedToServices(path + "/1/2", home)}),
                      test.Closed)
                << test.OfPerson << "  " << test.OfDisk;
    }
    SetAccess(folder.Path(), "u::rwx,g::r-x,g:1000:rwx,m::rwx,o::r-x", ACL_TYPE_DEFAULT);
    CreateSharedFolder(folder.Path("made/1"), home);
    EXPECT_EQ(FolderClosedToServices(folder.Path("made/1"), home), "");
    // It knows no access lists.
    EXPECT_EQ(FolderClosedToServices("/proc", home), "/proc");
}
