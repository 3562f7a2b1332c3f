#include "lumbra/ui/controls/Edits.h"

#include "lumbra/ui/controls/Links.h"
#include "lumbra/ui/controls/MemoText.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Text.h"

#include <QKeyEvent>
#include <QMimeData>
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

/// Qt's word wrap searches a word anew for each line that it makes of it, so a picture in base64 would take minutes.
bool HasLongWord(QStringView text)
{
    // The word wrap ends for the whole text, and a token or a web address is not worth that.
    constexpr qsizetype LongestWord = 5'000;
    // A non-breaking blank ends no word: Qt breaks no line there.
    return LongestRun(text, u" \t\r\n") > LongestWord;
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
    // The wrap mode stays then too: undo may bring a long word back.
    if (value == GetText())
        return;
    FAssignedText = value;
    FEdited = false;
    {
        const QScopedValueRollback assigning(FAssigning, true);
        // Each change of the mode lays the text out anew, and the word wrap must never meet a long word.
        const bool hasLongWord = HasLongWord(value);
        if (hasLongWord)
            setWordWrapMode(QTextOption::WrapAnywhere);
        LoadMemoText(*this, value);
        if (!hasLongWord)
            setWordWrapMode(QTextOption::WrapAtWordBoundaryOrAnywhere);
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

/// The clipboard is empty once the program that filled it has ended, and Qt 6.4 reads its first format all the same.
void TZentMemo::insertFromMimeData(const QMimeData* source)
{
    if (source->formats().isEmpty())
        return;
    if (HasLongWord(source->text()))
        setWordWrapMode(QTextOption::WrapAnywhere);
    QPlainTextEdit::insertFromMimeData(source);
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

TZentRichEdit::TZentRichEdit(QWidget* parent) : TZentMemo(parent)
{
    ShowLinks(*this);
}

bool IsEnter(const QKeyEvent& key)
{
    return key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
}

/// Some forms have a use for Ctrl+Enter too.
bool TZentRichEdit::event(QEvent* event)
{
    if (event->type() != QEvent::ShortcutOverride || !IsEnter(*static_cast<QKeyEvent*>(event)) || isReadOnly())
        return TZentMemo::event(event);
    event->accept();
    return true;
}

void TZentRichEdit::keyPressEvent(QKeyEvent* event)
{
    if (!IsEnter(*event) || isReadOnly())
        return TZentMemo::keyPressEvent(event);
    QTextCursor cursor = textCursor();
    cursor.setPosition(cursor.selectionEnd());
    setTextCursor(cursor);
    QKeyEvent enter(QEvent::KeyPress, Qt::Key_Return, Qt::NoModifier, "\r");
    TZentMemo::keyPressEvent(&enter);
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
