#include "lumbra/ui/editor/search/SynSearch.h"

#include "lumbra/ui/editor/search/SearchDialogs.h"
#include "tests/lumbra/ui/editor/EditorFixture.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QTest>

namespace {

using enum TSearchDirection;
using enum TSearchPurpose;

/// Types into the dialog's fields, one after the other, and presses Enter.
TDialogDriver::TStep Entering(const QStringList& texts)
{
    return [texts](QDialog& dialog) {
        for (const QString& text : texts) {
            QTest::keyClicks(dialog.focusWidget(), text);
            PressKey(dialog, text == texts.last() ? Qt::Key_Return : Qt::Key_Tab);
        }
    };
}

class TextSearch : public TEditorTest {
protected:
    TextSearch() { Editor.OnReplaceText = {&Search, &TSynSearch::SynEditorReplaceText}; }

    QString Again(TSearchDirection direction)
    {
        Search.DoSearchReplaceText(Editor, Find, direction);
        return State();
    }

    TSynSearch Search;
    TTextSearchOptions& Options = Search.SearchOptions;
};

TEST_F(TextSearch, NextAndPreviousStartBesideTheMatch)
{
    Load("ab ab ab¦");
    const TDialogDriver user({Entering({"ab"}), Pressing("OK")});
    Search.ShowSearchReplaceDialog(Editor, Find);
    EXPECT_EQ(State(), "^ab¦ ab ab");
    EXPECT_EQ(Again(Forward), "ab ^ab¦ ab");
    EXPECT_EQ(Again(Backward), "¦ab^ ab ab");
    EXPECT_EQ(Again(Forward), "ab ^ab¦ ab");
    EXPECT_EQ(Again(Forward), "ab ab ^ab¦");
    EXPECT_EQ(Again(Forward), "ab ab ab¦");
    EXPECT_EQ(user.Texts().last(), "Text not found");
}

TEST_F(TextSearch, TheSelectedRangeHoldsUntilTheUserSelectsAnother)
{
    Options = {.gbSearchFromCaret = true, .gbSearchSelectionOnly = true, .gsSearchText = "a", .gsReplaceText = "xyz"};
    Load("a ^a a a¦ a");
    const TDialogDriver user({Pressing("Yes"), Pressing("Cancel"), Pressing("OK")});
    EXPECT_EQ(Again(Forward), "a ^a¦ a a a");
    Search.DoSearchReplaceText(Editor, Replace, Forward);
    EXPECT_EQ(State(), "a xyz ^a¦ a a");
    EXPECT_EQ(Again(Forward), "a xyz a ^a¦ a");
    EXPECT_EQ(Again(Forward), "a xyz a a¦ a");
    Editor.SelectAll();
    EXPECT_EQ(Again(Forward), "^a¦ xyz a a a");
}

TEST_F(TextSearch, ReplacingAsksAboutTheTextThatWasFound)
{
    Load("¦a1 a2 a3 a4 a5");
    Options.gbSearchRegex = true;
    const TDialogDriver user(
        {Entering({"a.", "a2"}), Pressing(Qt::Key_Return), Pressing("No"), Pressing("Yes to all")});
    Search.ShowSearchReplaceDialog(Editor, Replace);
    EXPECT_EQ(Editor.GetText(), "a2 a2 a3 a2 a2");
    EXPECT_THAT(user.Texts()[2].toStdString(), testing::HasSubstr("Replace this occurence of \"a3\"?"));
    EXPECT_FALSE(Editor.findChild<TConfirmReplaceDialog*>());
}

TEST_F(TextSearch, SkippingEveryMatchIsNoFailure)
{
    Load("¦abc abc");
    Options = {.gsSearchText = "abc", .gsReplaceText = "abc"};
    const TDialogDriver nobody;
    Search.DoSearchReplaceText(Editor, Replace, Forward);
    EXPECT_FALSE(Editor.GetModified());
}

TEST_F(TextSearch, TheQuestionNeverCoversTheMatch)
{
    Editor.setGeometry(50, 200, 700, 300);
    Editor.SetText("a" + QString(Editor.GetLinesInWindow() - 3, u'\n') + "a");
    Options = {.gsSearchText = "a", .gsReplaceText = "b"};
    const auto topOfMatch = [&] {
        return Editor.viewport()->mapToGlobal(Editor.RowColumnToPixels(Editor.GetDisplayXY())).y();
    };
    const TDialogDriver user({[&](QDialog& dialog) {
                                  EXPECT_EQ(dialog.y(), topOfMatch() + Editor.GetLineHeight() + 4);
                                  PressButton(dialog, "No");
                              },
                              [&](QDialog& dialog) {
                                  EXPECT_EQ(dialog.y() + dialog.frameSize().height(), topOfMatch() - 4);
                                  PressKey(dialog, Qt::Key_Escape);
                              }});
    Search.DoSearchReplaceText(Editor, Replace, Forward);
}

TEST_F(TextSearch, HistoriesKeepTheTenNewestEntries)
{
    Load("¦");
    Options.gsSearchTextHistory = "1\n2\nabc\n4\n5\n6\n7\n8\n9\n10";
    Options.gsReplaceTextHistory = "1\nxy";
    const TDialogDriver user(
        {Entering({"ABC", "XY"}), Pressing("OK"), Entering({"4"}), Pressing("OK"), [](QDialog& dialog) {
             QTest::keyClicks(dialog.focusWidget(), "cancelled");
             PressKey(dialog, Qt::Key_Escape);
         }});
    Search.ShowSearchReplaceDialog(Editor, Replace);
    Search.ShowSearchReplaceDialog(Editor, Find);
    Search.ShowSearchReplaceDialog(Editor, Find);
    EXPECT_EQ(Options.gsSearchText, "4");
    EXPECT_EQ(Options.gsSearchTextHistory, "4\nABC\n1\n2\nabc\n5\n6\n7\n8\n9");
    EXPECT_EQ(Options.gsReplaceTextHistory, "XY\n1");
}

} // namespace
