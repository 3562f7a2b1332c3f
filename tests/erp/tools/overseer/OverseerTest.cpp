#include "erp/tools/overseer/MostraLog.h"
#include "erp/tools/overseer/Principal.h"
#include "platform/system/Processes.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/tools/ToolUser.h"

#include <QApplication>
#include <QPlainTextEdit>
#include <QScrollBar>
#include <QTimer>

using testing::ElementsAre;

namespace {

class Overseer : public testing::Test {
protected:
    Overseer() { Home.SetTimer("OVERSEER", 50); }

    void Open(bool hasTray = false)
    {
        ShowActive(Window.emplace(Home.Settings(), TToolVersion{"21.005.01", "22601"}, [hasTray] { return hasTray; }));
    }

    QTableView& Grid() { return Control<QTableView>(*Window); }

    bool Shows(const QString& column, const QStringList& cells)
    {
        return WaitUntil([&] { return ColumnTexts(Grid(), column) == cells; }, std::chrono::minutes(2));
    }

    TTestHome Home;
    std::optional<TFrmPrincipal> Window;
};

TEST_F(Overseer, StartsARealServiceShowsItsLogAndStopsIt)
{
    Home.InstallProgram(VAULTKEEP, "vaultkeep");
    Home.AddProgram(TEnumSistema::Vaultkeep);
    Home.AddProgram(TEnumSistema::Corvane, {{"SITUACAO", "I"}});
    Home.SetTimer("VAULTKEEP_BACKUP", 500);
    Open();
    EXPECT_TRUE(Shows("F5 - Log", {"Sem Log"}));

    DoubleClick(Grid(), 0, "Ação");
    EXPECT_TRUE(Shows("Ação", {"Executando"}));
    ASSERT_TRUE(Shows("F5 - Log", {"Com Log"}));
    EXPECT_THAT(ColumnTexts(Grid(), "Versão"), ElementsAre("21.009.01"));
    DoubleClick(Grid(), 0, "Ação");
    EXPECT_TRUE(Shows("Ação", {"Parado"}));

    const TDialogDriver user({[&](QDialog& viewer) {
        ASSERT_TRUE(WaitUntil([&] { return QApplication::activeWindow() == &viewer; }));
        EXPECT_EQ(viewer.windowTitle(), "Log VAULTKEEP");
        EXPECT_THAT(Control<QPlainTextEdit>(viewer).toPlainText(), Says(Home.Log(TEnumSistema::Vaultkeep).last()));
        QFile::remove(Home.Path("LogVaultkeep.log"));
        PressKey(viewer, Qt::Key_F5);
        EXPECT_EQ(Control<QPlainTextEdit>(viewer).toPlainText(), QString("Log não disponível."));
        PressKey(viewer, Qt::Key_Escape);
    }});
    PressKey(*Window, Qt::Key_F5);
}

TEST_F(Overseer, ALogThatIsReadOrCopiedStaysWhereItIs)
{
    const auto write = [&](int lines) { Home.Write("some.log", QByteArray("line\r\n").repeated(lines)); };
    write(500);
    TFrmMostraLog viewer("SOME", Home.Path("some.log"), nullptr);
    ShowActive(viewer);
    auto& text = Control<QPlainTextEdit>(viewer);
    QScrollBar& bar = *text.verticalScrollBar();
    auto follows = [&, lines = 500]() mutable {
        write(lines += 100);
        QMetaObject::invokeMethod(viewer.findChild<QTimer*>(), "timeout");
        return text.blockCount() > lines && bar.value() == bar.maximum();
    };
    EXPECT_TRUE(follows());
    viewer.resize(viewer.width() / 2, viewer.height() / 2);
    ProcessEvents();
    EXPECT_TRUE(follows());

    bar.triggerAction(QScrollBar::SliderPageStepSub);
    EXPECT_FALSE(follows());
    bar.triggerAction(QScrollBar::SliderToMaximum);
    EXPECT_TRUE(follows());
    text.selectAll();
    EXPECT_FALSE(follows());
    EXPECT_TRUE(text.textCursor().hasSelection());
    PressKey(viewer, Qt::Key_F5);
    EXPECT_TRUE(follows());
}

TEST_F(Overseer, AsksOtherProgramsToEndButNeverItself)
{
    Home.AddProgram(TEnumSistema::Overseer, {{"SERVICO", "N"}});
    Home.AddProgram(TEnumSistema::Setwell, {{"SERVICO", "N"}});
    const TTestProcess itself(Home.InstallProgram("/usr/bin/sleep", "overseer"), {"600"});
    TTestProcess other(Home.InstallProgram("/usr/bin/dash", "setwell"),
                       {"-c", "trap 'exit 7' TERM; echo; while :; do sleep 0.1; done"});
    ASSERT_TRUE(other.waitForReadyRead());
    Open();
    for (const int row : {0, 1})
        DoubleClick(Grid(), row, "Ação");
    EXPECT_EQ(other.Wait(), 7);
    EXPECT_TRUE(Shows("Ação", {"Executando", "Parado"}));
}

TEST_F(Overseer, AWatchpostThatCannotStartIsReportedOnce)
{
    Home.AddProgram(TEnumSistema::Watchpost);
    const THandledFailures failures;
    Open();
    EXPECT_TRUE(WaitUntil([&] { return Home.Log(TEnumSistema::Overseer).filter("Caminho LOG").size() > 5; }));
    EXPECT_THAT(failures.Messages(), ElementsAre(Says("bin/watchpost")));
}

TEST_F(Overseer, RestsInTheTrayUntilItIsCalledOrEnded)
{
    Open(/*hasTray=*/true);
    int ends = 0;
    QObject::connect(&*Window, &QDialog::finished, [&] { ++ends; });
    for (const auto leave : {+[](QWidget& it) { it.close(); }, +[](QWidget& it) { it.showMinimized(); }}) {
        leave(*Window);
        EXPECT_TRUE(WaitUntil([&] { return !Window->isVisible(); }));
        RunCommand(*Window, "Monitor");
        EXPECT_TRUE(WaitUntil([&] { return Window->isVisible() && !Window->isMinimized(); }));
    }
    Window->close();
    EXPECT_EQ(ends, 0);
    RunCommand(*Window, "Sair");
    EXPECT_EQ(ends, 1);
}

TEST_F(Overseer, WithoutATrayItOnlyMinimizes)
{
    Open();
    Window->showMinimized();
    ProcessEvents();
    EXPECT_TRUE(Window->isVisible());
    EXPECT_TRUE(Window->close());
}

} // namespace
