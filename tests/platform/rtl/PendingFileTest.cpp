#include "platform/rtl/PendingFile.h"

#include "platform/rtl/OutsideNames.h"
#include "tests/support/Testing.h"

#include <QDir>

#include <sys/file.h>

namespace {

QStringList Names(const TTempFolder& folder)
{
    return QDir(folder.Path()).entryList(QDir::Files | QDir::Hidden);
}

} // namespace

TEST(PendingFile, ReplacesItsTargetOnlyWhenCommitted)
{
    const TTempFolder folder;
    const QString target = folder.Write("A.ZIP", "old");

    TPendingFile(target, "test").Write("abandoned");
    EXPECT_EQ(folder.Read("A.ZIP"), "old");
    EXPECT_EQ(Names(folder), QStringList{"A.ZIP"});

    folder.Write(".test-0.partial", "what a killed run left");
    TPendingFile file(target, "test");
    file.Write("new");
    file.Commit();
    EXPECT_EQ(folder.Read("A.ZIP"), "new");
    EXPECT_EQ(Names(folder), QStringList{"A.ZIP"});
}

TEST(PendingFile, WritersOfOnePurposeAndFolderStayApart)
{
    const TTempFolder folder;
    TPendingFile first(folder.Path("1"), "test");
    first.Write("one");
    TPendingFile second(folder.Path("2"), "test");
    second.Write("two");
    first.Commit();
    second.Commit();

    EXPECT_EQ(folder.Read("1"), "one");
    EXPECT_EQ(folder.Read("2"), "two");
}

// A Windows share refuses every write through another descriptor.
TEST(PendingFile, IsWrittenThroughTheDescriptorThatHoldsItsLock)
{
    const TTempFolder folder;
    TPendingFile file(folder.Path("A.ZIP"), "test");

    EXPECT_EQ(flock(file.File().handle(), LOCK_EX | LOCK_NB), 0);
}

TEST(OutsideNames, OnlyPathsThatStayInTheirFolderPass)
{
    EXPECT_EQ(ConfinedPath("./a\\b//..c"), "a/b/..c");
    for (const char* name : {"", ".", "..", "a/../..", "a\\..\\b", "/etc/passwd", "\\\\host\\share", "C:\\x"})
        EXPECT_FALSE(ConfinedPath(name)) << name;
    EXPECT_TRUE(IsPlainFileName("A.0001"));
    EXPECT_FALSE(IsPlainFileName("a\\b"));
}
