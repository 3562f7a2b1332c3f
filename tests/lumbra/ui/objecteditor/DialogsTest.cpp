#include "tests/lumbra/ui/objecteditor/Samples.h"

#include "lumbra/ui/objecteditor/ObjectDataSet.h"
#include "lumbra/ui/objecteditor/dialogs/DataSearchDialog.h"
#include "lumbra/ui/objecteditor/dialogs/InputQuery.h"
#include "lumbra/ui/objecteditor/dialogs/SelectFields.h"

#include <QTest>

using testing::ElementsAre;

namespace {

using Prompts = TObjectEditorTest;

/// In the text a tab, a line feed and a down arrow stand for their keys.
void Keys(QDialog& form, const QString& text)
{
    const QHash<QChar, Qt::Key> special{{u'\t', Qt::Key_Tab}, {u'\n', Qt::Key_Return}, {u'↓', Qt::Key_Down}};
    for (const QChar character : text) {
        if (special.contains(character))
            PressKey(form, special[character]);
        else
            QTest::keyClicks(form.focusWidget(), character);
    }
}

TDialogDriver::TStep Typing(const QString& text)
{
    return [text](QDialog& form) { Keys(form, text); };
}

} // namespace

TEST_F(Prompts, ALineIsAskedForAndMustDifferFromTheProposal)
{
    QString value;
    const TDialogDriver user({[](QDialog& form) {
                                  Keys(form, "\n");
                                  EXPECT_TRUE(form.isVisible());
                                  Keys(form, "new\n");
                              },
                              Pressing(Qt::Key_Escape), Pressing(Qt::Key_Escape)});
    EXPECT_TRUE(InputQuery("Rename", "Name, please", "old", value));
    EXPECT_EQ(value, "new");
    EXPECT_FALSE(InputQuery("Rename", "Name", value, TInputStyle::OneLine, TSameValue::Accept, "proposal"));
    EXPECT_EQ(value, "new");
    EXPECT_FALSE(InputQuery("Rename", "Name", "old", value));
    EXPECT_EQ(value, "old");
    EXPECT_EQ(user.Texts().first(), "Name, please");
}

TEST_F(Prompts, SeveralLinesReplaceTheProposalAndAreConfirmedWithCtrlEnterOrBehindATab)
{
    QString value;
    const TDialogDriver user({[](QDialog& form) {
                                  Keys(form, "a\nb\n\n");
                                  PressKey(form, Qt::Key_Return, Qt::ControlModifier);
                              },
                              Typing("c\t\n"), Pressing(Qt::Key_Escape)});
    EXPECT_TRUE(InputQuery("Value", "Text", "old", value, TInputStyle::Multiline));
    EXPECT_THAT(SplitLines(value), ElementsAre("a", "b"));
    EXPECT_TRUE(InputQuery("Value", "Text", "old", value, TInputStyle::Multiline));
    EXPECT_EQ(value, "c");
    EXPECT_FALSE(InputQuery("Value", "Text", "", value, TInputStyle::MultilineWithGutter));
}

TEST_F(Prompts, FieldsAreChosenByNameWhateverTheyLookLike)
{
    const QStringList names{"{number}", "RecNo", "Id"};
    const QStringList shown{"RecNo", "RecNo", "Id"};
    QStringList selected{"ID", "gone"};
    // Adds the second of the look-alikes, moves it up, and confirms from the list.
    const TDialogDriver user({Pressing(Qt::Key_Escape), Typing("↓\t \t\t\t\t \t\n")});

    EXPECT_FALSE(SelectFields(names, shown, selected, "Select"));
    EXPECT_THAT(selected, ElementsAre("ID", "gone"));
    EXPECT_TRUE(SelectFields(names, shown, selected, "Select"));
    EXPECT_THAT(selected, ElementsAre("RecNo", "Id"));
}

TEST_F(Prompts, TheHighlightedFieldIsMeantWhereNoneWasEverSelected)
{
    const struct {
        const char* Keys;
        QStringList Selected;
        TNoneSelected NoneSelected;
        QStringList Chosen;
    } cases[] = {
        {"↓\n", {}, TNoneSelected::Nothing, {"b"}},
        {"\n", {}, TNoneSelected::Nothing, {"a"}},
        {"\n", {}, TNoneSelected::AllColumns, {}},
        {"↓\n", {}, TNoneSelected::AllColumns, {"b"}},
        {"↓\n", {"a"}, TNoneSelected::Nothing, {"a"}},
        // Removes the only one.
        {"\t\t\t \n", {"a"}, TNoneSelected::Nothing, {}},
    };
    for (const auto& entry : cases) {
        QStringList selected = entry.Selected;
        const TDialogDriver user({Typing(entry.Keys)});
        EXPECT_TRUE(SelectFields({"a", "b"}, {"a", "b"}, selected, "Select", entry.NoneSelected));
        EXPECT_EQ(selected, entry.Chosen) << entry.Keys;
    }
}

TEST_F(Prompts, TheSearchDialogSearchesTheChosenFieldsAndRemembersThem)
{
    TZentObjectList<TPerson> people;
    for (const char* name : {"Ann", "Bob", "No 18"})
        people.Add(std::make_unique<TPerson>(name));
    TDLObjectDataSet dataSet;
    dataSet.SetShowRecNo(false);
    dataSet.SetItems(&people);
    dataSet.Open();
    TDataSearch search;
    const TDialogDriver user({Typing("18\t\t \t\n"), [](QDialog& chooser) {
                                  Keys(chooser, "\t ");
                                  PressButton(chooser, "OK");
                              }});

    EXPECT_EQ(ShowSearchDialog(search, dataSet), TSearchResult::Found);
    EXPECT_EQ(dataSet.GetCurrent(), people[2]);
    EXPECT_EQ(search.SearchOptions.gsFieldsTextHistory, "[Name]");
}
