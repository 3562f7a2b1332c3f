#include "lumbra/shell/commands/FindDialog.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"

#include <QFormLayout>
#include <QScreen>
#include <QWindow>

namespace {

constexpr QSize CaretSize(2, 20);

bool SelectMatch(QPlainTextEdit& memo, const QString& text, QTextDocument::FindFlags flags)
{
    const TWaitCursor waitCursor;
    return memo.find(text, flags);
}

} // namespace

TFindDialog::TFindDialog()
    : TDialogForm(Localize("Search Text")), FFindText(new TZentEdit),
      FWholeWord(new TZentCheckBox(Localize("Whole words only"))),
      FMatchCase(new TZentCheckBox(Localize("Case sensitive"))), FUp(new TZentRadioButton(Localize("Backward")))
{
    auto* text = new QFormLayout;
    text->addRow(Localize("Search for:"), FFindText);
    Content().addLayout(text);

    auto* down = new TZentRadioButton(Localize("Forward"));
    auto* options = new QGridLayout;
    options->addWidget(FMatchCase, 0, 0);
    options->addWidget(FWholeWord, 1, 0);
    options->addWidget(down, 0, 1);
    options->addWidget(FUp, 1, 1);
    Content().addLayout(options);
    down->setChecked(true);

    TZentButton* find = AddButton(Localize("Find Next"), mrNone);
    find->SetDefault(true);
    find->setEnabled(false);
    find->OnClick = {this, [this](QObject*) { OnFind(this); }};
    TZentButton* cancel = AddButton(Localize("Cancel"), mrNone);
    cancel->SetCancel(true);
    cancel->OnClick = {this, [this](QObject*) { Close(); }};
    FFindText->OnChange = {this, [this, find](QObject*) {
                               find->setEnabled(!GetFindText().isEmpty());
                               OnChange(this);
                           }};
}

QString TFindDialog::GetFindText() const
{
    return FFindText->text();
}

void TFindDialog::Execute()
{
    // Without this it would vanish behind the window as soon as a match takes the focus.
    if (const TForm* mainForm = MainForm(); mainForm && !isVisible()) {
        winId();
        windowHandle()->setTransientParent(mainForm->windowHandle());
    }
    show();
    BringToFront();
    FFindText->setFocus();
    FFindText->selectAll();
}

void TFindDialog::FindIn(QPlainTextEdit& memo)
{
    QTextDocument::FindFlags flags;
    flags.setFlag(QTextDocument::FindBackward, FUp->isChecked());
    flags.setFlag(QTextDocument::FindCaseSensitively, FMatchCase->isChecked());
    flags.setFlag(QTextDocument::FindWholeWords, FWholeWord->isChecked());
    if (!SelectMatch(memo, GetFindText(), flags)) {
        ShowMessageDlg(Localize("Text not found"), mtInformation);
        return;
    }
    memo.setFocus();
    Uncover(memo);
}

void TFindDialog::Uncover(const QPlainTextEdit& memo)
{
    const QRect caret(memo.viewport()->mapToGlobal(memo.cursorRect().topLeft()), CaretSize);
    if (!isVisible() || !frameGeometry().intersects(caret))
        return;
    const bool upperHalf = caret.top() < screen()->geometry().center().y();
    move(x(), upperHalf ? caret.top() + 2 * caret.height() : caret.top() - frameGeometry().height() - caret.height());
}
