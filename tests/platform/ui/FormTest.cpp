#include "platform/ui/Form.h"
#include "platform/rtl/Rtti.h"
#include "platform/ui/Bars.h"
#include "platform/ui/Button.h"
#include "platform/ui/WindowMessages.h"
#include "tests/support/dialogs/DialogDriver.h"

#include <QApplication>
#include <QLineEdit>
#include <QScreen>
#include <QTest>
#include <QTimer>
#include <QTreeWidget>
#include <QVBoxLayout>
#include <QWindow>

namespace {

/// An edit above "Delete", the default button "OK" and the cancel button "Cancel".
class TSampleForm : public TForm {
public:
    TSampleForm()
    {
        Rows->addWidget(Edit);
        Delete = Add("Delete", mrAbort);
        Ok = Add("OK", mrOk);
        Cancel = Add("Cancel", mrCancel);
        Ok->SetDefault(true);
        Cancel->SetCancel(true);
        Edit->setFocus();
    }

    QVBoxLayout* Rows = new QVBoxLayout(this);
    QLineEdit* Edit = new QLineEdit(this);
    TButton *Delete, *Ok, *Cancel;

private:
    TButton* Add(const QString& caption, TModalResult result)
    {
        auto* button = new TButton(this);
        button->SetCaption(caption);
        button->SetModalResult(result);
        Rows->addWidget(button);
        return button;
    }
};

TEST(Form, KeysButtonsAndCloseBoxGiveTheirResults)
{
    const auto enterOnDelete = [](QDialog& form) {
        static_cast<TSampleForm&>(form).Delete->setFocus();
        PressKey(form, Qt::Key_Return);
    };
    const std::pair<TDialogDriver::TStep, TModalResult> cases[] = {{Pressing(Qt::Key_Return), mrOk},
                                                                   {Pressing(Qt::Key_Escape), mrCancel},
                                                                   {Pressing("Delete"), mrAbort},
                                                                   {enterOnDelete, mrAbort},
                                                                   {Closing(), mrCancel}};
    for (const auto& [step, result] : cases) {
        TDialogDriver user({step});
        EXPECT_EQ(TSampleForm().ShowModal(), result);
    }
}

TEST(Form, ButtonThatEnterPressesLooksLikeTheDefault)
{
    TSampleForm form;
    ShowActive(form);
    form.Delete->setFocus();
    EXPECT_TRUE(form.Delete->isDefault() && !form.Ok->isDefault());
    form.Edit->setFocus();
    EXPECT_TRUE(form.Ok->isDefault() && !form.Delete->isDefault());
}

TEST(Form, OneAsHighAsTheScreenLeavesRoomForItsTitleBar)
{
    TSampleForm form;
    const QRect screen = form.screen()->availableGeometry();
    form.resize(300, screen.height());
    form.show();
    EXPECT_GE(form.geometry().top(), screen.top() + 16);
    EXPECT_LE(form.geometry().bottom(), screen.bottom());
}

TEST(Form, EscapeAndEnterDoNothingWithoutTheirButtons)
{
    TSampleForm form;
    form.MakeMainForm();
    form.Ok->SetDefault(false);
    form.Cancel->SetCancel(false);
    int clicks = 0;
    form.Delete->OnClick = [&](QObject*) { ++clicks; };
    ShowActive(form);

    PressKey(form, Qt::Key_Return);
    PressKey(form, Qt::Key_Escape);

    EXPECT_TRUE(form.isVisible());
    EXPECT_EQ(clicks, 0);
}

TEST(Form, RealModalLoopEndsOnlyWhenCloseQueryAgrees)
{
    TSampleForm form;
    int asked = 0;
    int closed = 0;
    form.OnCloseQuery = [&](QObject*, bool& canClose) { canClose = ++asked == 3; };
    form.OnClose = [&](QObject*) { ++closed; };
    QTimer::singleShot(0, &form, [&] {
        form.close();
        form.Delete->click();
        EXPECT_EQ(form.GetModalResult(), mrNone);
        form.Ok->click();
    });

    EXPECT_EQ(form.ShowModal(), mrOk);
    EXPECT_EQ(asked, 3);
    EXPECT_EQ(closed, 1);
}

TEST(Form, FailingHandlerKeepsTheFormOpen)
{
    THandledFailures failures;
    TSampleForm form;
    form.Ok->OnClick = [](QObject*) { throw Exception("disk full"); };
    TDialogDriver user({[&](QDialog&) {
        form.Ok->click();
        EXPECT_TRUE(form.isVisible());
        form.Cancel->click();
    }});

    EXPECT_EQ(form.ShowModal(), mrCancel);
    EXPECT_EQ(failures.Messages(), QStringList{"disk full"});
}

TEST(Form, EscCancelAndTheCloseBoxAskOnceAndAnswerCancel)
{
    for (const TDialogDriver::TStep& dismiss : {Pressing(Qt::Key_Escape), Pressing("Cancel"), Closing()}) {
        TSampleForm form;
        int asked = 0;
        form.OnCloseQuery = [&](QObject*, bool& canClose) {
            canClose = ++asked == 2;
            EXPECT_EQ(form.GetModalResult(), mrCancel);
        };
        const TDialogDriver user({[&](QDialog& dialog) {
            dismiss(dialog);
            EXPECT_TRUE(dialog.isVisible());
            dismiss(dialog);
        }});
        EXPECT_EQ(form.ShowModal(), mrCancel);
        EXPECT_EQ(asked, 2);
    }
}

TEST(Form, CloseQueryMayFreeTheForm)
{
    auto form = std::make_unique<TSampleForm>();
    form->OnCloseQuery = [&](QObject*, bool&) { form.reset(); };
    TDialogDriver user({[](QDialog& dialog) { static_cast<TForm&>(dialog).Close(); }});
    EXPECT_EQ(form->ShowModal(), mrCancel);
}

TEST(Form, ClosingTheMainFormEndsTheLoopWhileAnotherIsOpen)
{
    TForm main;
    TForm splash;
    main.MakeMainForm();
    int closed = 0;
    main.OnClose = [&](QObject*) {
        ++closed;
        main.Close();
    };
    splash.show();
    main.show();
    QTimer::singleShot(0, &main, &TForm::Close);
    QTimer::singleShot(std::chrono::seconds(20), &main, [] { QApplication::exit(1); });

    EXPECT_EQ(QApplication::exec(), 0);
    EXPECT_EQ(closed, 1);
}

TEST(Form, ModalFormStandsInFrontOfTheActiveOneAndInItsMiddle)
{
    TForm main;
    main.SetPosition(TFormPosition::Designed);
    main.setGeometry(100, 100, 500, 400);
    ShowActive(main);
    TDialogDriver user({[&](QDialog& dialog) {
        EXPECT_EQ(dialog.windowHandle()->transientParent(), main.windowHandle());
        EXPECT_LE((dialog.geometry().center() - main.geometry().center()).manhattanLength(), 8);
        dialog.close();
    }});
    TSampleForm().ShowModal();
}

TEST(Control, PublishesItsFontAsAnObjectThatIsCopied)
{
    TForm form;
    TFont font;
    font.SetSize(14);
    font.SetStyle(fsBold);
    ClassOf(&form).GetProperty("Font").SetObject(&form, &font);
    EXPECT_EQ(form.font().pointSize(), 14);
    EXPECT_TRUE(form.font().bold());

    form.GetFont()->SetSize(20);
    EXPECT_EQ(form.font().pointSize(), 20);
    EXPECT_EQ(font.GetSize(), 14);
}

TEST(Control, HintIsNotTakenForHtml)
{
    TButton button;
    SetPropValue(&button, "Hint", "<b>orders</b>");
    EXPECT_EQ(button.GetHint(), "<b>orders</b>");
    EXPECT_TRUE(button.toolTip().contains("&lt;b&gt;orders"));
}

TEST(Bars, RowsHoldWhateverTheOrderOfAdding)
{
    TForm form;
    TBarManager bars(form);
    TToolBar* header = bars.AddToolBar("HeaderPanel", "Header", 2);
    TToolBar* file = bars.AddToolBar("bar_File", "File", 1);
    TToolBar* edit = bars.AddToolBar("bar_Edit", "Edit", 1);
    for (TToolBar* bar : bars.ToolBars())
        bar->addAction("x");
    form.resize(600, 300);
    ShowActive(form);

    EXPECT_EQ(file->y(), edit->y());
    EXPECT_LT(file->x(), edit->x());
    EXPECT_GT(header->y(), file->y());
    EXPECT_EQ(bars.FindToolBar("bar_Edit"), edit);
}

TEST(Bars, MenusThatAreFilledLaterHaveTheFontOfTheirHolder)
{
    TForm form;
    TBarManager bars(form);
    TPopupMenu popup;
    TFont large;
    large.SetSize(30);
    SetPropValue(form.findChild<QObject*>("bar_MainMenu"), "Font", QVariant::fromValue(&large));
    popup.SetFont(&large);
    bars.GetFont()->SetSize(6);

    for (QMenu* menu : {static_cast<QMenu*>(&popup), bars.menuBar()->addMenu("File")}) {
        const QMenu* nested = menu->addMenu("Recent")->addMenu("Older");
        menu->popup({});
        EXPECT_EQ(menu->font().pointSize(), 30);
        EXPECT_EQ(nested->font().pointSize(), 30);
        menu->close();
    }
}

TEST(Bars, ContextMenuOfAViewOpensAtTheMouse)
{
    QTreeWidget tree;
    TPopupMenu popup;
    popup.addAction("Open");
    popup.AttachTo(tree);
    ShowActive(tree);
    const QPoint mouse(10, 10);
    QContextMenuEvent request(QContextMenuEvent::Mouse, mouse, tree.viewport()->mapToGlobal(mouse));
    QApplication::sendEvent(tree.viewport(), &request);
    EXPECT_EQ(popup.pos(), request.globalPos());
}

TEST(Bars, ButtonFollowsAndRunsItsAction)
{
    TSampleForm form;
    TAction vacuum;
    int runs = 0;
    vacuum.OnExecute = [&](QObject*) { ++runs; };
    vacuum.SetEnabled(false);
    form.Delete->SetAction(vacuum);
    EXPECT_FALSE(form.Delete->isEnabled());

    vacuum.setText("&Vacuum");
    vacuum.SetEnabled(true);
    form.Delete->click();
    EXPECT_EQ(form.Delete->GetCaption(), "&Vacuum");
    EXPECT_EQ(runs, 1);
    vacuum.setVisible(false);
    EXPECT_FALSE(form.Delete->GetVisible());
}

TEST(Bars, ActionDisabledWhileHiddenStaysDisabled)
{
    TAction action;
    SetPropValue(&action, "Visible", false);
    EXPECT_EQ(GetPropValue(&action, "Enabled"), QVariant(true));
    SetPropValue(&action, "Enabled", false);
    SetPropValue(&action, "Visible", true);
    EXPECT_FALSE(action.isEnabled());
}

TEST(WindowMessages, OnlyTheStopButtonGetsInput)
{
    TSampleForm form;
    QStringList ran;
    TAction command(&form);
    command.setShortcut(Qt::Key_F5);
    command.OnExecute = [&](QObject*) { ran << "shortcut"; };
    form.addAction(&command);
    form.Delete->OnClick = [&](QObject*) { ran << "delete"; };
    form.Cancel->OnClick = [&](QObject*) { ran << "stop"; };
    ShowActive(form);
    const auto userWorks = [&] {
        QTest::keyClick(form.windowHandle(), Qt::Key_A);
        QTest::keyClick(form.windowHandle(), Qt::Key_F5);
        for (const TButton* button : {form.Delete, form.Cancel})
            QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, button->geometry().center());
        form.windowHandle()->close();
    };

    QTimer::singleShot(0, &form, userWorks);
    ProcessWindowMessages(*form.Cancel);
    EXPECT_EQ(ran, QStringList{"stop"});
    EXPECT_EQ(form.Edit->text(), "");
    ASSERT_TRUE(form.isVisible());

    userWorks();
    EXPECT_EQ(ran, (QStringList{"stop", "shortcut", "delete", "stop"}));
    EXPECT_FALSE(form.isVisible());
}

TEST(WindowMessages, ClickThatIsDroppedLeavesTheFocusAlone)
{
    TSampleForm form;
    ShowActive(form);
    QTimer::singleShot(0, &form, [&] {
        QTest::mouseClick(form.windowHandle(), Qt::LeftButton, {}, form.Delete->geometry().center());
    });
    ProcessWindowMessages(*form.Cancel);
    EXPECT_TRUE(form.Edit->hasFocus());
}

TEST(WindowMessages, EscapeIsReportedAndReachesNobody)
{
    TSampleForm form;
    form.Cancel->OnClick = [](QObject*) { ADD_FAILURE() << "the key got through"; };
    ShowActive(form);
    EXPECT_FALSE(ProcessMessagesAndCheckEscape());
    QTimer::singleShot(0, &form, [&] { QTest::keyClick(form.windowHandle(), Qt::Key_Escape); });
    EXPECT_TRUE(ProcessMessagesAndCheckEscape());
}

TEST(WindowMessages, MessageThatOpensMeanwhileCanBeAnswered)
{
    TDialogDriver user({Pressing(Qt::Key_Return)});
    QTimer::singleShot(0, qApp, [] { EXPECT_EQ(TSampleForm().ShowModal(), mrOk); });
    ProcessMessagesAndCheckEscape();
}

} // namespace
