#include "lumbra/ui/editor/AutoComplete.h"

#include "lumbra/ui/settings/DefaultCodeTemplates.h"
#include "tests/lumbra/ui/editor/EditorFixture.h"

#include <QMenu>
#include <QTest>

namespace {

class CodeTemplates : public TEditorTest {
protected:
    CodeTemplates()
    {
        Templates.SetText(DefaultCodeTemplates() + "\n\n[cat | Join]\n[a] || |b| || c\n");
        Templates.AddEditor(Editor);
    }

    QString Expanded(const QString& before)
    {
        Load(before);
        QTest::keyClick(&Editor, Qt::Key_J, Qt::ControlModifier);
        return State();
    }

    TAutoComplete Templates;
};

TEST_F(CodeTemplates, ReplaceTheShortcutInFrontOfTheCaret)
{
    EXPECT_EQ(ParseCodeTemplates(GetAutoComplete().GetText()).size(), 46U);
    const std::pair<const char*, const char*> cases[] = {
        {"(SSF¦)", "(SELECT * FROM ¦ ;)"},
        {"vc¦x", "VACUUM;¦x"},
        {"i¦", "INSERT INTO\n  ¦ ( )\nVALUES\n  ( );"},
        {"ctbd¦", "CREATE TRIGGER ¦ \nBEFORE DELETE\nON\nBEGIN\n\nEND;"},
        {"a\r\n\tut¦", "a\r\n\tUPDATE ¦\r\n\tSET\r\n\tWHERE ;"},
        {"cat¦", "[a] || ¦b| || c"},
        {"xssf¦", "xssf¦"},
        {"ssf ¦", "ssf ¦"},
    };
    for (const auto& [before, after] : cases) {
        EXPECT_EQ(Expanded(before), after);
        Editor.Undo();
        EXPECT_EQ(State(), before);
    }
}

TEST_F(CodeTemplates, ASharedShortcutOffersAMenu)
{
    EXPECT_EQ(Expanded("ct¦"), "ct¦");
    auto* menu = Editor.findChild<QMenu*>();
    ASSERT_TRUE(menu && menu->isVisible());
    EXPECT_EQ(menu->actions().first()->text(), "COMMIT TRANSACTION");
    QTest::keyClick(menu, Qt::Key_Down);
    QTest::keyClick(menu, Qt::Key_Return);
    EXPECT_EQ(State(), "CREATE TABLE ¦ ( );");
}

TEST_F(CodeTemplates, DoNothingWhenDisabledReadOnlyOrRemoved)
{
    Templates.SetEnabled(false);
    EXPECT_EQ(Expanded("vc¦"), "vc¦");
    Templates.SetEnabled(true);
    Editor.SetReadOnly(true);
    EXPECT_EQ(Expanded("vc¦"), "vc¦");
    Editor.SetReadOnly(false);
    Templates.RemoveEditor(Editor);
    EXPECT_EQ(Expanded("vc¦"), "vc¦");
}

} // namespace
