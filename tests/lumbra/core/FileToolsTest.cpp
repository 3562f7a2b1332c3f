#include "lumbra/core/files/FileTools.h"
#include "lumbra/core/logging/ElapsedTimer.h"
#include "platform/rtl/StringList.h"
#include "tests/support/Testing.h"

#include <QFile>
#include <QScopeGuard>

#include <csignal>
#include <sys/resource.h>
#include <sys/stat.h>
#include <thread>
#include <unistd.h>

using namespace std::chrono_literals;

namespace {

TEST(FileTools, WritesTheMarkOnlyBeforeText)
{
    const TTempFolder folder;
    const struct {
        QString Text;
        TEncoding Encoding;
        QByteArray Hex;
    } cases[] = {{"", TEncoding::UTF8(), ""},
                 {"abc", TEncoding::UTF8(), "efbbbf616263"},
                 {"abc", TEncoding::UTF8().WithoutMark(), "616263"},
                 {"a", TEncoding::UTF16LE(), "fffe6100"},
                 {"a", TEncoding::UTF16BE(), "feff0061"},
                 {"€ü", TEncoding::Windows1252(), "80fc"}};
    for (const auto& each : cases) {
        EXPECT_EQ(SaveTextToFile(each.Text, folder.Path("a.sql"), each.Encoding), each.Encoding);
        EXPECT_EQ(folder.Read("a.sql").toHex(), each.Hex);
        EXPECT_EQ(GetFileSize(folder.Path("a.sql")), each.Hex.size() / 2);
        EXPECT_EQ(LoadTextFromFile(folder.Path("a.sql"), each.Encoding).Text, each.Text);
    }
    EXPECT_EQ(GetFileSize(folder.Path("missing")), 0);
}

TEST(FileTools, TextThatTheEncodingCannotHoldIsSavedAsUtf8)
{
    const TTempFolder folder;
    EXPECT_EQ(SaveTextToFile("für Łódź", folder.Path("a.sql"), TEncoding::Windows1252()), TEncoding::UTF8());
    EXPECT_EQ(folder.Read("a.sql"), "\xEF\xBB\xBF" + QString("für Łódź").toUtf8());
}

TEST(FileTools, LoadingRemembersWhetherThereWasAMark)
{
    const TTempFolder folder;
    const QString marked = folder.Write("marked", "\xEF\xBB\xBF\xEF\xBB\xBFx");
    EXPECT_EQ(LoadTextFromFile(marked).Text, QString(u'\uFEFF') + "x");
    EXPECT_TRUE(LoadTextFromFile(marked).Encoding.HasMark());
    EXPECT_FALSE(LoadTextFromFile(folder.Write("plain", "x")).Encoding.HasMark());
    EXPECT_EQ(LoadTextFromFile(marked, TEncoding::Windows1252()).Text, "ï»¿ï»¿x");
}

TEST(FileTools, LoadingSaysWhenBytesWouldNotComeBack)
{
    const TTempFolder folder;
    const std::tuple<QByteArray, TEncoding, bool> cases[] = {
        {"\xEF\xBB\xBF'caf\xE9'", TEncoding::UTF8(), true},
        {"cut \xC3", TEncoding::UTF8(), true},
        {"\xFF\xFEodd", TEncoding::UTF16LE(), true},
        {"\xEF\xBB\xBF\xEF\xBB\xBF\xEF\xBF\xBD", TEncoding::UTF8(), false},
        {"caf\xE9\x81", TEncoding::Windows1252(), false},
        {"", TEncoding::UTF8(), false}};
    for (const auto& [bytes, encoding, isLossy] : cases)
        EXPECT_EQ(LoadTextFromFile(folder.Write("a.sql", bytes), encoding).IsLossy, isLossy) << bytes.toHex().data();
}

TEST(FileTools, FailuresNameTheFile)
{
    const TTempFolder folder;
    const QString name = folder.Path("no/such.sql");
    EXPECT_TRUE(RaisedMessage([&] { SaveTextToFile("x", name); }).contains(name));
    EXPECT_TRUE(RaisedMessage([&] { LoadTextFromFile(name); }).contains(name));
}

TEST(FileTools, SavingOnAFullDiskFailsAndKeepsTheFormerContent)
{
    const TTempFolder folder;
    const QString name = folder.Write("script.sql", "former");
    {
        rlimit limit{};
        ASSERT_EQ(getrlimit(RLIMIT_FSIZE, &limit), 0);
        const auto restore = qScopeGuard([limit, handler = std::signal(SIGXFSZ, SIG_IGN)] {
            setrlimit(RLIMIT_FSIZE, &limit);
            std::signal(SIGXFSZ, handler);
        });
        limit.rlim_cur = 10;
        ASSERT_EQ(setrlimit(RLIMIT_FSIZE, &limit), 0);
        EXPECT_THROW(SaveTextToFile("short enough to wait in a buffer", name), EStreamError);
    }
    EXPECT_EQ(folder.Read("script.sql"), "former");
}

TEST(FileToolsDeathTest, SavesInAFolderWhereOnlyTheFileMayBeWritten)
{
    const TTempFolder folder;
    const QString name = folder.Write("script.sql", "the former text");
    ASSERT_EQ(chmod(QFile::encodeName(name), 0666), 0);
    ASSERT_EQ(chmod(QFile::encodeName(folder.Path()), 0555), 0);
    // In a process of its own, because root has to give up its rights for the folder's to count.
    const auto save = [&] {
        constexpr uid_t Nobody = 65534;
        if (geteuid() == 0 && setuid(Nobody) != 0)
            std::_Exit(EXIT_FAILURE);
        SaveTextToFile("new", name, TEncoding::Windows1252());
        std::_Exit(EXIT_SUCCESS);
    };
    EXPECT_EXIT(save(), testing::ExitedWithCode(EXIT_SUCCESS), "");
    EXPECT_EQ(folder.Read("script.sql"), "new");
    chmod(QFile::encodeName(folder.Path()), 0700);
}

TEST(Encoding, Windows1252GivesEveryByteBack)
{
    QByteArray all;
    for (int byte = 0; byte < 256; ++byte)
        all.append(static_cast<char>(byte));
    const TEncoding western = TEncoding::Windows1252();
    EXPECT_EQ(western.GetBytes(western.GetString(all)), all);
    EXPECT_FALSE(TEncoding::FromName("no-such-encoding"));
}

TEST(Encoding, OneDetectorMayReplaceTheBaseOne)
{
    struct TAlways1252 : TEncodingDetector {
        TEncoding GetFileEncoding(const QString&) const override { return TEncoding::Windows1252(); }
    };
    RegisterEncodingDetector(std::make_unique<TAlways1252>());
    const auto restore = qScopeGuard(UnregisterEncodingDetector);
    EXPECT_RAISES(RegisterEncodingDetector(std::make_unique<TAlways1252>()), Exception,
                  "Encoding detector already assigned");

    const TTempFolder folder;
    TStringList lines;
    LoadStringsFromFile(lines, folder.Write("a.txt", "f\xFCr\r\nb"));
    EXPECT_EQ(lines.Lines(), (QStringList{"für", "b"}));
}

TEST(ElapsedTimer, AddsItsSpansAndStandsStillBetweenThem)
{
    TElapsedTimer timer;
    timer.Restart();
    std::this_thread::sleep_for(20ms);
    timer.Stop();
    const qint64 first = timer.TotalMilliseconds();
    std::this_thread::sleep_for(5ms);
    EXPECT_GE(first, 20);
    EXPECT_EQ(timer.TotalMilliseconds(), first);

    timer.Start();
    std::this_thread::sleep_for(10ms);
    EXPECT_GE(timer.TotalMilliseconds(), first + 10);
}

} // namespace
