// What a user waits for in the main window, each until it is painted.

#include "bench/lumbra/views/BenchWindow.h"
#include "bench/support/Comparison.h"
#include "lumbra/shell/run/Splash.h"
#include "lumbra/shell/sql/SQLViewModel.h"
#include "lumbra/views/common/MenuBuilder.h"
#include "lumbra/views/sql/SQLView.h"
#include "lumbra/views/startup/Program.h"
#include "lumbra/views/window/MainViewPanel.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Form.h"
#include "tests/support/engine/BareEngine.h"

#include <QApplication>
#include <QProcess>
#include <QTemporaryDir>
#include <QTest>

namespace {

/// In a process of its own, because much of a start happens only once.
[[noreturn]] void StartAndLeave(const QString& side)
{
    if (side == "ours") {
        const TWindow window;
        std::_Exit(0);
    }
    QMainWindow window;
    window.menuBar()->addMenu("&File");
    window.resize(WindowSize);
    window.show();
    Settle();
    std::_Exit(0);
}

void CompareStart()
{
    const auto start = [](const QString& side) {
        Assert(QProcess::execute(QApplication::applicationFilePath(), {side}) == 0, "The start failed");
    };
    Compare(
        {.Name = "window: start", .Ours = [&] { start("ours"); }, .Reference = [&] { start("bare"); }, .Rounds = 11});
}

void CompareOpening(const TWindow& window, const QString& file)
{
    const qint64 tables = ScaledSize(2000);
    const QString attach = Format("attach '%s' as f;", file);
    QString script = attach + "begin;";
    for (int number = 0; number < tables; ++number) {
        script += QString("create table f.t%1(id integer primary key, name text not null, price real, note text);"
                          "create index f.n%1 on t%1(name); create index f.p%1 on t%1(price, name);")
                      .arg(number);
    }
    TBareEngine(script + "commit;");

    const TObjectTree& tree = window.Program.MainForm().findChild<TLumbraMainViewPanel*>()->Tree();
    const auto open = [&] {
        window.Main.OpenRecentDatabase(nullptr, file);
        Settle();
        Assert(tree.topLevelItem(0)->childCount() == tables, "The tree is not complete");
    };
    const auto read = [&] {
        TBareEngine bare(attach);
        KeepResult(bare.Run("select * from f.sqlite_master"));
        for (int number = 0; number < tables; ++number)
            bare.Prepare("select * from f.t" + QByteArray::number(number));
    };
    Compare({"window: open 2,000 tables", open, read, [&] { window.Main.GetMetadataList()->CloseAllDatabases(); }});
}

void OpenEmptyDatabase(const TWindow& window)
{
    window.Main.GetMetadataList()->CloseAllDatabases();
    window.Trigger("acFileNewMemory");
}

QString MakeDump(qint64 size)
{
    QString dump = "BEGIN;\nCREATE TABLE t(id INTEGER PRIMARY KEY, name TEXT, price REAL, note TEXT);\n";
    for (int id = 1; dump.size() < size; ++id)
        dump += QString("INSERT INTO t VALUES(%1,'Customer number %1',%1.25,'It''s a note of the usual length');\n")
                    .arg(id);
    return dump + "COMMIT;\n";
}

void CompareDump(const TWindow& window)
{
    const QString dump = MakeDump(ScaledSize(100'000'000));
    Compare({.Name = "window: run a dump of 100 MB",
             .Ours = [&] { window.Trigger("acExecuteSQL"); },
             .Reference = [&] { TBareEngine{dump}; },
             .Prepare =
                 [&] {
                     window.Script(dump);
                     OpenEmptyDatabase(window);
                 },
             .Rounds = 3});
}

void CompareFirstRows(const TWindow& window)
{
    OpenEmptyDatabase(window);
    const auto run = [&](const QString& sql) {
        const TLumbraSQLViewModel& tab = window.Script(sql);
        window.Trigger("acExecuteSQL");
        Assert(!tab.GetDataSet()->IsEmpty(), "There are no rows");
    };
    run(Format("create table large as with recursive c(n) as (select 1 union all select n + 1 from c limit %d) "
               "select n, 'Name ' || n as name, n / 4.0 as price from c;"
               "create table small as select * from large limit 1000; select 1",
               ScaledSize(1'000'000)));
    Compare({.Name = "window: first rows of 1,000,000 against 1,000",
             .Ours = [&] { run("select * from large"); },
             .Reference = [&] { run("select * from small"); },
             .Rounds = 21});
}

void CompareArrowKeys(const TWindow& window)
{
    const auto editorWith = [&](qint64 size) {
        window.Trigger("acNewSQLTab");
        CheckedCast<TLumbraSQLViewModel>(window.Main.GetSelectedViewModel())->SetSQL(MakeDump(size));
        return window.Main.GetSelectedViewModel()->GetViewContainer()->findChild<TLumbraSQLView*>();
    };
    const auto walk = [](TLumbraSQLView* view) {
        view->BringForward();
        for (int step = 0; step < 200; ++step) {
            QTest::keyClick(&view->SynMemo(), step % 100 < 50 ? Qt::Key_Down : Qt::Key_Up);
            Settle();
        }
    };
    TLumbraSQLView* large = editorWith(ScaledSize(10'000'000));
    TLumbraSQLView* small = editorWith(10'000);
    Compare({"window: 200 arrow keys in 10 MB against 10 KB", [&] { walk(large); }, [&] { walk(small); }});
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    qputenv("QT_LOGGING_RULES", "default.warning=false");
    const QApplication application(argc, argv);
    SetExceptionHandler([](const Exception& failure) { qFatal("%s", failure.what()); });
    if (argc > 1)
        StartAndLeave(argv[1]);

    const QTemporaryDir home;
    qputenv("XDG_DATA_HOME", home.path().toUtf8());
    // The first start writes the settings file that the measured ones read.
    TLumbraProgram{};
    CompareStart();

    const TWindow window;
    CompareOpening(window, home.filePath("tables.db"));
    CompareFirstRows(window);
    CompareDump(window);
    CompareArrowKeys(window);
    CompareDataViews(window, home.path());
    CompareDesignViews(window);
}
