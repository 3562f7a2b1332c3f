#include "lumbra/views/viewers/MemoView.h"

#include "lumbra/core/files/FileTools.h"
#include "lumbra/formats/TextValues.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/controls/Labels.h"
#include "lumbra/ui/editor/Themes.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/data/Field.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Streams.h"

#include <QApplication>
#include <QKeyEvent>
#include <QTextBoundaryFinder>

namespace {

/// A surrogate pair or a letter with its accents counts once.
qsizetype CountCharacters(const QString& text)
{
    constexpr char16_t FirstCombining = 0x300;
    if (std::ranges::all_of(text, [](QChar c) { return c.unicode() < FirstCombining; }))
        return text.size() - text.count("\r\n");
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, text);
    qsizetype count = 0;
    while (characters.toNextBoundary() >= 0)
        ++count;
    return count;
}

} // namespace

void TfrmMemoView::EditText(TField* field)
{
    if (!field)
        return;
    const QPointer<QWidget> opener = QApplication::activeWindow();
    TfrmMemoView editor(*field);
    QWidget* cell = editor.ShowModal() == mrOk && opener ? opener->focusWidget() : nullptr;
    if (!cell || !editor.FIsLeftByTab)
        return;
    QKeyEvent tab(QEvent::KeyPress, Qt::Key_Tab, Qt::NoModifier);
    QApplication::sendEvent(cell, &tab);
}

TfrmMemoView::TfrmMemoView(TField& field)
    : TFieldViewer(field, "TextEditor", "Text Editor"), FSourceText(StoredText(Source()))
{
    const TWaitCursor waitCursor;
    if (!IsValidText(Source()))
        MakeReadOnly();
    CreateMemo();
    CreateButtons();
    CreateStatusPanels();
}

void TfrmMemoView::CreateMemo()
{
    FDataMemo = new TZentRichEdit(this);
    QPalette colors;
    colors.setColor(QPalette::Base, ToQColor(GetEditorTheme().GetColor()));
    colors.setColor(QPalette::Text, ToQColor(GetEditorTheme().GetFontColor()));
    FDataMemo->setPalette(colors);
    FDataMemo->setReadOnly(GetReadOnly());
    FDataMemo->setTextInteractionFlags(FDataMemo->textInteractionFlags() | Qt::TextSelectableByKeyboard);
    FDataMemo->SetWordWrap(GetUISettings()->GetWordWrap());
    FDataMemo->SetText(FSourceText);
    // Ctrl+Enter and Alt+Enter lead here from a cell, and begin another line, as in spreadsheets.
    if (QApplication::keyboardModifiers().testAnyFlags(Qt::ControlModifier | Qt::AltModifier))
        BeginLine();
    SetDataArea(*FDataMemo);
}

void TfrmMemoView::BeginLine()
{
    FDataMemo->moveCursor(QTextCursor::End);
    if (!GetReadOnly() && !FDataMemo->textCursor().atBlockStart())
        FDataMemo->insertPlainText("\n");
}

/// Tab stores the text and goes on from its cell or field, as it does there. Shift+Tab leads to the buttons.
bool TfrmMemoView::focusNextPrevChild(bool next)
{
    if (!next || focusWidget() != FDataMemo || GetReadOnly())
        return TFieldViewer::focusNextPrevChild(next);
    FOk->click();
    FIsLeftByTab = GetModalResult() == mrOk;
    return true;
}

void TfrmMemoView::CreateButtons()
{
    AddEditButton("Load", "Load text from file",
                  [this] { AskAndLoad(Localize("Load text from file"), AllFilesFilter()); });
    AddButton("Save", "Save text to file", [this] { Save(); });
    AddEditButton("Clear", "Clear text", [this] { FDataMemo->SetText({}); });
    FOk = AddClosingButtons();

    auto* wordWrap = new TZentCheckBox(Localize("Word wrap"), this);
    wordWrap->setChecked(FDataMemo->GetWordWrap());
    wordWrap->OnClick = {this, [this, wordWrap](QObject*) {
                             FDataMemo->SetWordWrap(wordWrap->isChecked());
                             GetUISettings()->SetWordWrap(wordWrap->isChecked());
                         }};
    AddBelowButtons(*wordWrap);
}

void TfrmMemoView::CreateStatusPanels()
{
    FStatusPanelCursor = AddStatusPanel();
    AddStatusPanel(Field().GetFieldName());
    FStatusPanelSize = AddStatusPanel();
    TZentLabel* keys = AddStatusPanel(GetReadOnly() ? Localize("Read only") : InsertModeText(true));
    if (!GetReadOnly()) {
        AddShortcut(Qt::Key_Insert, [this, keys] {
            FDataMemo->setOverwriteMode(!FDataMemo->overwriteMode());
            keys->setText(InsertModeText(!FDataMemo->overwriteMode()));
        });
    }

    FTypingPause.setSingleShot(true);
    ConnectGuarded(&FTypingPause, &QTimer::timeout, this, [this] { ShowTextStatus(); });
    ConnectGuarded(FDataMemo, &QPlainTextEdit::cursorPositionChanged, this, [this] { ShowCaret(); });
    FDataMemo->OnChange = {this, [this](QObject*) { TextChanged(); }};
    ShowTextStatus();
    ShowCaret();
}

bool TfrmMemoView::IsModified() const
{
    return FDataMemo->GetValue() != FSourceText;
}

QVariant TfrmMemoView::GetValue() const
{
    const bool fillsBlobColumn = !Source().isValid() && BinaryFieldTypes.Contains(Field().GetDataType());
    return ValueForText(FDataMemo->GetValue(), fillsBlobColumn ? QByteArray() : Source());
}

void TfrmMemoView::LoadFromFile(const QString& fileName)
{
    const TLoadedText loaded = LoadTextFromFile(fileName);
    FDataMemo->SetText(loaded.Text);
    if (loaded.IsLossy)
        ShowMessageDlg(Localize("Some bytes of %s are no valid text and have been replaced.", fileName), mtWarning);
}

void TfrmMemoView::Save()
{
    const QString fileName = AskFileToSave(Localize("Save text to file"), AllFilesFilter());
    if (fileName.isEmpty())
        return;
    // What is shown of an invalid text has lost bytes.
    WriteFileBytes(fileName, IsValidText(Source()) ? FDataMemo->GetText().toUtf8() : StoredBytes(Source(), Field()));
}

/// A long text is counted and compared only when the typing pauses.
void TfrmMemoView::TextChanged()
{
    constexpr int LongText = 50'000;
    if (FDataMemo->document()->characterCount() < LongText)
        ShowTextStatus();
    else
        FTypingPause.start(std::chrono::milliseconds(300));
}

void TfrmMemoView::ShowTextStatus()
{
    ShowModified();
    FStatusPanelSize->setText(QString::number(CountCharacters(FDataMemo->GetText())) + Localize(" chars"));
}

void TfrmMemoView::ShowCaret()
{
    const QPoint caret = FDataMemo->CharCaretPos();
    FStatusPanelCursor->setText(Format("%d: %d", caret.y() + 1, caret.x() + 1));
}
