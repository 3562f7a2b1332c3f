#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/forms/MemoMessage.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/forms/OpenDialog.h"
#include "lumbra/ui/forms/Prompts.h"
#include "tests/support/dialogs/DialogDriver.h"
#include "tests/support/sqlite/TestDatabase.h"

#include <QClipboard>
#include <QFileDialog>
#include <QFileSystemModel>
#include <QGuiApplication>
#include <QLabel>
#include <QLineEdit>
#include <QScreen>
#include <QScrollArea>
#include <QScrollBar>
#include <QTest>

namespace {

TEST(MessageDlg, EnterEscapeAndCloseBoxDependOnTheButtons)
{
    const struct {
        TMsgDlgButtons Buttons;
        TModalResult Enter, Escape;
    } cases[] = {{mbOK, mrOk, mrOk},
                 {mbYes | mbNo, mrYes, mrNo},
                 {mbYes | mbNo | mbCancel, mrYes, mrCancel},
                 {mbAbort | mbRetry | mbCancel, mrRetry, mrCancel}};
    for (const auto& each : cases) {
        TDialogDriver user({Pressing(Qt::Key_Return), Pressing(Qt::Key_Escape), Closing()});
        EXPECT_EQ(ShowMessageDlg("?", mtError, each.Buttons), each.Enter);
        EXPECT_EQ(ShowMessageDlg("?", mtError, each.Buttons), each.Escape);
        EXPECT_EQ(ShowMessageDlg("?", mtError, each.Buttons), mrCancel);
    }
}

TEST(MessageWindow, TextThatIsTypedOnAnswersNothing)
{
    struct TKey {
        int Pause;
        Qt::Key Key;
        Qt::KeyboardModifiers Modifiers = {};
    };
    // Only the last key of each answers.
    const std::pair<QList<TKey>, TModalResult> cases[] = {
        {{{0, Qt::Key_Escape}}, mrNo},
        {{{0, Qt::Key_N, Qt::AltModifier}}, mrNo},
        {{{0, Qt::Key_Return}, {0, Qt::Key_Space}, {0, Qt::Key_Tab}, {500, Qt::Key_Return}}, mrYes},
        {{{500, Qt::Key_Tab}, {0, Qt::Key_Return}}, mrNo},
        {{{0, Qt::Key_7}, {500, Qt::Key_Return}, {0, Qt::Key_Space}, {600, Qt::Key_Space}}, mrYes},
        {{{500, Qt::Key_A}, {600, Qt::Key_Enter}, {0, Qt::Key_Tab}, {500, Qt::Key_Enter}}, mrNo}};
    for (const auto& [keys, answer] : cases) {
        TDialogDriver user({[&keys = keys](QDialog& box) {
            for (const TKey& each : keys) {
                EXPECT_TRUE(box.isVisible());
                QTest::qWait(each.Pause);
                QTest::keyClick(box.windowHandle(), each.Key, each.Modifiers);
            }
            // A button that is pressed by its letter shows it for a moment.
            EXPECT_TRUE(WaitUntil([&] { return !box.isVisible(); }));
        }});
        EXPECT_EQ(ShowMessageDlg("Delete record?", mtConfirmation, mbYes | mbNo), answer);
    }
}

TEST(MessageDlg, ControlCCopiesTheWholeBox)
{
    TDialogDriver user({[](QDialog& box) {
        PressKey(box, Qt::Key_C, Qt::ControlModifier);
        PressButton(box, "Yes to All");
    }});
    EXPECT_EQ(ShowMessageDlg("Done", mtInformation, mbOK | mbYesToAll), mrYesToAll);
    const QString dashes = QString(27, u'-') + "\n";
    EXPECT_EQ(QGuiApplication::clipboard()->text(),
              dashes + "Information\n" + dashes + "Done\n" + dashes + "OK   Yes to All   \n" + dashes);
}

TEST(MessageDlg, AnyTextLeavesTheButtonsOnTheScreenAndCanBeReadWhole)
{
    for (const QString& text : {QString("Done"), QString("a\tb\nc"), QString("some words ").repeated(20),
                                QString("a line\n").repeated(500), QString(3000, u'x')}) {
        TDialogDriver user({[](QDialog& box) {
            EXPECT_TRUE(box.screen()->geometry().contains(box.geometry()));
            EXPECT_TRUE(box.rect().contains(box.findChild<TZentButton*>("OK")->geometry()));
            const auto* area = box.findChild<QScrollArea*>();
            for (const QScrollBar* bar : {area->verticalScrollBar(), area->horizontalScrollBar()})
                EXPECT_EQ(bar->isVisible(), bar->maximum() > 0);
            EXPECT_EQ(area->horizontalScrollBar()->maximum(), 0);
            EXPECT_EQ(box.maximumSize(), box.size());
            box.close();
        }});
        ShowMessageDlg(text, mtWarning);
    }
}

TEST(MessageDlg, HugeTextShowsItsEndsAndIsCopiedWhole)
{
    const QString text = "Error in " + QString("(1, 2, 3),\n").repeated(100'000) + "disk full";
    TDialogDriver user({[](QDialog& box) {
        PressKey(box, Qt::Key_C, Qt::ControlModifier);
        box.close();
    }});
    ShowMessageDlg(text, mtError);
    const QString shown = user.Texts().first();
    EXPECT_TRUE(shown.startsWith("Error in") && shown.endsWith("disk full") && shown.size() < text.size() / 10);
    EXPECT_TRUE(QGuiApplication::clipboard()->text().contains(text));
}

TEST(MemoMessage, ShowsItsTextReadOnlyAndClosesWithEnterOrEscape)
{
    const QString message = QString("row 7 missing from index\n").repeated(100);
    for (const Qt::Key key : {Qt::Key_Return, Qt::Key_Escape}) {
        TDialogDriver user({[&](QDialog& dialog) {
            const auto& form = static_cast<TfrmMemoMessage&>(dialog);
            QTest::keyClicks(dialog.focusWidget(), "typed");
            EXPECT_EQ(form.GetCaption() + "|" + form.GetTitle() + "|" + form.GetMessage(), "Check|Result:|" + message);
            PressKey(dialog, key);
            EXPECT_EQ(form.GetModalResult(), mrOk);
        }});
        ShowMemoMessage("Check", "Result:", message);
    }
}

class DialogServices : public testing::Test {
protected:
    /// Types a name into the file dialog.
    static TDialogDriver::TStep Typing(const QString& name)
    {
        return [name](QDialog& dialog) {
            dialog.findChild<QLineEdit*>("fileNameEdit")->setText(name);
            dialog.accept();
        };
    }

    std::shared_ptr<IOpenDialog> DatabaseDialog(TOpenOptions options)
    {
        const auto dialog = GetOpenDialog();
        dialog->SetIsSaveDialog(options.testFlag(ofOverwritePrompt));
        dialog->SetInitialDir(Folder.Path());
        dialog->SetDefaultExt("db");
        dialog->SetOptions(dialog->GetOptions() | options);
        return dialog;
    }

    const std::vector<TServiceRegistration> Services = RegisterUIServices();
    const TTempFolder Folder;
};

TEST_F(DialogServices, OptionDialogAnswersTheIndex)
{
    const std::pair<TDialogDriver::TStep, int> cases[] = {
        {Pressing("Roll back"), 1}, {Pressing(Qt::Key_Return), 0}, {Pressing(Qt::Key_Escape), 2}, {Closing(), 2}};
    for (const auto& [step, index] : cases) {
        TDialogDriver user({step});
        EXPECT_EQ(GetOptionDialog()->GetOption("Close", "What now?", {"Commit", "Roll back", "Cancel"}, 0, 2), index);
    }
}

TEST_F(DialogServices, OptionDialogGrowsWithItsPrompt)
{
    TDialogDriver user({[](QDialog& dialog) {
        const auto* prompt = dialog.findChild<QLabel*>();
        EXPECT_GE(prompt->height(), prompt->heightForWidth(prompt->width()));
        dialog.close();
    }});
    GetOptionDialog()->GetOption("Close", QString("some words ").repeated(60), {"Yes", "No"}, 0, 1);
}

TEST_F(DialogServices, SavingAsksAboutTheNameWithItsExtension)
{
    const QString existing = Folder.Write("x.db", "precious");
    const auto dialog = DatabaseDialog(ofOverwritePrompt);
    {
        TDialogDriver user({Typing("x"), Pressing(Qt::Key_Return), Typing("y")});
        ASSERT_TRUE(dialog->Execute());
        EXPECT_TRUE(user.Texts()[1].startsWith("x.db already exists"));
        EXPECT_EQ(dialog->GetFileName(), Folder.Path("y.db"));
    }
    TDialogDriver user({Typing("x.db"), Pressing("Yes")});
    ASSERT_TRUE(dialog->Execute());
    EXPECT_EQ(dialog->GetFileName(), existing);
}

TEST_F(DialogServices, DefaultExtensionMayBeWrittenAsAPattern)
{
    const auto dialog = DatabaseDialog(ofOverwritePrompt);
    for (const QString extension : {"sql", ".sql", "*.sql"}) {
        TDialogDriver user({Typing("report")});
        dialog->SetDefaultExt(extension);
        ASSERT_TRUE(dialog->Execute());
        EXPECT_EQ(dialog->GetFileName(), Folder.Path("report.sql"));
    }
}

TEST_F(DialogServices, OpeningTakesAFileWithoutExtensionAsItIs)
{
    const QString history = Folder.Write("History", "");
    const auto dialog = DatabaseDialog(ofFileMustExist);
    TDialogDriver user({Typing("History"), [](QDialog& files) {
                            EXPECT_EQ(static_cast<QFileDialog&>(files).fileMode(), QFileDialog::ExistingFile);
                            files.close();
                        }});
    EXPECT_TRUE(dialog->Execute());
    EXPECT_FALSE(dialog->Execute());
    EXPECT_EQ(dialog->GetFileName(), history);
}

/// Whoever holds no lock is no user of a database, and the next one to leave it deletes the journal.
TEST_F(DialogServices, ListingAnOpenDatabaseKeepsItsLocks)
{
    TTestDatabase db("pragma journal_mode = wal; create table t(a); insert into t values (1)");
    const auto look = [](QDialog& dialog) {
        const auto* files = dialog.findChild<QFileSystemModel*>();
        const QModelIndex folder = files->index(files->rootPath());
        EXPECT_TRUE(WaitUntil([&] { return !files->type(files->index(0, 0, folder)).isEmpty(); }));
        dialog.close();
    };
    // The second one lists the folder already while it is made.
    TDialogDriver user({look, look});
    const auto dialog = GetOpenDialog();
    dialog->SetInitialDir(QFileInfo(db.Path()).path());
    for (int i = 0; i < 2; ++i) {
        EXPECT_FALSE(dialog->Execute());
        EXPECT_EQ(db.Shell("select a from t"), QStringList{"1"});
        EXPECT_TRUE(QFile::exists(db.Path("test.db-wal")));
    }
}

TEST(OpenDialog, FiltersHideNeitherCapitalsNorNamesWithoutADot)
{
    EXPECT_EQ(ToNameFilters("Databases|*.db; *.Db3|All files|*.*|"),
              (QStringList{"Databases (*.db *.DB *.Db3 *.db3 *.DB3)", "All files (*)"}));
}

TEST(GenericTextInput, AnswersTheTypedOrChosenValue)
{
    const auto typing = [](QDialog& dialog) {
        QTest::keyClicks(dialog.focusWidget(), "new");
        PressKey(dialog, Qt::Key_Return);
    };
    TDialogDriver user({typing, Pressing(Qt::Key_Escape), Pressing("OK"), Pressing("OK")});
    EXPECT_EQ(GenericTextInput("Rename", "Name:", {}, "old"), "new");
    EXPECT_EQ(GenericTextInput("Rename", "Name:", {}, "old"), std::nullopt);
    EXPECT_EQ(GenericTextInput("Release", "Savepoint:", {"a", "b"}, "b"), "b");
    EXPECT_EQ(GenericTextInput("Release", "Savepoint:", {"a", "b"}, "c"), "");
}

} // namespace
