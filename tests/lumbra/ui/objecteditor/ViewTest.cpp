#include "tests/lumbra/ui/objecteditor/Samples.h"

#include "lumbra/core/objects/ObjectProperties.h"
#include "lumbra/ui/controls/ColorBox.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Int64Edit.h"
#include "lumbra/ui/editor/SynMemo.h"
#include "lumbra/ui/objecteditor/layout/VclHelper.h"

#include <QApplication>
#include <QColorDialog>
#include <QFileDialog>
#include <QFontDialog>
#include <QLabel>
#include <QRadioButton>
#include <QTabBar>
#include <QTest>

using testing::ElementsAre;

namespace {

class ObjectView : public TObjectEditorTest {
protected:
    TSample Sample;
};

void Automatically(TObjectViewModel&) {}

TTestContext::TDescribe WithChoices(TPickListEditorType type)
{
    return [type](TObjectViewModel& model) {
        auto& choice = model.Add<TPickListProperty>("Choice");
        choice.EditorType = type;
        choice.OnGetItems = [](QObject*, QObject*, TStringList& items) { items.SetLines({"", "BINARY", "NOCASE"}); };
        choice.Items = {"BINARY", "NOCASE"};
    };
}

} // namespace

TEST_F(ObjectView, EachKindOfPropertyIsEditedAndReachesTheSourceOnlyWithApply)
{
    const TTempFolder folder;
    const QString file = folder.Write("a.db", "");
    Sample.GetFont()->SetCharset(77);
    Show(Sample, Automatically);
    EXPECT_FALSE(CanPress(Panel, "Apply"));
    EXPECT_FALSE(CanPress(Panel, "Cancel"));

    TypeInto(RowControl<QLineEdit>(Panel, "Text"), "hello");
    RowControl<QAbstractButton>(Panel, "Flag").click();
    TypeInto(RowControl<TZentInt64Edit>(Panel, "Large"), "-9007199254740993");
    PressButton(Panel, "fpFixed");
    PressButton(Panel, "fsBold");
    PressButton(Panel, "fsUnderline");
    TypeInto(RowControl<TZentMemo>(Panel, "Lines"), "one");
    const auto choose = [](const QString& path) {
        return [path](QDialog& dialog) {
            static_cast<QFileDialog&>(dialog).selectFile(path);
            dialog.accept();
        };
    };
    const auto mix = [](QDialog& dialog) {
        static_cast<QColorDialog&>(dialog).setCurrentColor(QColor(0x56, 0x34, 0x12));
        dialog.accept();
    };
    const TDialogDriver user({mix, choose(file), choose(folder.Path()), [](QDialog& dialog) {
                                  static_cast<QFontDialog&>(dialog).setCurrentFont(QFont(dialog.font().family(), 22));
                                  dialog.accept();
                              }});
    QTest::keyClick(&RowControl<TZentColorBox>(Panel, "Color"), Qt::Key_Home);
    for (const char* name : {"File", "Folder"})
        PressButton(*RowControl<QLineEdit>(Panel, name).parentWidget(), "...");
    PressButton(Panel, "Modify");
    TypeInto(RowControl<QSpinBox>(Panel, "Number"), "42");
    EXPECT_TRUE(SameObjectProperties(Sample.GetLines(), TSample().GetLines()));
    EXPECT_EQ(Sample.GetText(), "");

    PressButton(Panel, "Apply");
    EXPECT_EQ(Sample.GetText(), "hello");
    EXPECT_TRUE(Sample.GetFlag());
    EXPECT_EQ(Sample.GetNumber(), 42);
    EXPECT_EQ(Sample.GetLarge(), -9007199254740993);
    EXPECT_EQ(Sample.GetPitch(), fpFixed);
    EXPECT_EQ(Sample.GetStyles(), fsBold | fsUnderline);
    EXPECT_EQ(Sample.GetColor().Value, 0x123456);
    EXPECT_EQ(Sample.GetFile().Value, file);
    EXPECT_EQ(Sample.GetFolder().Value, folder.Path());
    EXPECT_THAT(Sample.GetLines()->Lines(), ElementsAre("one"));
    EXPECT_EQ(Sample.GetFont()->GetSize(), 22);
    EXPECT_EQ(Sample.GetFont()->GetCharset(), 77);
    EXPECT_FALSE(CanPress(Panel, "Apply"));
}

TEST_F(ObjectView, RowsStandOnTheirPagesAndUnknownOrHiddenOnesAreLeftOut)
{
    auto& helper = static_cast<TVclHelper&>(Show(Sample, [](TObjectViewModel& model) {
        model.Add("Text", "Page=One,Label=Text");
        model.Add("Flag", "Page=Two");
        model.Add("Number", "Page=ONE", {{"Label", "Long, with a comma"}});
        model.Add("Missing", "Page=One,Label=Missing");
        model.Add("Large", "Page=One,Label=Large,ShowInEditor=false");
    }));
    EXPECT_THAT(helper.Pages().Lines(), ElementsAre("One", "Two"));
    const auto labels = helper.GetContainer("one")->findChildren<QLabel*>();
    ASSERT_EQ(labels.size(), 2);
    EXPECT_EQ(labels[1]->text(), "Long, with a comma");
    EXPECT_EQ(labels[0]->width(), labels[1]->width());

    auto* list = Panel.findChild<TZentTreeList*>();
    list->setFocus();
    PressKey(Panel, Qt::Key_Down);
    ProcessEvents();
    EXPECT_EQ(helper.GetTabIndex(), 1);
    EXPECT_TRUE(list->hasFocus());
    helper.SetTabIndex(0);
    EXPECT_EQ(list->GetItemIndex(), 0);
}

TEST_F(ObjectView, WithoutButtonsEditsReachTheSourceAtOnce)
{
    Show(Sample, [](TObjectViewModel& model) {
        model.ShowOkButton = model.ShowApplyButton = model.ShowCancelButton = false;
        model.Add("Text");
    });
    TypeInto(RowControl<QLineEdit>(Panel, "Text"), "now");
    EXPECT_EQ(Sample.GetText(), "now");
    EXPECT_FALSE(Panel.findChild<QTabBar*>()->isVisible());
}

TEST_F(ObjectView, ShowingAChoiceNeverChangesIt)
{
    for (const auto& [value, index] : {std::pair{"nocase", 2}, {"custom", -1}, {"", 0}}) {
        SCOPED_TRACE(value);
        Sample.SetChoice(value);
        const TObjectEditorHelper& helper = Show(Sample, WithChoices(plDropDownList));
        ProcessEvents();
        auto& box = RowControl<QComboBox>(Panel, "Choice");
        box.showPopup();
        box.hidePopup();
        EXPECT_EQ(box.currentIndex(), index);
        EXPECT_EQ(box.placeholderText(), value);
        EXPECT_TRUE(SameObjectProperties(helper.GetBuffer(), &Sample));
    }

    Sample.SetChoice("custom");
    Show(Sample, WithChoices(plRadioGroup));
    ProcessEvents();
    EXPECT_TRUE(std::ranges::none_of(Panel.findChildren<QRadioButton*>(), &QRadioButton::isChecked));
    PressButton(Panel, "NOCASE");
    PressButton(Panel, "Apply");
    EXPECT_EQ(Sample.GetChoice(), "NOCASE");
}

TEST_F(ObjectView, NamesAreChosenFromThoseOnOfferOrElseTyped)
{
    QStringList offered;
    Show(Sample, [&](TObjectViewModel& model) {
        model.Add<TFieldListProperty>("Lines", "Label=Key").OnGetItems = [&](QObject*, QObject*, TStringList& items) {
            items.SetLines(offered);
        };
    });
    const TDialogDriver user({[](QDialog& prompt) {
                                  TypeInto(*prompt.findChild<QLineEdit*>(), "[A, B], gone");
                                  PressButton(prompt, "OK");
                              },
                              [](QDialog& chooser) {
                                  PressButton(chooser, "Add->");
                                  PressButton(chooser, "OK");
                              }});
    PressButton(Panel, "...");
    EXPECT_EQ(RowControl<QLineEdit>(Panel, "Lines").text(), "[A, B], [gone]");
    offered = QStringList{"c", "a, b"};
    PressButton(Panel, "...");
    PressButton(Panel, "Apply");
    EXPECT_THAT(Sample.GetLines()->Lines(), ElementsAre("a, b", "c"));
}

TEST_F(ObjectView, TheWheelChangesOnlyTheControlWithTheFocus)
{
    Show(Sample, [](TObjectViewModel& model) {
        model.Add("Text");
        model.Add("Number");
    });
    auto& number = RowControl<QSpinBox>(Panel, "Number");
    for (QWidget* focused : {&RowControl<QWidget>(Panel, "Text"), static_cast<QWidget*>(&number)}) {
        focused->setFocus();
        QWheelEvent wheel({5, 5}, number.mapToGlobal(QPointF(5, 5)), {}, {0, 120}, {}, {}, Qt::NoScrollPhase, false);
        QApplication::sendEvent(&number, &wheel);
    }
    EXPECT_EQ(number.value(), 1);
}

TEST_F(ObjectView, ANumberCountsWhenItsEditEndsAndShowsWhatWasKept)
{
    TPerson person;
    Show(person, Automatically);
    auto& age = RowControl<QSpinBox>(Panel, "Age");
    TypeInto(age, "500");
    PressButton(Panel, "Apply");
    EXPECT_EQ(person.GetAge(), 120);
    EXPECT_EQ(age.text(), "120");

    TypeInto(age, "7");
    const TDialogDriver user({Pressing("Yes")});
    PressKey(Panel, Qt::Key_Escape);
    EXPECT_EQ(age.text(), "120");
    EXPECT_FALSE(CanPress(Panel, "Apply"));
}

TEST_F(ObjectView, EscClosesAnOpenListAndOnlyThenCancels)
{
    const TDialogDriver user({Pressing("Yes")});
    Show(Sample, WithChoices(plDropDown));
    auto& box = RowControl<QComboBox>(Panel, "Choice");
    TypeInto(box, "typed");
    box.showPopup();
    box.hidePopup();
    PressKey(Panel, Qt::Key_Escape);
    EXPECT_EQ(box.currentText(), "typed");
    ProcessEvents();
    PressKey(Panel, Qt::Key_Escape);
    EXPECT_EQ(box.currentText(), "");
}

TEST_F(ObjectView, ApplyKeepsWhatOthersChangedUnlessTheUserChangedItToo)
{
    Show(Sample, Automatically);
    TypeInto(RowControl<QLineEdit>(Panel, "Text"), "user");
    Sample.SetText("other");
    Sample.SetNumber(5);
    Sample.GetLines()->Add("recent");
    PressButton(Panel, "Apply");
    EXPECT_EQ(Sample.GetText(), "user");
    EXPECT_EQ(Sample.GetNumber(), 5);
    EXPECT_THAT(Sample.GetLines()->Lines(), ElementsAre("recent"));
}

TEST_F(ObjectView, ProblemsAreShownAndKeepTheFormOpen)
{
    const auto context = std::make_shared<TTestContext>([](TObjectViewModel& model) { model.Add("Number"); });
    context->Complaint = [](QObject* source) {
        return static_cast<TSample*>(source)->GetNumber() > 9 ? "Too big" : "";
    };
    const TDialogDriver user({[](QDialog& form) {
        const auto& memo = RowControl<TZentMemo>(form, "mmoValidator");
        EXPECT_FALSE(memo.isVisible());
        EXPECT_FALSE(CanPress(form, "OK"));
        TypeInto(*form.focusWidget(), "10");
        PressButton(form, "OK");
        EXPECT_TRUE(memo.isVisible());
        EXPECT_EQ(memo.GetText(), "Too big");
        EXPECT_FALSE(CanPress(form, "OK"));
        TypeInto(RowControl<QSpinBox>(form, "Number"), "9");
        PressKey(form, Qt::Key_Return);
    }});
    EXPECT_TRUE(ObjectEditorClass().EditObject(&Sample, context));
    EXPECT_EQ(Sample.GetNumber(), 9);
}

TEST_F(ObjectView, AFailedCustomApplyStillEndsAndKeepsTheEdits)
{
    TObjectEditorHelper& helper = Show(Sample, Automatically);
    QStringList calls;
    helper.CustomApplyChanges = true;
    helper.BeforeApplyChanges = [&](QObject*, QObject*, QObject*) { calls.append("before"); };
    helper.OnApplyChanges = [](QObject*, QObject*, QObject*) { throw Exception("Refused"); };
    helper.AfterApplyChanges = [&](QObject*, QObject*, QObject*) { calls.append("after"); };
    TypeInto(RowControl<QLineEdit>(Panel, "Text"), "kept");

    EXPECT_RAISES(helper.Apply(nullptr), Exception, "Refused");
    EXPECT_THAT(calls, ElementsAre("before", "after"));
    EXPECT_EQ(Sample.GetText(), "");
    EXPECT_EQ(RowControl<QLineEdit>(Panel, "Text").text(), "kept");
    EXPECT_TRUE(CanPress(Panel, "Apply"));
}

TEST_F(ObjectView, ApplyingMayFreeTheSourceAndRebuildTheView)
{
    auto source = std::make_unique<TSample>();
    const QPointer helper = &Show(*source, Automatically);
    QString applied;
    helper->CustomApplyChanges = true;
    helper->OnApplyChanges = [&](QObject*, QObject*, QObject*) {
        source.reset();
        Show(Sample, Automatically);
        ProcessEvents();
    };
    helper->AfterApplyChanges = [&](QObject*, QObject* formerSource, QObject* target) {
        EXPECT_EQ(formerSource, nullptr);
        applied = static_cast<TSample*>(target)->GetText();
    };
    TypeInto(RowControl<QLineEdit>(Panel, "Text"), "new");
    PressButton(Panel, "Apply");
    ProcessEvents();
    EXPECT_EQ(applied, "new");
    EXPECT_EQ(helper, nullptr);
    EXPECT_EQ(Panel.findChildren<QLineEdit*>("Text").size(), 1);
}

TEST_F(ObjectView, AFormClosesAsCancelledWhenItsObjectEnds)
{
    auto source = std::make_unique<TSample>();
    const TDialogDriver user({[&](QDialog&) { source.reset(); }});
    EXPECT_FALSE(ObjectEditorClass().EditObject(source.get(), std::make_shared<TTestContext>(Automatically)));
}

TEST_F(ObjectView, AFormClosesWhateverIsAnsweredIfItsObjectHasEndedUnderTheQuestion)
{
    auto source = std::make_unique<TSample>();
    const auto typeAndClose = [](QDialog& form) {
        TypeInto(RowControl<QLineEdit>(form, "Text"), "new");
        form.close();
    };
    const auto endAndRefuse = [&](QDialog& question) {
        source.reset();
        PressButton(question, "No");
    };
    const TDialogDriver user({typeAndClose, endAndRefuse});
    const auto context = std::make_shared<TTestContext>([](TObjectViewModel& model) {
        model.AskBeforeDiscarding = true;
        model.Add("Text");
    });
    EXPECT_FALSE(ObjectEditorClass().EditObject(source.get(), context));
}
