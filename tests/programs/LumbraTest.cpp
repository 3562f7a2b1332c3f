#include "tests/support/screen/TestScreen.h"
#include "tests/support/sqlite/TestDatabase.h"

namespace {

/// The places of the View menu's first entries.
enum class TView { Tree, DatabaseTab, DataTab, DDLTab, DesignTab, SQLTab };

constexpr QSize WindowSize(1024, 720);
constexpr QPoint FirstTable(100, 108);
constexpr QPoint AddButton(951, 156);
constexpr QPoint ApplyButton(860, 680);

/// One run of the real program, and a user who waits for it after each key.
class TLumbraRun {
public:
    TLumbraRun(const TTestScreen& screen, const QStringList& arguments)
        : FScreen(screen), FProgram(screen, PROGRAMS "lumbra", arguments)
    {
        Await("Lumbra Solo");
        FScreen.Resize(WindowSize);
        FProgram.AwaitRest();
    }

    void Await(const QString& window) const
    {
        const testing::AssertionResult found = FScreen.AwaitWindow(window);
        Assert(found, found.message());
        FProgram.AwaitRest();
    }
    void Press(const QString& keys) const
    {
        for (const QString& key : keys.split(u' ')) {
            FScreen.Press(key);
            FProgram.AwaitRest();
        }
    }
    void Type(const QString& text) const
    {
        FScreen.Type(text);
        FProgram.AwaitRest();
    }
    void Click(QPoint place) const
    {
        FScreen.Click(place);
        FProgram.AwaitRest();
    }
    void Show(TView view) const { Press("alt+v" + QString(" Down").repeated(int(view)) + " Return"); }
    testing::AssertionResult Quit()
    {
        FScreen.CloseWindow();
        return FProgram.EndsWell();
    }

private:
    const TTestScreen& FScreen;
    TProgramOnScreen FProgram;
};

TEST(Lumbra, AUserEditsQueriesAndDesignsAndFindsEverythingAgain)
{
    const TTestScreen screen;
    const TTempFolder folder;
    const QString file = folder.Path("zoo.db");
    RunShell(file, "create table pets(name text, legs integer); insert into pets values ('cat', 3), ('hen', 2);");
    const auto awaitRows = [&](const QString& expected) {
        const auto rows = [&] { return RunShell(file, "select * from pets;").join(u' '); };
        EXPECT_TRUE(WaitUntil([&] { return rows() == expected; })) << rows() << " instead of " << expected;
    };

    TLumbraRun first(screen, {file});
    first.Click(FirstTable);
    first.Show(TView::DataTab);
    // The last key begins a new row, which stays empty and must not stand in the way of quitting.
    first.Press("Right Right 4 Return Down");
    awaitRows("cat|4 hen|2");

    first.Show(TView::SQLTab);
    first.Type("insert into pets(name, legs) values ('ant', 6)");
    first.Press("F5");
    awaitRows("cat|4 hen|2 ant|6");

    first.Show(TView::DesignTab);
    first.Press("ctrl+Tab");
    first.Click(AddButton);
    first.Await("Column Editor");
    first.Type("age");
    first.Press("Return");
    first.Await("Lumbra Solo");
    first.Click(ApplyButton);
    awaitRows("cat|4| hen|2| ant|6|");
    ASSERT_TRUE(first.Quit());
    EXPECT_EQ(RunShell(file, "select name from sqlite_master; select name from pragma_table_info('pets');").join(u' '),
              "pets name legs age");

    // The script runs once more only if both it and the database have come back.
    TLumbraRun second(screen, {});
    second.Show(TView::SQLTab);
    second.Press("F5");
    awaitRows("cat|4| hen|2| ant|6| ant|6|");
    EXPECT_TRUE(second.Quit());
}

} // namespace
