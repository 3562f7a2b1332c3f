#include "lumbra/ui/controls/Edits.h"

#include "lumbra/ui/controls/Links.h"
#include "lumbra/ui/controls/MemoText.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QKeyEvent>
#include <QScopedValueRollback>
#include <QTextBlock>
#include <QTextBoundaryFinder>

#include <limits>

namespace {

void SetBackground(QWidget& edit, TColor color)
{
    // Without a colour of its own the edit goes on following the look.
    QPalette palette;
    if (color != clWindow && color != clNone)
        palette.setColor(QPalette::Base, ToQColor(color));
    edit.setPalette(palette);
}

} // namespace

TZentEdit::TZentEdit(QWidget* parent) : TControl(parent)
{
    setMaxLength(std::numeric_limits<int>::max());
    ConnectGuarded(this, &QLineEdit::textChanged, this, [this] { OnChange(this); });
}

void TZentEdit::SetColor(TColor value)
{
    FColor = value;
    SetBackground(*this, value);
}

TZentSpinEdit::TZentSpinEdit(QWidget* parent) : TControl(parent)
{
    setRange(std::numeric_limits<int>::min(), std::numeric_limits<int>::max());
    ConnectGuarded(this, &QSpinBox::valueChanged, this, [this] { OnChange(this); });
}

void TZentSpinEdit::SetColor(TColor value)
{
    FColor = value;
    SetBackground(*this, value);
}

TZentMemo::TZentMemo(QWidget* parent) : TControl(parent)
{
    setTabChangesFocus(true);
    ConnectGuarded(document(), &QTextDocument::contentsChanged, this, [this] { TextChanged(); });
}

QString TZentMemo::GetText() const
{
    return FEdited ? EditedMemoText(*document(), FAssignedText) : FAssignedText;
}

QString TZentMemo::GetValue() const
{
    return WithoutTypedEnd(GetText(), FAssignedText);
}

void TZentMemo::SetText(const QString& value)
{
    if (value == GetText())
        return;
    FAssignedText = value;
    FEdited = false;
    {
        const QScopedValueRollback assigning(FAssigning, true);
        LoadMemoText(*this, value);
    }
    OnChange(this);
}

TStringList* TZentMemo::GetLines()
{
    // Only for a new text: lines that wait inside an update, and an empty last one, must stay.
    if (const QString text = GetText(); text != FTextOfLines) {
        FTextOfLines = text;
        FLines.OnChange = nullptr;
        FLines.SetText(text);
    }
    FLines.OnChange = {this, &TZentMemo::LinesChanged};
    return &FLines;
}

void TZentMemo::LinesChanged(QObject*)
{
    FTextOfLines = FLines.Lines().join(CrLf);
    SetText(FTextOfLines);
}

void TZentMemo::TextChanged()
{
    if (FAssigning)
        return;
    FEdited = true;
    OnChange(this);
}

void TZentMemo::keyPressEvent(QKeyEvent* event)
{
    GoBehindMarkedWord(*event);
    TControl::keyPressEvent(event);
}

void TZentMemo::GoBehindMarkedWord(const QKeyEvent& key)
{
    QTextCursor behind = textCursor();
    // A long text may be marked whole, and isn't read for each key.
    if (!behind.hasSelection() || behind.selectionStart() == 0)
        return;
    const QChar before = document()->characterAt(behind.selectionStart() - 1);
    const QString marked = behind.selectedText();
    behind.setPosition(behind.selectionEnd());
    if (behind.atBlockEnd() && GoesBehindWord(before, marked, key.text()))
        setTextCursor(behind);
}

TZentRichEdit::TZentRichEdit(QWidget* parent) : TZentMemo(parent)
{
    ShowLinks(*this);
}

QPoint TZentRichEdit::CharCaretPos() const
{
    const QTextCursor caret = textCursor();
    QTextBoundaryFinder characters(QTextBoundaryFinder::Grapheme, caret.block().text());
    int column = 0;
    while (characters.position() < caret.positionInBlock() && characters.toNextBoundary() >= 0)
        ++column;
    return {column, caret.blockNumber()};
}
