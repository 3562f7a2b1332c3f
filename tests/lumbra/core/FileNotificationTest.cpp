#include "lumbra/core/files/FileNotification.h"

#include "platform/rtl/Streams.h"
#include "tests/lumbra/core/RecordedLog.h"
#include "tests/support/Testing.h"

#include <QDir>

using namespace std::chrono_literals;

namespace {

class FileNotification : public testing::Test {
protected:
    FileNotification()
    {
        Watch.OnChanged = [this](QObject*) { ++FEvents; };
    }

    void Overwrite(const QString& name) const
    {
        QFile file(Folder.Path(name));
        OpenFile(file, QIODevice::ReadWrite);
        WriteBuffer(file, "new");
    }

    /// The events since the last question. The system has queued them by the time a change returns.
    int Events()
    {
        ProcessEvents();
        static_cast<void>(WaitUntil([] { return false; }, 30ms));
        ProcessEvents();
        return std::exchange(FEvents, 0);
    }

    TTempFolder Folder;
    TZentFileNotification Watch;

private:
    int FEvents = 0;
};

TEST_F(FileNotification, FileReportsEachBurstOnceAndIgnoresItsNeighbours)
{
    const QString file = Folder.Write("a.db", "old");
    Watch.SetFileName(file);
    Watch.SetEnabled(true);
    for (int i = 0; i < 3; ++i)
        Overwrite("a.db");
    EXPECT_EQ(Events(), 1);
    Overwrite("a.db-journal");
    QFile::setPermissions(file, PrivateToUser);
    EXPECT_EQ(Events(), 0);

    WriteFileBytes(file, "replaced");
    EXPECT_EQ(Events(), 1);
    QFile::remove(file);
    EXPECT_EQ(Events(), 1);
    Overwrite("a.db");
    EXPECT_EQ(Events(), 1);

    Overwrite("a.db");
    Watch.Stop();
    EXPECT_EQ(Events(), 0);
}

TEST_F(FileNotification, LinkIsFollowedToItsFile)
{
    QFile::link(Folder.Write("real/a.db", "old"), Folder.Path("link.db"));
    Watch.SetFileName(Folder.Path("link.db"));
    Watch.Start();
    Overwrite("real/a.db");
    EXPECT_EQ(Events(), 1);
}

TEST_F(FileNotification, SubtreeFollowsFoldersThatComeAndGo)
{
    Folder.Write("root/old/deep/a", "");
    Watch.SetFileName("unused");
    Watch.SetDirectory(Folder.Path("root"));
    Watch.SetOptions(foNotifyLastWrite);
    Watch.SetSubtree(true);
    Watch.Start();
    Overwrite("root/old/deep/a");
    EXPECT_EQ(Events(), 1);

    QDir().mkpath(Folder.Path("root/new/deep"));
    QDir().rename(Folder.Path("root/old"), Folder.Path("outside"));
    Overwrite("outside/deep/a");
    EXPECT_EQ(Events(), 0);
    Overwrite("root/new/deep/a");
    EXPECT_EQ(Events(), 1);
}

TEST_F(FileNotification, FolderAloneIgnoresWhatHappensBelow)
{
    Folder.Write("sub/a", "");
    Watch.SetDirectory(Folder.Path());
    Watch.Start();
    Overwrite("sub/a");
    EXPECT_EQ(Events(), 0);
    QDir().mkdir(Folder.Path("other"));
    EXPECT_EQ(Events(), 1);
}

TEST_F(FileNotification, MissingFolderIsLoggedAndCountsAsStarted)
{
    const TRecordedLog log;
    Watch.SetDirectory(Folder.Path("missing"));
    Watch.Start();
    EXPECT_TRUE(Watch.GetEnabled());
    EXPECT_EQ(log.Lines().filter("Cannot watch " + Folder.Path("missing")).size(), 1);
}

} // namespace
