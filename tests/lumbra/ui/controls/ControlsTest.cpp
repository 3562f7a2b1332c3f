#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Containers.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/UxGuide.h"
#include "lumbra/ui/controls/ViewPanel.h"
#include "platform/rtl/Rtti.h"
#include "platform/ui/Form.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QClipboard>
#include <QGridLayout>
#include <QGuiApplication>
#include <QMimeData>
#include <QTest>

namespace {

struct TFixedGuide : IUxGuide {
    explicit TFixedGuide(int horizontal) : Horizontal(horizontal) {}
    int GetHorzBaseUnits() const override { return Horizontal; }
    int GetVertBaseUnits() const override { return 16; }
    QFont GetMainFont() const override { return {}; }
    QWidget* GetMainForm() const override { return nullptr; }
    void SetMainForm(QWidget*) override {}
    void CheckModified() override {}

    int Horizontal;
};

TEST(UxGuide, MetricsRoundAndHaveLowerBounds)
{
    EXPECT_EQ(TFixedGuide(4).GetCommandButtonWidth(), 75);
    EXPECT_EQ(TFixedGuide(7).GetCommandButtonWidth(), 88);
    EXPECT_EQ(TFixedGuide(4).GetDefaultSplitterWidth(), 5);
    EXPECT_EQ(TFixedGuide(4).GetTextBoxHeight(), 24);
}

TEST(UxGuide, LayoutCodeRunsAtOnceAndAfterEachChangeOfTheMainFont)
{
    TForm main;
    GetUxGuide().SetMainForm(&main);
    QList<int> heights;
    TUxGuideNotify notify;
    const TNotifyEvent layOut = [&](QObject*) { heights << GetUxGuide().GetTextLabelHeight(); };
    auto shortLived = std::make_unique<QWidget>();
    notify.Add(&main, layOut);
    notify.Add(shortLived.get(), layOut);
    shortLived.reset();

    main.GetFont()->SetSize(30);
    ASSERT_EQ(heights.size(), 3);
    EXPECT_GT(heights[2], heights[0]);

    notify.Remove(&main, layOut);
    main.GetFont()->SetSize(10);
    EXPECT_EQ(heights.size(), 3);
}

TEST(Button, WidthFollowsTheCaptionAsItIsRead)
{
    const QString rest = " all of the changes that were made";
    const auto widthOf = [](const QString& caption) { return TZentButton(caption).GetOptimalWidth(); };
    EXPECT_EQ(widthOf("&Save" + rest), widthOf("Save" + rest));
    EXPECT_GT(widthOf("&&Save" + rest), widthOf("Save" + rest));
    EXPECT_EQ(widthOf(rest + "&"), widthOf(rest + "_"));

    TZentButton button("x");
    EXPECT_EQ(button.width(), GetUxGuide().GetCommandButtonWidth());
    SetPropValue(&button, "Caption", rest);
    EXPECT_EQ(button.width(), widthOf(rest));
}

TEST(Label, ShowsMarkupAsTextAndKeepsOneAlignmentWhenTheOtherChanges)
{
    TZentLabel label("<b></b><b></b>");
    EXPECT_GT(label.sizeHint().width(), TZentLabel("<b></b>").sizeHint().width());
    SetPropValue(&label, "Layout", "tlBottom");
    SetPropValue(&label, "Alignment", "taCenter");
    EXPECT_EQ(label.GetLayout(), tlBottom);
    EXPECT_EQ(label.GetAlignment(), taCenter);
}

TEST(Edits, LongValuesAreNotCut)
{
    const QString value(40'000, u'x');
    TZentEdit edit;
    TZentComboBox combo;
    edit.setText(value);
    combo.SetText(value);
    EXPECT_EQ(edit.text().size(), value.size());
    EXPECT_EQ(combo.currentText().size(), value.size());
}

TEST(Memo, KeepsLineBreaksAndNoBreakSpaces)
{
    TZentMemo memo;
    int changes = 0;
    memo.OnChange = [&](QObject*) { ++changes; };
    memo.SetText("a\u00A0b\r\nc\nd");
    memo.GetFont()->SetSize(20);
    memo.SetWordWrap(false);
    EXPECT_EQ(memo.GetText(), "a\u00A0b\r\nc\nd");
    EXPECT_EQ(changes, 1);

    QTest::keyClicks(&memo, "x");
    EXPECT_EQ(memo.GetText(), "xa\u00A0b\r\nc\nd");
    EXPECT_EQ(changes, 2);
}

TEST(Memo, EditsLeaveEveryOtherBreakAsItWas)
{
    const QString text = QString::fromUtf16(u"a\nb\r\nc\rd\u2028e\u2029f\uFDD0g\uFDD1\n\r\rh\r");
    TZentMemo memo;
    memo.SetText(text);
    QTest::keyClicks(&memo, "x");
    memo.moveCursor(QTextCursor::End);
    QTest::keyClicks(&memo, "y\rz");
    EXPECT_EQ(memo.GetText(), "x" + text + "y\r\nz");

    memo.selectAll();
    QTest::keyClick(&memo, Qt::Key_Delete);
    memo.undo();
    EXPECT_EQ(memo.GetText(), "x" + text + "y\r\nz");

    memo.moveCursor(QTextCursor::End);
    memo.SetText("1\n2\n3");
    QTest::keyClick(&memo, Qt::Key_Return, Qt::ShiftModifier);
    EXPECT_EQ(memo.GetText(), "\n1\n2\n3");
}

TEST(Memo, JoiningLinesRemovesOnlyTheBreakBetweenThem)
{
    TZentMemo memo;
    memo.SetText("a\r\r\n\nb\rc");
    QTest::keyClick(&memo, Qt::Key_Down);
    QTest::keyClick(&memo, Qt::Key_Delete);
    EXPECT_EQ(memo.GetText(), "a\r\nb\rc");
    QTest::keyClick(&memo, Qt::Key_Backspace);
    EXPECT_EQ(memo.GetText(), "a\nb\rc");
}

TEST(Memo, LinesFollowTypingAndChangeTheText)
{
    TZentMemo memo;
    QStringList reported;
    memo.OnChange = [&](QObject*) { reported = memo.GetLines()->Lines(); };
    memo.GetLines()->SetLines({"a", "b"});
    QTest::keyClicks(&memo, "x");
    EXPECT_EQ(reported, (QStringList{"xa", "b"}));
    memo.GetLines()->Add("");
    memo.GetLines()->Add("c");
    EXPECT_EQ(memo.GetText(), "xa\r\nb\r\n\r\nc");
}

TEST(Memo, PastesNothingFromAnEmptyClipboard)
{
    TZentMemo memo;
    memo.SetText("kept");
    memo.selectAll();
    QGuiApplication::clipboard()->setMimeData(new QMimeData);
    memo.paste();
    EXPECT_EQ(memo.GetText(), "kept");
}

TEST(Memo, NoLongWordMeetsTheWordWrapWhichWouldFreezeTheWindow)
{
    const QString longWord(6'000, u'x');
    TZentMemo memo;
    const auto wrapsWords = [&] { return memo.wordWrapMode() == QTextOption::WrapAtWordBoundaryOrAnywhere; };
    memo.SetText("a token of " + QString(4'000, u'x'));
    EXPECT_TRUE(wrapsWords());
    memo.SetText(longWord);
    EXPECT_FALSE(wrapsWords());
    memo.selectAll();
    memo.insertPlainText("short");
    // As after a record is posted. Undo can still bring the word back.
    memo.SetText("short");
    EXPECT_FALSE(wrapsWords());
    memo.SetText("another");
    EXPECT_TRUE(wrapsWords());
    QGuiApplication::clipboard()->setText(longWord);
    memo.paste();
    EXPECT_FALSE(wrapsWords());
}

TEST(RichEdit, CaretCountsCharactersNotCodeUnits)
{
    TZentRichEdit edit;
    EXPECT_EQ(edit.CharCaretPos(), QPoint(0, 0));
    edit.SetText("first\n😀e\u0301x");
    edit.moveCursor(QTextCursor::End);
    EXPECT_EQ(edit.CharCaretPos(), QPoint(3, 1));
}

TEST(ComboBox, ChangingTheItemsLeavesTheText)
{
    TZentComboBox combo;
    combo.SetStyle(csSimple);
    EXPECT_EQ(combo.GetStyle(), csDropDown);
    combo.SetText("typed");
    combo.GetItems()->SetLines({"a", "b"});
    EXPECT_EQ(combo.currentText(), "typed");

    combo.SetStyle(csDropDownList);
    combo.SetText("b");
    combo.GetItems()->Insert(0, "c");
    EXPECT_EQ(combo.currentIndex(), 2);
    combo.GetItems()->Delete(2);
    EXPECT_EQ(combo.currentIndex(), -1);
}

TEST(ComboBox, AddingAnItemLeavesTheOthersInPlace)
{
    TZentComboBox combo;
    combo.GetItems()->SetLines({"a", "b"});
    const QPersistentModelIndex first = combo.model()->index(0, 0);
    combo.GetItems()->Add("c");
    EXPECT_TRUE(first.isValid());
    EXPECT_EQ(combo.currentText(), "");

    combo.GetItems()->Delete(1);
    EXPECT_EQ(combo.count(), 2);
    EXPECT_EQ(combo.itemText(1), "c");
}

TEST(ComboBox, TypedTextKeepsItsCase)
{
    for (const bool completes : {true, false}) {
        TZentComboBox combo;
        combo.SetAutoComplete(completes);
        combo.GetItems()->SetLines({"ABC"});
        ShowActive(combo);
        QTest::keyClicks(&combo, "abc");
        QTest::keyClick(&combo, Qt::Key_Return);
        combo.clearFocus();
        EXPECT_EQ(combo.currentText(), "abc") << completes;
    }
}

TEST(ComboBox, CountsAsDroppedDownUntilTheClosingEventIsOver)
{
    TZentComboBox combo;
    combo.OnDropDown = [&](QObject*) { combo.GetItems()->SetLines({"late"}); };
    ShowActive(combo);
    combo.showPopup();
    combo.CloseUp();
    EXPECT_TRUE(combo.IsDroppedDown());
    EXPECT_TRUE(WaitUntil([&] { return !combo.IsDroppedDown(); }));
}

TEST(StatusBar, SimpleTextNeedsExactlyOnePanel)
{
    TZentStatusBar bar;
    bar.AddPanel()->setText("first");
    bar.AddPanel();
    bar.SetSimpleText("ignored");
    EXPECT_EQ(bar.GetSimpleText(), "");
    bar.SetSimplePanel(true);
    EXPECT_EQ(bar.GetSimpleText(), "first");
}

TEST(TreeList, ItemIndexOutOfRangeClearsTheFocus)
{
    TZentTreeList tree;
    for (const QString name : {"a", "b"})
        new QTreeWidgetItem(&tree, {name});
    for (const auto& [written, read] : {std::pair(1, 1), {2, -1}, {0, 0}, {-1, -1}}) {
        tree.SetItemIndex(written);
        EXPECT_EQ(tree.GetItemIndex(), read);
    }
}

TEST(TreeList, WidthCountsBeforeAndAfterItsSplitterIsShown)
{
    TZentSplitter splitter;
    auto* tree = new TZentTreeList(&splitter);
    new TZentMemo(&splitter);
    splitter.resize(700, 300);
    int reported = 0;
    tree->OnResize = [&](QObject*) { reported = GetPropValue(tree, "Width").toInt(); };
    SetPropValue(tree, "Width", 150);
    ShowActive(splitter);
    EXPECT_EQ(reported, 150);
    SetPropValue(tree, "Width", 320);
    EXPECT_EQ(reported, 320);
}

TEST(TreeList, ItemIndexIsUpToDateWhenAClickChangesTheSelection)
{
    TZentTreeList tree;
    new QTreeWidgetItem(&tree, {"a"});
    const auto* second = new QTreeWidgetItem(&tree, {"b"});
    ShowActive(tree);
    int reported = -1;
    tree.OnSelectionChanged = [&](QObject*) { reported = tree.GetItemIndex(); };
    QTest::mouseClick(tree.viewport(), Qt::LeftButton, {}, tree.visualItemRect(second).center());
    EXPECT_EQ(reported, 1);
}

TEST(Splitter, TheAlignedSideKeepsItsSize)
{
    TZentSplitter splitter;
    splitter.SetAlign(alBottom);
    splitter.SetAlign(alClient);
    new TZentMemo(&splitter);
    const auto* bottom = new TZentMemo(&splitter);
    splitter.resize(300, 400);
    ShowActive(splitter);
    splitter.setSizes({290, 100});
    const int before = bottom->height();
    splitter.resize(300, 550);
    ProcessEvents();
    EXPECT_EQ(bottom->height(), before);
}

/// A tree beside two tabs; the second holds inner tabs, of which the second holds the panel.
class ViewPanel : public testing::Test {
protected:
    ViewPanel()
    {
        FillParent(*Tree);
        FillParent(*Outer);
        OtherEdit = new TZentEdit(Outer->AddTab("first"));
        Inner = new TZentPageControl(Outer->AddTab("second"));
        FillParent(*Inner);
        Inner->AddTab("one");
        Panel = new TViewPanel(Inner->AddTab("two"));
        FillParent(*Panel);
        Panel->OnSelectedChange = [this](QObject*) { Changes << Panel->GetSelected(); };

        auto* grid = new QGridLayout(Panel);
        grid->addWidget(new TZentEdit, 2, 0);
        grid->addWidget(new TZentEdit, 1, 1);
        grid->addWidget(TopLeft, 1, 0);
        grid->addWidget(new TZentRadioButton("unchecked"), 0, 0);
        ShowActive(Form);
        Tree->setFocus();
    }

    QList<bool> Changes;
    TForm Form;
    TZentTreeList* Tree = new TZentTreeList(&Form);
    TZentPageControl* Outer = new TZentPageControl(&Form);
    TZentEdit* TopLeft = new TZentEdit;
    TZentPageControl* Inner;
    TZentEdit* OtherEdit;
    TViewPanel* Panel;
};

TEST_F(ViewPanel, SelectingActivatesItsTabsAndFocusesTheTopLeftInput)
{
    Panel->SetSelected(true);
    EXPECT_EQ(Outer->currentIndex(), 1);
    EXPECT_EQ(Inner->currentIndex(), 1);
    EXPECT_TRUE(TopLeft->hasFocus());
    EXPECT_EQ(Changes, QList{true});
}

TEST_F(ViewPanel, SelectingLeavesAUserWhoIsTypingAlone)
{
    OtherEdit->setFocus();
    Panel->SetSelected(true);
    EXPECT_EQ(Outer->currentIndex(), 0);
    EXPECT_TRUE(OtherEdit->hasFocus());
    EXPECT_EQ(Changes, QList{true});
}

TEST_F(ViewPanel, FollowsTheFocusWithinItsWindowOnly)
{
    Outer->setCurrentIndex(1);
    Inner->setCurrentIndex(1);
    TopLeft->setFocus();
    {
        TZentEdit dialog;
        ShowActive(dialog);
        EXPECT_TRUE(Panel->GetSelected());
    }
    ShowActive(Form);
    Tree->setFocus();
    EXPECT_EQ(Changes, (QList{true, false}));
}

TEST_F(ViewPanel, FreeingItsTabWhileFocusedRaisesNothing)
{
    Panel->SetSelected(true);
    delete Inner->GetActivePage();
    EXPECT_EQ(Inner->count(), 1);
    EXPECT_EQ(Changes, QList{true});
}

} // namespace
