// The three tools as their users get them: real programs on a real screen, and packages.

#include "platform/system/Processes.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/screen/TestScreen.h"

#include <QDir>

using namespace std::chrono_literals;
using testing::HasSubstr;

namespace {

TEST(Tools, OpenTheirWindowsOnOneHomeFolderAndEndWell)
{
    TTestHome home;
    home.AddProgram(TEnumSistema::Overseer, {{"SERVICO", "N"}});
    home.AddProgram(TEnumSistema::Setwell, {{"SERVICO", "N"}});
    const TTestScreen screen;

    TProgramOnScreen setwell(screen, PROGRAM_FOLDER "setwell");
    ASSERT_TRUE(screen.AwaitWindow("Setwell Versão: 21.009.01"));
    TProgramOnScreen overseer(screen, PROGRAM_FOLDER "overseer");
    ASSERT_TRUE(screen.AwaitWindow("Torvale Sync Overseer Versão: 21.005.01"));
    TProgramOnScreen linkprobe(screen, PROGRAM_FOLDER "linkprobe");
    ASSERT_TRUE(screen.AwaitWindow("Testar conexão"));
    EXPECT_TRUE(WaitUntil([&] {
        return home.Column("SELECT VERSAO FROM SERVICO") == QStringList{"2100501", "2100901"};
    }));

    screen.CloseWindow();
    EXPECT_TRUE(linkprobe.EndsWell());
    // This screen has no tray.
    ASSERT_TRUE(screen.AwaitWindow("Torvale Sync Overseer"));
    screen.Press("Escape");
    EXPECT_TRUE(overseer.EndsWell());
    ASSERT_TRUE(screen.AwaitWindow("Setwell"));
    screen.CloseWindow();
    EXPECT_TRUE(setwell.EndsWell());
}

TEST(Tools, SetwellHasTheKeyboardAgainAfterADialogThatClosesWithItsMessage)
{
    TTestHome home;
    home.AddStation({{"ARQ_FDB", home.Path("loja.fdb")}});
    const TTestScreen screen;
    const TProgramOnScreen setwell(screen, PROGRAM_FOLDER "setwell");
    ASSERT_TRUE(screen.AwaitWindow("Setwell"));
    ASSERT_TRUE(WaitUntil([&] { return !home.Log(TEnumSistema::Setwell).filter("21.009.01").isEmpty(); }, 2min));
    setwell.AwaitRest();

    screen.Press("alt+f Return");
    ASSERT_TRUE(screen.AwaitWindow("Restauração"));
    screen.Type(home.Write("wrong.fbk", "no backup"));
    screen.Press("Tab Tab Tab space");
    ASSERT_TRUE(screen.AwaitWindow("Erro"));
    screen.Press("Return");
    EXPECT_TRUE(screen.AwaitWindow("Setwell"));
}

TEST(Tools, EndWellWhenTheyAreAskedTo)
{
    TTestHome home;
    TTestProcess setwell(PROGRAM_FOLDER "setwell");
    ASSERT_TRUE(WaitUntil([&] { return !home.Log(TEnumSistema::Setwell).filter("21.009.01").isEmpty(); }, 2min));
    EXPECT_EQ(setwell.Terminate(), 0);
}

TEST(Tools, SayThatTheHomeFolderCannotBeUsed)
{
    const TTestHome home;
    qputenv("TORVALE_HOME", home.Path("torvale.ini/below-a-file").toUtf8());
    QProcess setwell;
    setwell.start(PROGRAM_FOLDER "setwell", {});
    QByteArray errors;
    ASSERT_TRUE(WaitUntil([&] { return (errors += setwell.readAllStandardError()).contains("grupo torvale"); }, 2min));
    setwell.terminate();
    ASSERT_TRUE(setwell.waitForFinished());
    EXPECT_EQ(setwell.exitCode(), EXIT_FAILURE);
}

class ToolPackage : public testing::TestWithParam<QString> {};

TEST_P(ToolPackage, HoldsTheProgramItsStarterAndItsDesktopEntry)
{
    const QString& tool = GetParam();
    const TTempFolder folder;
    TCommand{CPACK, {"--config", TOOLS_BUILD_FOLDER + tool + "/CPack.cmake", "-B", folder.Path()}, {}, 5min}
        .RunChecked();
    const QString package = QDir(folder.Path()).entryInfoList({tool + "_linux_v*.deb"}).value(0).filePath();
    TCommand{"dpkg-deb", {"--raw-extract", package, folder.Path("root")}}.RunChecked();

    EXPECT_TRUE(QFileInfo(folder.Path("root/usr/lib/torvale/" + tool)).isExecutable());
    EXPECT_TRUE(QFileInfo(folder.Path("root/usr/bin/" + tool)).isExecutable());
    EXPECT_THAT(folder.Read("root/usr/bin/" + tool).toStdString(),
                HasSubstr("exec /usr/lib/torvale/" + tool.toStdString() + " \"$@\""));
    EXPECT_THAT(folder.Read("root/usr/share/applications/torvale-" + tool + ".desktop").toStdString(),
                HasSubstr("Exec=" + tool.toStdString()));
    EXPECT_TRUE(QFileInfo(folder.Path("root/usr/share/icons/hicolor/scalable/apps/torvale-" + tool + ".svg")).isFile());

    TCommand{folder.Path("root/DEBIAN/postinst"), {"configure"}, {{"DPKG_ROOT", folder.Path("root")}}}.RunChecked();
    EXPECT_TRUE(QFile::exists(folder.Path("root/var/lib/torvale/torvale.ini")));
}

INSTANTIATE_TEST_SUITE_P(All, ToolPackage, testing::Values("setwell", "overseer", "linkprobe"),
                         [](const auto& test) { return test.param.toStdString(); });

} // namespace
