#include "lumbra/views/completion/CompletionProposal.h"
#include "tests/support/program/TestProgram.h"

#include <QAbstractItemView>
#include <QApplication>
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

    /// "^" is Ctrl+Space and "↓" the arrow. Each key goes where the desktop would send it, and timers fire after it.
    void Type(const QString& keys) const
    {
        for (const QChar key : keys) {
            QWidget* receiver = Popup().IsOpen() ? Popup().popup() : static_cast<QWidget*>(&Editor());
            if (key == u'^')
                QTest::keyClick(receiver, Qt::Key_Space, Qt::ControlModifier);
            else if (key == u'↓')
                QTest::keyClick(receiver, Qt::Key_Down);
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
        {"create table orders(|", ""},
        {"select 1 collate no|", "NOCASE"},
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
