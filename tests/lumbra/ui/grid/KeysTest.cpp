#include "tests/lumbra/ui/grid/GridFixture.h"

#include <QClipboard>

namespace {

/// As TypeKeys, with "✎" for F2, "⇤" for Shift+Tab, "⇞" for Shift+Enter, "⇱" and "⇲" for Home and End, "⌫" for
/// Backspace and "+" for Insert.
void Play(TShownGrid& grid, const QString& keys)
{
    static const QHash<QChar, QKeyCombination> Named{{u'✎', Qt::Key_F2},
                                                     {u'⇤', Qt::SHIFT | Qt::Key_Backtab},
                                                     {u'⇞', Qt::SHIFT | Qt::Key_Return},
                                                     {u'⇱', Qt::Key_Home},
                                                     {u'⇲', Qt::Key_End},
                                                     {u'⌫', Qt::Key_Backspace},
                                                     {u'+', Qt::Key_Insert}};
    for (const QChar key : keys) {
        if (const auto named = Named.find(key); named != Named.end())
            grid.Press(named->key(), named->keyboardModifiers());
        else
            TypeKeys(grid, key);
    }
}

/// What a rule makes of the middle one of three rows. "=" is the value that was there, and "@" the one that was typed.
struct TRule {
    const char* Name;
    const char* Keys;
    QStringList Rows;
    TEnterKey Enter = ekDown;
};

const TRule Rules[] = {
    {"a character replaces the value", "@↑", {"=|a|b", "@|c|d", "=|e|f"}},
    {"Backspace empties the cell", "⌫1↑", {"=|a|b", "1|c|d", "=|e|f"}},
    {"F2 opens behind the text", "✎1↑", {"=|a|b", "=1|c|d", "=|e|f"}},
    {"Esc drops the cell's text", "@⎋↑", {"=|a|b", "=|c|d", "=|e|f"}},
    {"typed, then Right goes on", "@→new↑", {"=|a|b", "@|new|d", "=|e|f"}},
    {"typed, then Left goes on", "→new←@↑", {"=|a|b", "@|new|d", "=|e|f"}},
    {"typed, then Down goes on", "@↓@↑", {"=|a|b", "@|c|d", "@|e|f"}},
    {"typed, then Up goes on", "@↑@↓", {"@|a|b", "@|c|d", "=|e|f"}},
    {"F2, then Left and Right stay in the text", "✎1←→2↑", {"=|a|b", "=12|c|d", "=|e|f"}},
    {"F2, then Home and End stay in the text", "✎⇱1⇲2↑", {"=|a|b", "1=2|c|d", "=|e|f"}},
    {"typed, F2, then Left stays in the text", "12✎←3↑", {"=|a|b", "132|c|d", "=|e|f"}},
    {"F2, then Down goes on", "✎1↓@↑", {"=|a|b", "=1|c|d", "@|e|f"}},
    {"Tab goes on", "⇥new⇥newer↑", {"=|a|b", "=|new|newer", "=|e|f"}},
    {"Shift+Tab goes back", "@⇤new↑", {"=|a|new", "@|c|d", "=|e|f"}},
    {"behind the last column comes the next row", "⇥⇥new⇥@↑", {"=|a|b", "=|c|new", "@|e|f"}},
    {"Enter goes down", "@↵@↑", {"=|a|b", "@|c|d", "@|e|f"}},
    {"Enter passes over a value", "↵@↑", {"=|a|b", "=|c|d", "@|e|f"}},
    {"Enter goes down behind Tab, too", "⇥new↵newer↑", {"=|a|b", "=|new|d", "=|newer|f"}},
    {"Shift+Enter goes up", "@⇞@↓", {"@|a|b", "@|c|d", "=|e|f"}},
    {"Enter goes on as Tab", "@↵new↵↵@↑", {"=|a|b", "@|new|d", "@|e|f"}, ekRight},
    {"behind the last row comes a new one", "↓@↵@↵@↑", {"=|a|b", "=|c|d", "@|e|f", "@||", "@||"}},
    {"an empty new row stays", "↓↓↓⇥⇥⇥↵@↵", {"=|a|b", "=|c|d", "=|e|f", "@||"}},
    {"Down keeps the column", "⇥↓↓new↓newer↑", {"=|a|b", "=|c|d", "=|e|f", "|new|", "|newer|"}},
    {"Enter and Tab begin a row with its first column",
     "↓⇥new↵@⇥⇥newer⇥@↑",
     {"=|a|b", "=|c|d", "=|new|f", "@||newer", "@||"}},
    {"Insert begins a row, and behind it the next one", "⇥+@↵@↓", {"=|a|b", "=|c|d", "=|e|f", "@||", "@||"}},
    {"behind Esc in an empty new row no row is current", "+⎋@⇥@↵@", {"=|a|b", "=|c|d", "=|e|f"}},
    {"an arrow chooses one then", "↓↓⎋@↓@↑", {"=|a|b", "=|c|d", "@|e|f"}},
};

} // namespace

TEST(GridKeys, DoTheSameWhateverTheColumnHolds)
{
    const QString note = QString("Called on Monday about the roof, which has been leaking. ").repeated(2).trimmed();
    const std::tuple<const char*, QString, const char*> kinds[] = {{"text", note, "see the letter"},
                                                                   {"varchar(60)", "Anna Berg", "Eva"},
                                                                   {"text", "", "Sala"},
                                                                   {"integer", "207", "33"}};
    for (const auto& [type, value, typed] : kinds) {
        for (const TRule& rule : Rules) {
            SCOPED_TRACE(Format("%s, in %s with \"%s\"", rule.Name, type, value));
            TTestDatabase db(Format("create table t(v %s, w text, x text);"
                                    "insert into t values ('%s', 'a', 'b'), ('%s', 'c', 'd'), ('%s', 'e', 'f')",
                                    type, value, value, value));
            TOpenTable table(db, "t");
            TShownGrid grid(table);
            grid.SetEnterKey(rule.Enter);
            grid.Click(1, 0);
            const TDialogDriver nobody;
            Play(grid, QString(rule.Keys).replace(u'@', typed));
            table.CheckBrowseMode();
            EXPECT_EQ(db.Shell("select * from t"),
                      QStringList(rule.Rows).replaceInStrings("=", value).replaceInStrings("@", typed));
        }
    }
}

TEST(GridKeys, PassOverWhatSQLiteNumbers)
{
    const std::tuple<const char*, const char*, QStringList> cases[] = {
        {"Tab", "→→new⇥newer↑", {"1|Ann|new", "2|newer|2"}},
        {"Shift+Tab", "↓→new⇤newer↓", {"1|Ann|newer", "2|new|2"}},
        {"a new row", "+Eva↵Lea⇥3⇥Mia↓", {"1|Ann|1", "2|Ben|2", "3|Eva|", "4|Lea|3", "5|Mia|"}},
        {"a new row by Down", "↓↓Eva↓", {"1|Ann|1", "2|Ben|2", "3|Eva|"}},
        {"a click", "↓✎⌫7↑", {"1|Ann|1", "7|Ben|2"}},
    };
    for (const auto& [way, keys, rows] : cases) {
        SCOPED_TRACE(way);
        TTestDatabase db("create table t(id integer primary key, name text, phone text);"
                         "insert into t values (1, 'Ann', '1'), (2, 'Ben', '2')");
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        Play(grid, keys);
        table.CheckBrowseMode();
        EXPECT_EQ(db.Shell("select * from t"), rows);
        grid.Click(1, 0);
        const THandledFailures failures;
        grid.Type("5");
        grid.EditCell();
        EXPECT_EQ(failures.Messages().size(), 1);
        EXPECT_FALSE(grid.IsEditorFocused());
    }
}

TEST(GridKeys, DoNothingWhereTheCurrentRecordIsGone)
{
    for (const char* keys : {"9⇥9↵9", "⌫↵9", "✎9⇤9"}) {
        TTestDatabase db(NumberedTable(5));
        TOpenTable table(db, "t");
        TShownGrid grid(table);
        const THandledFailures failures;
        grid.Click(2, 0);
        db.Shell("delete from t where id = 3");
        table.RefreshUnasked([&] { table.Refresh(); });
        EXPECT_EQ(grid.View.GetCurrentRow(), -1);
        Play(grid, keys);
        EXPECT_THAT(failures.Messages(), IsEmpty());
        EXPECT_EQ(table.GetState(), dsBrowse);
        EXPECT_EQ(grid.View.GetCurrentRow(), -1);
        // The next one has come to its place.
        Play(grid, "↓→new↑");
        EXPECT_THAT(db.Shell("select id from t where name = 'new'"), ElementsAre("4"));
    }
}
