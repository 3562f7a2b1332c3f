#include "lumbra/core/Startup.h"
#include "lumbra/core/logging/LogFile.h"
#include "lumbra/core/logging/Profiler.h"
#include "lumbra/core/threads/Async.h"
#include "lumbra/core/threads/Tasks.h"
#include "platform/rtl/MainThread.h"
#include "platform/rtl/Streams.h"
#include "tests/lumbra/core/RecordedLog.h"
#include "tests/support/Testing.h"

#include <QDir>

using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

QStringList LinesOf(const QString& fileName)
{
    return QString::fromUtf8(ReadFileBytes(fileName)).split("\r\n", Qt::SkipEmptyParts);
}

/// The log's lines without their columns of times and sizes.
QStringList MessagesOf(const QString& fileName)
{
    QStringList messages;
    for (const QString& line : LinesOf(fileName))
        messages.append(line.startsWith("*****") ? line : line.section("k  ", 1));
    return messages;
}

QString OnlyFileIn(const QString& folder)
{
    const QFileInfoList files = QDir(folder).entryInfoList(QDir::Files);
    Assert(files.size() == 1, "Expected one file in " + folder);
    return files.first().filePath();
}

class Startup : public testing::Test {
protected:
    void TearDown() override
    {
        QDir(GetUserDataFolder()).removeRecursively();
        SetApplicationTerminating(false);
    }

    TTempFolder Folder;
};

TEST_F(Startup, LogOfARunHoldsEverythingUpToTheEndOfItsLastThread)
{
    {
        TStartup startup;
        StartCore(startup, Folder.Write("lumbra.ini", "[Log]\nEnabled=1\n"));
        const auto trace = TLogging::BeginProc("Open", "größe.db");
        // It can only finish once the shutdown serves the main thread's queue.
        TZentSimpleTask::Run([] {
            MainThread::Synchronize([] {});
            TLogging::Log("Late");
        });
    }
    const QString log = OnlyFileIn(GetUserDataFolder() + "Log");
    EXPECT_THAT(log.toStdString(), testing::ContainsRegex(R"(/Lumbra/Solo 5 - 32bit/Log/[-0-9]{10}_[0-9]{6}\.log$)"));
    EXPECT_THAT(MessagesOf(log), ElementsAre("Program started ", "Open enter größe.db", "Open exit größe.db", "Late ",
                                             "Program stopped "));
    EXPECT_FALSE(TLogging::GetEnabled());
    EXPECT_TRUE(GetApplicationTerminating());
}

TEST_F(Startup, WithoutSwitchesNothingIsWritten)
{
    TStartup startup;
    StartCore(startup, Folder.Path("missing.ini"));
    EXPECT_FALSE(TLogging::GetEnabled());
    EXPECT_TRUE(GetUserDataFolder().startsWith(qEnvironmentVariable("HOME")));
    EXPECT_FALSE(QDir(GetUserDataFolder()).exists());
    EXPECT_EQ(GetCommonDataFolder(), "/usr/local/share/Lumbra/Solo 5 - 32bit/");
}

TEST_F(Startup, PortableDataLiesBesideTheProgram)
{
    TStartup startup;
    StartCore(startup, Folder.Write("lumbra.ini", "[Settings]\nPortable=1\n"));
    EXPECT_EQ(GetUserDataFolder() + "tests_lumbra_core.ini", GetProgramIniFileName());
    EXPECT_EQ(GetCommonDataFolder(), GetUserDataFolder());
}

TEST_F(Startup, StepsAreUndoneInReverseDespiteAFailure)
{
    QString undone;
    {
        TStartup startup;
        startup.OnShutdown([&] { undone += "a"; });
        startup.OnShutdown([] { throw Exception("Expected by the test"); });
        startup.Keep(std::shared_ptr<QString>(&undone, [](QString* text) { *text += "b"; }));
        startup.OnShutdown([&] { undone += "c"; });
    }
    EXPECT_EQ(undone, "cba");
}

TEST_F(Startup, ProfilerReportSeparatesOwnFromTotalTime)
{
    QLocale::setDefault(QLocale(QLocale::German));
    {
        TStartup startup;
        StartCore(startup, Folder.Write("lumbra.ini", "[Profiler]\nEnabled=true\n"));
        for (int i = 0; i < 3; ++i) {
            const auto outer = TLogging::BeginProc("Outer");
            const auto inner = TLogging::BeginProc("Inner", "\"x\"");
            std::this_thread::sleep_for(2ms);
        }
        std::jthread([] { const auto trace = TLogging::BeginProc("Worker"); }).join();
    }
    QLocale::setDefault(QLocale::system());

    const QStringList lines = LinesOf(OnlyFileIn(GetUserDataFolder() + "Profiling"));
    ASSERT_EQ(lines.size(), 3);
    EXPECT_EQ(lines[0], "Procedure,Calls,Counter,Time(μs),Time/Call(μs),Percent,TotalTime(μs),OwnPercent");
    const QStringList inner = lines[1].split(u',');
    const QStringList outer = lines[2].split(u',');
    ASSERT_EQ(inner.size(), 8);
    EXPECT_THAT(inner.first(2), ElementsAre("\"Inner \"\"x\"\"\"", "3"));
    EXPECT_GE(inner[3].toDouble(), 6000);
    EXPECT_NEAR(outer[3].toDouble(), outer[6].toDouble() - inner[6].toDouble(), 0.02);
    EXPECT_NEAR(inner[5].toDouble() + outer[5].toDouble(), 100, 0.02);
}

TEST(LogFile, LinesHaveFixedColumns)
{
    const TLogSample previous{1488ms, 52'424'704};
    EXPECT_EQ(FormatLogLine(previous, {1500ms, 52'428'800}, "50%1", ""),
              "00:00:01.500         12     52428800            4k  50%1 ");
    EXPECT_EQ(FormatLogLine(previous, {24h + 1488ms, previous.Memory - 9000}, "a", "b"),
              "00:00:01.488     86400000     52415704           -8k  a b");
}

TEST(LogFile, LinesWaitForAFileThatCannotBeWrittenYetUpToALimit)
{
    const TTempFolder folder;
    const QString file = folder.Path("later/run.log");
    {
        TLogger logger(file, 100);
        for (const char* message : {"one", "two", "three", "four"})
            logger.Log(message, {});
        // Long enough for the writer to have failed.
        std::this_thread::sleep_for(400ms);
        QDir().mkpath(folder.Path("later"));
        ASSERT_TRUE(WaitUntil([&] { return QFile::exists(file) && LinesOf(file).size() == 3; }));
        logger.Log("five", {});
    }
    EXPECT_THAT(MessagesOf(file), ElementsAre("one ", "two ", "***** 2 lines were dropped", "five "));
}

TEST(Profiler, CallThatEndsOutOfOrderIsLoggedAndUnwindsTheStack)
{
    const TTempFolder folder;
    const TRecordedLog log;
    TProfiler profiler;
    profiler.WriteReport(folder.Path("report.csv"));
    EXPECT_FALSE(QFile::exists(folder.Path("report.csv")));

    auto base = profiler.BeginProc("Base", {});
    auto outer = profiler.BeginProc("Outer", {});
    auto inner = profiler.BeginProc("Inner", {});
    outer.reset();
    inner.reset();
    base.reset();
    EXPECT_THAT(log.Lines(), ElementsAre("Expected \"Outer \", found \"Inner \" on stack", "Outer exit",
                                         "Expected \"Inner \", found \"Base \" on stack", "Inner exit", "Base exit"));
    profiler.WriteReport(folder.Path("report.csv"));
    EXPECT_EQ(LinesOf(folder.Path("report.csv")).size(), 3);
}

TEST(Profiler, OnlyOldReportsAreDeleted)
{
    const TTempFolder folder;
    const QString old = ProfilerReportFileName(QDateTime({2024, 3, 5}, {14, 7, 9}));
    EXPECT_EQ(old, "2024-03-05_140709.csv");
    const std::pair<QString, int> ages[] = {{old, 8}, {"2024-03-07_000000.csv", 6}, {"notes.csv", 8}};
    for (const auto& [name, days] : ages) {
        QFile file(folder.Write(name, "x"));
        OpenFile(file, QIODevice::ReadWrite);
        file.setFileTime(QDateTime::currentDateTime().addDays(-days), QFileDevice::FileModificationTime);
    }
    DeleteOldReports(folder.Path());
    EXPECT_THAT(QDir(folder.Path()).entryList(QDir::Files), ElementsAre("2024-03-07_000000.csv", "notes.csv"));
}

} // namespace
