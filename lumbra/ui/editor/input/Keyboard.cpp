#include "lumbra/ui/editor/input/Keyboard.h"

#include "lumbra/ui/editor/SynEdit.h"

#include <QKeyEvent>

#include <utility>

namespace {

constexpr Qt::KeyboardModifiers CommandModifiers = Qt::ControlModifier | Qt::AltModifier | Qt::MetaModifier;

/// The key as bindings name it. Qt names what it would type instead: "!" for Shift+1.
QKeyCombination KeyOf(const QKeyEvent& event)
{
    constexpr quint32 scanCodeOf1 = 10;
    constexpr quint32 digitCount = 10;
    const Qt::KeyboardModifiers modifiers = event.modifiers() & (CommandModifiers | Qt::ShiftModifier);
    const quint32 placeInDigitRow = event.nativeScanCode() - scanCodeOf1;
    if (modifiers.testFlag(Qt::ControlModifier) && placeInDigitRow < digitCount)
        return modifiers | Qt::Key(Qt::Key_0 + (placeInDigitRow + 1) % digitCount);
    switch (event.key()) {
    case Qt::Key_Backtab: return modifiers | Qt::ShiftModifier | Qt::Key_Tab;
    case Qt::Key_Enter: return modifiers | Qt::Key_Return;
    default: return modifiers | Qt::Key(event.key());
    }
}

/// Such a key has two meanings: on a German keyboard Ctrl+Shift+7 is also the only way to type Ctrl+/.
bool IsSignOnDigitKey(const QKeyEvent& event)
{
    const int key = KeyOf(event).key();
    return key >= Qt::Key_0 && key <= Qt::Key_9 && key != event.key();
}

bool IsModifier(Qt::Key key)
{
    return (key >= Qt::Key_Shift && key <= Qt::Key_ScrollLock) || key == Qt::Key_AltGr;
}

bool TypesText(const QKeyEvent& event)
{
    return !event.text().isEmpty() && event.text().front().category() != QChar::Other_Control &&
           !(event.modifiers() & CommandModifiers);
}

} // namespace

bool TKeyboardInput::BelongsToWindow(QKeyCombination key) const
{
    return (key.key() == Qt::Key_Return && !FEditor.GetWantReturns()) ||
           (key.key() == Qt::Key_Tab && !FEditor.GetWantTabs());
}

bool TKeyboardInput::ClaimShortcut(QKeyEvent& event) const
{
    const QKeyCombination key = KeyOf(event);
    const TSynEditKeyStrokes& keys = FEditor.GetKeystrokes();
    const TSynEditorCommand command = keys.Find(FChordStart, key);
    // Help that nobody gives here is left to the program's menu.
    const bool isBound = command == ecContextHelp ? bool(FEditor.OnContextHelp) : command != ecNone;
    // A key that no menu wants still comes to the editor.
    if (IsSignOnDigitKey(event) || BelongsToWindow(key) || !(isBound || keys.BeginsChord(key) || TypesText(event)))
        return false;
    event.accept();
    return true;
}

bool TKeyboardInput::KeyDown(const QKeyEvent& event)
{
    QKeyCombination key = KeyOf(event);
    const QKeyCombination pressed = key;
    FEditor.OnKeyDown(&FEditor, key);
    FEditor.GetKbdHandler().KeyDown.Notify(&FEditor, key);
    if ((key != pressed && key.key() == Qt::Key_unknown) || CollectCharCode(event))
        return true;
    if (IsModifier(key.key()) || BelongsToWindow(key))
        return false;

    const TSynEditorCommand command = FEditor.GetKeystrokes().Find(std::exchange(FChordStart, std::nullopt), key);
    if (command != ecNone)
        FEditor.CommandProcessor({command});
    else if (FEditor.GetKeystrokes().BeginsChord(key))
        FChordStart = key;
    else if (TypesText(event))
        Type(event.text());
    else
        return false;
    return true;
}

bool TKeyboardInput::CollectCharCode(const QKeyEvent& event)
{
    const bool isDigit = event.key() >= Qt::Key_0 && event.key() <= Qt::Key_9;
    if (!isDigit || event.modifiers() != (Qt::AltModifier | Qt::KeypadModifier)) {
        FCharCode.clear();
        return false;
    }
    FCharCode += QChar(event.key());
    return true;
}

void TKeyboardInput::KeyUp(const QKeyEvent& event)
{
    constexpr ushort lowestCharCode = 256;
    if (event.key() == Qt::Key_Alt) {
        if (const ushort code = std::exchange(FCharCode, {}).toUShort(); code >= lowestCharCode)
            Type(QChar(code));
    }
    QKeyCombination key = KeyOf(event);
    FEditor.OnKeyUp(&FEditor, key);
    FEditor.GetKbdHandler().KeyUp.Notify(&FEditor, key);
}

void TKeyboardInput::Type(const QString& text)
{
    if (text.size() > 1)
        return FEditor.CommandProcessor({ecImeStr, {}, text});
    QChar typed = text.front();
    FEditor.OnKeyPress(&FEditor, typed);
    if (!typed.isNull())
        FEditor.GetKbdHandler().KeyPress.Notify(&FEditor, typed);
    if (!typed.isNull())
        FEditor.CommandProcessor({ecChar, typed});
}

void TKeyboardInput::Compose(const QInputMethodEvent& event)
{
    if (std::exchange(FComposition, event.preeditString()) != event.preeditString())
        FEditor.viewport()->update();
    if (!event.commitString().isEmpty())
        FEditor.CommandProcessor({ecImeStr, {}, event.commitString()});
}
