#include "lumbra/core/AppFolders.h"
#include "lumbra/ui/forms/OneInstance.h"
#include "platform/rtl/Streams.h"
#include "tests/support/Testing.h"

#include <QDir>
#include <QProcess>

#include <csignal>

namespace {

/// One run of the program in peer/main.cpp.
class TPeer : public QProcess {
public:
    explicit TPeer(const QStringList& arguments = {}, const QString& folder = {}, int answerTimeout = 60'000)
    {
        QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
        environment.insert("ANSWER_TIMEOUT", QString::number(answerTimeout));
        setProcessEnvironment(environment);
        setWorkingDirectory(folder);
        start(PEER_PROGRAM, arguments);
    }

    QString NextLine()
    {
        EXPECT_TRUE(WaitUntil([this] { return canReadLine() || state() == NotRunning; }));
        return QString::fromUtf8(readLine()).trimmed();
    }

    void Set(const QByteArray& assignment)
    {
        write(assignment + "\n");
        EXPECT_EQ(NextLine(), "set");
    }

    void Quit()
    {
        closeWriteChannel();
        ExpectEnd();
    }

    void ExpectEnd()
    {
        EXPECT_TRUE(WaitUntil([this] { return state() == NotRunning; }));
        EXPECT_TRUE(exitStatus() == NormalExit && exitCode() == 0) << readAllStandardError().constData();
    }

    void Crash()
    {
        kill();
        waitForFinished();
    }
};

class TwoPrograms : public testing::Test {
protected:
    TwoPrograms()
    {
        qputenv("XDG_DATA_HOME", Home.Path().toUtf8());
        qputenv("XDG_RUNTIME_DIR", Home.Path().toUtf8());
        FileName = GetUserDataFolder() + "Settings/Settings.json";
    }
    ~TwoPrograms() override { qunsetenv("XDG_DATA_HOME"); }

    void Store(const QByteArray& text) const { Home.Write(QDir(Home.Path()).relativeFilePath(FileName), text); }

    const QByteArray SingleInstanceOn = R"({"Type":"TLumbraSettings","Value":{"SingleInstance":true}})";
    const TTempFolder Home;
    QString FileName;
};

TEST_F(TwoPrograms, SecondStartHandsOverWholeAbsoluteNamesAndEnds)
{
    Store(SingleInstanceOn);
    TPeer first;
    ASSERT_EQ(first.NextLine(), "first");
    const QString longName = QString(200, u'd') + "/" + QString(200, u'f') + " ü.db";

    TPeer second({longName, "/data/b.sql"}, Home.Path());
    EXPECT_EQ(first.NextLine(), "in front:" + Home.Path(longName) + "|/data/b.sql");
    second.ExpectEnd();
    EXPECT_EQ(second.readAll(), "");

    TPeer third;
    EXPECT_EQ(first.NextLine(), "in front:");
    third.ExpectEnd();
    EXPECT_EQ(ReadFileBytes(FileName), SingleInstanceOn);
    first.Quit();
}

TEST_F(TwoPrograms, FilesWaitUntilAnOpenQuestionIsAnswered)
{
    Store(SingleInstanceOn);
    TPeer first;
    ASSERT_EQ(first.NextLine(), "first");
    first.Set("question");
    for (const QString name : {"/a.db", "/b.db"})
        TPeer({name}).ExpectEnd();
    first.Set("question");
    EXPECT_EQ(first.NextLine(), "in front:/a.db");
    EXPECT_EQ(first.NextLine(), "in front:/b.db");
    first.Quit();
}

TEST_F(TwoPrograms, CrashedFirstInstanceIsReplaced)
{
    Store(SingleInstanceOn);
    TPeer crashed;
    ASSERT_EQ(crashed.NextLine(), "first");
    crashed.Crash();
    TPeer next;
    EXPECT_EQ(next.NextLine(), "first");
    next.Quit();
}

TEST_F(TwoPrograms, HungFirstInstanceIsReplacedAndDoesNotOpenTheFilesLater)
{
    Store(SingleInstanceOn);
    TPeer hung;
    ASSERT_EQ(hung.NextLine(), "first");
    ::kill(static_cast<pid_t>(hung.processId()), SIGSTOP);
    TPeer next({"/a.db"}, {}, 200);
    EXPECT_EQ(next.NextLine(), "first");
    ::kill(static_cast<pid_t>(hung.processId()), SIGCONT);
    hung.Set("TabWidth=3");
    hung.Set("TabWidth=4");
    hung.Quit();

    TPeer later({"/b.db"});
    EXPECT_EQ(next.NextLine(), "in front:/b.db");
    later.ExpectEnd();
    next.Quit();
}

TEST_F(TwoPrograms, FileHoldsTheChangesOfBoth)
{
    TPeer first;
    TPeer second;
    ASSERT_EQ(first.NextLine(), "running");
    ASSERT_EQ(second.NextLine(), "running");
    first.Set("TabWidth=8");
    second.Set("LookAndFeel=Dark");
    first.Quit();
    second.Quit();

    const QByteArray text = ReadFileBytes(FileName);
    EXPECT_TRUE(text.contains(R"("TabWidth":8)"));
    EXPECT_TRUE(text.contains(R"("LookAndFeel":"Dark")"));
}

TEST_F(TwoPrograms, FileThatWasCutInHalfSurvivesARun)
{
    const QByteArray half = SingleInstanceOn.left(SingleInstanceOn.size() / 2);
    Store(half);
    TPeer program;
    ASSERT_EQ(program.NextLine(), "running");
    program.Quit();
    EXPECT_EQ(ReadFileBytes(FileName + ".damaged"), half);
    EXPECT_TRUE(ReadFileBytes(FileName).endsWith("}}\r\n"));
}

TEST(OneInstance, ProcessHasOnlyOne)
{
    const TOneInstance first;
    EXPECT_RAISES(TOneInstance(), Exception, "Drop only one of these components on your form !");
}

} // namespace
