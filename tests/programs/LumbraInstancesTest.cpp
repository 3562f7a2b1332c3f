#include "platform/rtl/Streams.h"
#include "tests/support/Testing.h"
#include "tests/support/screen/TestScreen.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QDir>
#include <QFile>
#include <QScopeGuard>
#include <QStandardPaths>

#include <memory>

using testing::UnorderedElementsAre;

namespace {

const QString Lumbra = PROGRAMS "lumbra";
const QString MainWindow = "Lumbra Solo 5.3";
constexpr std::chrono::minutes Patience(2);

struct LumbraInstances : testing::Test {
    LumbraInstances() { SettingsFolder.removeRecursively(); }

    /// A file with a write-ahead log shows from the outside that some program has it open.
    QString MakeFile(const QString& name) const
    {
        RunShell(Folder.Path(name), "pragma journal_mode = wal; create table t(a);");
        return Folder.Path(name);
    }

    static bool GetsOpened(const QString& file)
    {
        return WaitUntil([&] { return QFile::exists(file + "-shm"); }, Patience);
    }

    /// Opening the file of its command line is the last thing that a start does.
    std::unique_ptr<TProgramOnScreen> Start(const QString& name) const
    {
        const QString file = MakeFile(name);
        const int windows = Screen.CountWindows();
        auto program = std::make_unique<TProgramOnScreen>(Screen, Lumbra, QStringList{file});
        EXPECT_TRUE(GetsOpened(file));
        // The end of the splash may move the focus, which would close a menu.
        EXPECT_TRUE(WaitUntil([&] { return Screen.CountWindows() == windows + 1; }, Patience));
        EXPECT_TRUE(Screen.AwaitWindow(MainWindow));
        return program;
    }

    /// One by one: a key that comes before its menu has opened goes elsewhere.
    void Press(const TProgramOnScreen& program, const QString& keys) const
    {
        for (const QString& key : keys.split(u' ')) {
            program.AwaitRest();
            Screen.Press(key);
        }
    }

    void TypeInNewTab(const TProgramOnScreen& program, const QString& text) const
    {
        Press(program, "alt+s n");
        program.AwaitRest();
        Screen.Type(text);
    }

    QByteArrayList UntitledTexts() const
    {
        QByteArrayList texts;
        for (const QFileInfo& file : SettingsFolder.entryInfoList({"Query_*.sql"}))
            texts.append(ReadFileBytes(file.filePath()).replace("\xEF\xBB\xBF", ""));
        return texts;
    }

    QDir SettingsFolder{QStandardPaths::writableLocation(QStandardPaths::GenericDataLocation) +
                        "/Lumbra/Solo 5 - 32bit/Settings"};
    TTempFolder Folder;
    TTestScreen Screen;
};

} // namespace

TEST_F(LumbraInstances, TwoAtOnceKeepBothUntitledTexts)
{
    const auto first = Start("first.db");
    TypeInNewTab(*first, "1111");
    // The two main windows have one title; this dialog tells them apart.
    Press(*first, "ctrl+f");
    ASSERT_TRUE(Screen.AwaitWindow("Search Text"));

    const auto second = Start("second.db");
    TypeInNewTab(*second, "2222");
    Press(*second, "alt+f Up Return");
    ASSERT_TRUE(second->EndsWell());

    ASSERT_TRUE(Screen.AwaitWindow("Search Text"));
    Press(*first, "Escape");
    ASSERT_TRUE(Screen.AwaitWindow(MainWindow));
    Screen.CloseWindow();
    ASSERT_TRUE(first->EndsWell());
    EXPECT_THAT(UntitledTexts(), UnorderedElementsAre("1111", "2222"));
}

TEST_F(LumbraInstances, ALogoutEndsItBehindAnOpenDialogAndLosesNoText)
{
    const auto program = Start("own.db");
    TypeInNewTab(*program, "3333");
    Press(*program, "ctrl+f");
    ASSERT_TRUE(Screen.AwaitWindow("Search Text"));
    program->AskToEnd();
    ASSERT_TRUE(program->EndsWell());
    EXPECT_THAT(UntitledTexts(), UnorderedElementsAre("3333"));
    EXPECT_TRUE(ReadFileBytes(SettingsFolder.filePath("Settings.json")).contains("own.db"));
}

TEST_F(LumbraInstances, ASecondStartHandsItsFileOverWhenOnlyOneMayRun)
{
    ASSERT_TRUE(SettingsFolder.mkpath("."));
    WriteFileBytes(SettingsFolder.filePath("Settings.json"),
                   R"({"Type": "TLumbraSettings", "Value": {"SingleInstance": true}})");
    const auto first = Start("first.db");

    const QString handed = MakeFile("handed.db");
    ASSERT_TRUE(TProgramOnScreen(Screen, Lumbra, {handed}).EndsWell());
    EXPECT_TRUE(GetsOpened(handed));
    Screen.CloseWindow();
    EXPECT_TRUE(first->EndsWell());
}

TEST_F(LumbraInstances, HelpAndDemoAreFoundBesideTheProgram)
{
    const QString opener =
        Folder.Write("bin/xdg-open", "#!/bin/sh\necho \"$1\" > \"$0.new\"; mv \"$0.new\" \"$0.url\"\n");
    ASSERT_TRUE(QFile::setPermissions(opener, QFile::ReadOwner | QFile::ExeOwner));
    const auto restorePath = qScopeGuard([path = qgetenv("PATH")] { qputenv("PATH", path); });
    qputenv("PATH", Folder.Path("bin").toUtf8() + ':' + qgetenv("PATH"));
    const auto program = Start("own.db");

    Press(*program, "alt+h Return");
    ASSERT_TRUE(WaitUntil([&] { return QFile::exists(opener + ".url"); }, Patience));
    EXPECT_TRUE(Folder.Read("bin/xdg-open.url").endsWith("/bin/Lumbra.html\n"));

    Press(*program, "alt+f Down Down Down Down Return");
    Press(*program, "alt+f Up Return");
    ASSERT_TRUE(program->EndsWell());
    // Only a file that has opened is remembered.
    EXPECT_TRUE(ReadFileBytes(SettingsFolder.filePath("Settings.json")).contains("dbdemos.db3"));
}
