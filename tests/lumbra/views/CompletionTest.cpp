#include "lumbra/views/completion/CompletionProposal.h"
#include "tests/support/program/TestProgram.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QDeadlineTimer>
#include <QTest>

using testing::ElementsAre;

namespace {

struct CodeCompletion : testing::Test {
    CodeCompletion()
    {
        Program.OpenNew("create table orders(id, [from]); create table [order](nothing_, [returning]);"
                        "create table [a b]([x\\y]); insert into [order] values (1, 2); insert into [a b] values (3)");
        Program.RunSQL("create temp table scratch(s)");
        EXPECT_TRUE(WaitUntil([this] { return Program.Main().GetCurrentMetadata()->FindObject("temp.scratch"); }));
        Editor().SetText({});
        Editor().setFocus();
    }

    TZentSynMemo& Editor() const { return Program.ScriptView().SynMemo(); }
    static const TProposalPopup& Popup() { return GetCompletionProposal().Popup(); }

    /// "^" is Ctrl+Space and "↓" and "↑" are the arrows. Timers fire after each key.
    void Type(const QString& keys) const
    {
        for (const QChar key : keys) {
            QWidget* receiver = &Editor();
            if (key == u'^')
                QTest::keyClick(receiver, Qt::Key_Space, Qt::ControlModifier);
            else if (key == u'↓' || key == u'↑')
                QTest::keyClick(receiver, key == u'↓' ? Qt::Key_Down : Qt::Key_Up);
            else
                QTest::keyClick(receiver, key.toLatin1());
            QTest::qWait(1);
            ProcessEvents();
        }
    }

    /// The texts to insert that are offered at the "|".
    static QString Offered(QString script)
    {
        const qsizetype caret = script.indexOf(u'|');
        const auto context = Completion::TCaretContext::At(script.remove(caret, 1), caret);
        QStringList texts;
        for (const auto& item : Completion::BuildProposals(context, GetCompletionProposal(), nullptr)) {
            if (item.Name.startsWith(context.Input(), Qt::CaseInsensitive))
                texts.append(item.InsertText);
        }
        return texts.join(u',');
    }

    TTestProgram Program{[](TLumbraSettings& settings) { settings.SetQuoteChars(qcBrackets); }};
};

} // namespace

TEST_F(CodeCompletion, OffersWhatMayFollow)
{
    const QString afterParent = "DEFERRABLE,MATCH,NOT DEFERRABLE,NOT NULL,ON DELETE,ON UPDATE";
    const QString afterType = "CHECK,COLLATE,CONSTRAINT,DEFAULT,NOT NULL,PRIMARY KEY,REFERENCES,UNIQUE";
    const QString tableConstraints = "CHECK,CONSTRAINT,FOREIGN KEY,PRIMARY KEY,UNIQUE";
    const std::pair<QString, QString> cases[] = {
        {"select 1; cr|", "CREATE INDEX,CREATE TABLE,CREATE TEMPORARY TABLE,CREATE TEMPORARY TRIGGER,"
                          "CREATE TEMPORARY VIEW,CREATE TRIGGER,CREATE VIEW,CREATE VIRTUAL TABLE"},
        {"create trigger x |", "AFTER,BEFORE,INSTEAD OF"},
        {"select * f|", "FROM"},
        {"select o.| from orders as o; select 2", "[from],id,*"},
        {"select q.r| from main.[order] q", "[returning]"},
        {"select * from orders, or|", "[order],orders"},
        {"select * from (select 1, di|", "DISTINCT"},
        {"select * from temp.|", "scratch"},
        {"select * from \"a |", "[a b]"},
        {"create table n(a references orders(|", "[from],id"},
        {"update [order] set [returning] = 1, nothi|", "nothing_"},
        {"update main.[order] set nothing_ = 1 where retu|", "[returning]"},
        {"create table orders(|", ""},
        {"select 1 collate no|", "NOCASE"},
        {"create table n(a int references p |", afterParent},
        {"create table n(a references p(x) |", afterParent},
        {"create table n(foreign key(a, b) references p(x, y) |", afterParent},
        {"create table n(a varchar(50) |", afterType},
        {"create table n(a decimal(10,2) |", afterType},
        {"create table n(a int, |", tableConstraints},
        {"create table n(a varchar(50), |", tableConstraints},
        {"create table n(a decimal(10,2), |", tableConstraints},
        {"create table n(a int check (a in (1, 2)), |", tableConstraints},
        {"create table n(a int, check (coalesce(a, nu|", "NULL,NUMBER,NUMERIC"},
        {"detach database |", "main,[temp]"},
        {"attach database 'x' |", "AS"},
        {"select load_extension('x', |", "'sqlite3_extension_init'"},
        {"replace into orders |", "SELECT,DEFAULT VALUES,VALUES"},
        {"replace into orders(|", "[from],id"},
        {"replace into orders(id) |", "SELECT,VALUES"},
        {"replace into main.|", "[a b],[order],orders"},
        {"replace into orders select replace(id, 1, 2), 3 from orders wh|", "WHEN,WHERE"},
        {"create view v |", "AS"},
        {"create view main.v |", "AS"},
        {"create view v(a, b) |", "AS"},
        {"create view v as with w as (select * from main.orders wh|", "WHEN,WHERE"},
        {"delete from main.orders |", "INDEXED BY,NOT INDEXED,WHERE"},
        {"delete from temp.scratch |", "INDEXED BY,NOT INDEXED,WHERE"},
        {"alter table main.orders |", "ADD COLUMN,RENAME TO"},
        {"analyze main.|", "[a b],[order],orders"},
    };
    for (const auto& [script, expected] : cases)
        EXPECT_EQ(Offered(script), expected) << script;
}

TEST_F(CodeCompletion, APopupThatOpensByItselfNeverChangesWhatIsTyped)
{
    GetCompletionProposal().SetTimerInterval(0);
    Type("select o.id, count(o.id) from orders o");
    EXPECT_TRUE(Popup().IsOpen());
    Type("\rwhere 'or");
    EXPECT_FALSE(Popup().IsOpen());
    Type("' -- or");
    EXPECT_FALSE(Popup().IsOpen());
    EXPECT_EQ(Editor().GetText().remove(u'\r'), "select o.id, count(o.id) from orders o\nwhere 'or' -- or");

    Editor().SetText({});
    Type("select * from ord↓↓ ");
    EXPECT_EQ(Editor().GetText(), "select * from orders ");

    Editor().SetText({});
    Type("select *\rfrom or↑ ");
    EXPECT_EQ(Editor().GetText().remove(u'\r'), "select  *\nfrom or");
}

TEST_F(CodeCompletion, APhraseMayBeTypedToItsEndThoughAnotherIsSelected)
{
    Program.Settings().SetCodeCompletionAutoInvoke(false);
    Type("create table n(a references orders ^on update ^ca, b references orders ^not null, c references orders ^on↓ ");
    EXPECT_EQ(Editor().GetText(), "create table n(a references orders on update CASCADE, b references orders not null, "
                                  "c references orders ON UPDATE ");
}

TEST_F(CodeCompletion, ThePopupLeavesKeyboardAndMouseToTheWindowAndClosesWhenTheUserTurnsAway)
{
    const std::function<void()> turnsAway[] = {
        [this] { QTest::mouseClick(Editor().viewport(), Qt::LeftButton); },
        [this] { Program.Tree().setFocus(); },
        [this] { QTest::keyClick(&Editor(), Qt::Key_F5); },
    };
    for (const auto& turnAway : turnsAway) {
        Editor().SetText({});
        Editor().setFocus();
        Type("select * from orders^");
        ASSERT_TRUE(Popup().IsOpen());
        EXPECT_EQ(QApplication::activePopupWidget(), nullptr);
        turnAway();
        EXPECT_FALSE(Popup().IsOpen());
    }
}

TEST_F(CodeCompletion, AnItemTakesThePlaceOfAQuotedNameWithBothItsQuotes)
{
    const std::pair<QString, QString> cases[] = {
        {"select * from [a |] x", "select * from [a b] x"},
        {"select * from \"ord|ers\"", "select * from [order]"},
        {"select * from \"a |, \"order\"", "select * from [a b], \"order\""},
    };
    for (auto [script, expected] : cases) {
        const int caret = int(script.indexOf(u'|'));
        Editor().SetText(script.remove(caret, 1));
        Editor().SetCaretXY({caret + 1, 1});
        Type("^\r");
        EXPECT_EQ(Editor().GetText(), expected);
    }
}

TEST_F(CodeCompletion, DoesNotWaitForAFileThatIsLocked)
{
    Program.RunSQL("pragma busy_timeout = 60000");
    const TOtherProgram lock(Program.Folder().Path("test.db"), "begin exclusive;");
    const QDeadlineTimer deadline(30'000);
    EXPECT_EQ(Offered("select x.| from misspelt x"), "*");
    EXPECT_FALSE(deadline.hasExpired());
}

TEST_F(CodeCompletion, AStatementPutTogetherFromItsItemsRuns)
{
    Program.Settings().SetCodeCompletionAutoInvoke(false);
    Type("^sel * ^\r ^order,^a\t");
    EXPECT_EQ(Editor().GetText(), "SELECT * FROM [order],[a b]");
    Program.Trigger("acExecuteSQL");
    EXPECT_THAT(Program.Result(),
                ElementsAre(testing::ResultOf([](const QString& row) { return row.right(5); }, "1|2|3")));
}

TEST_F(CodeCompletion, OffersNothingWhenNamesFailAndForgetsAnEditorThatEnds)
{
    GetCompletionProposal().OnGetViewNames = [](QObject*, QStringList&) { throw Exception("locked"); };
    Type("select * from ^");
    EXPECT_FALSE(Popup().IsOpen());

    auto editor = std::make_unique<TZentSynMemo>();
    GetCompletionProposal().AddEditor(*editor);
    ShowActive(*editor);
    QTest::keyClick(editor.get(), Qt::Key_Space, Qt::ControlModifier);
    EXPECT_TRUE(Popup().IsOpen());
    editor.reset();
    EXPECT_FALSE(Popup().IsOpen());
}
