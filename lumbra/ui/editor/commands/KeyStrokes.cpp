#include "lumbra/ui/editor/commands/KeyStrokes.h"

namespace {

constexpr Qt::KeyboardModifiers Modifiers[] = {Qt::NoModifier,      Qt::ShiftModifier,
                                               Qt::ControlModifier, Qt::ShiftModifier | Qt::ControlModifier,
                                               Qt::AltModifier,     Qt::ShiftModifier | Qt::AltModifier};

struct TKeyRow {
    Qt::Key Key;
    /// Alone, with Shift, Ctrl, Shift+Ctrl, Alt, Shift+Alt.
    TSynEditorCommand Commands[std::size(Modifiers)];
};

constexpr TKeyRow DefaultKeys[] = {
    {Qt::Key_Up, {ecUp, ecSelUp, ecScrollUp}},
    {Qt::Key_Down, {ecDown, ecSelDown, ecScrollDown}},
    {Qt::Key_Left, {ecLeft, ecSelLeft, ecWordLeft, ecSelWordLeft}},
    {Qt::Key_Right, {ecRight, ecSelRight, ecWordRight, ecSelWordRight}},
    {Qt::Key_PageDown, {ecPageDown, ecSelPageDown, ecPageBottom, ecSelPageBottom}},
    {Qt::Key_PageUp, {ecPageUp, ecSelPageUp, ecPageTop, ecSelPageTop}},
    {Qt::Key_Home, {ecLineStart, ecSelLineStart, ecEditorTop, ecSelEditorTop}},
    {Qt::Key_End, {ecLineEnd, ecSelLineEnd, ecEditorBottom, ecSelEditorBottom}},
    {Qt::Key_Insert, {ecToggleMode, ecPaste, ecCopy}},
    {Qt::Key_Delete, {ecDeleteChar, ecCut}},
    {Qt::Key_Backspace, {ecDeleteLastChar, ecDeleteLastChar, ecDeleteLastWord, ecNone, ecUndo, ecRedo}},
    {Qt::Key_Return, {ecLineBreak, ecLineBreak}},
    {Qt::Key_Tab, {ecTab, ecShiftTab}},
    {Qt::Key_F1, {ecContextHelp}},
    {Qt::Key_A, {ecNone, ecNone, ecSelectAll}},
    {Qt::Key_B, {ecNone, ecNone, ecNone, ecMatchBracket}},
    {Qt::Key_C, {ecNone, ecNone, ecCopy, ecColumnSelect}},
    {Qt::Key_I, {ecNone, ecNone, ecNone, ecBlockIndent}},
    {Qt::Key_L, {ecNone, ecNone, ecNone, ecLineSelect}},
    {Qt::Key_M, {ecNone, ecNone, ecLineBreak}},
    {Qt::Key_N, {ecNone, ecNone, ecInsertLine, ecNormalSelect}},
    {Qt::Key_T, {ecNone, ecNone, ecDeleteWord}},
    {Qt::Key_U, {ecNone, ecNone, ecNone, ecBlockUnindent}},
    {Qt::Key_V, {ecNone, ecNone, ecPaste}},
    {Qt::Key_X, {ecNone, ecNone, ecCut}},
    {Qt::Key_Y, {ecNone, ecNone, ecDeleteLine, ecDeleteEOL}},
    {Qt::Key_Z, {ecNone, ecNone, ecUndo, ecRedo}},
};

} // namespace

void TSynEditKeyStrokes::ResetDefaults()
{
    Clear();
    for (const TKeyRow& row : DefaultKeys) {
        for (size_t i = 0; i < std::size(Modifiers); ++i) {
            if (row.Commands[i] != ecNone)
                Add({row.Commands[i], Modifiers[i] | row.Key});
        }
    }
    for (int digit = 0; digit <= ecGotoMarker9 - ecGotoMarker0; ++digit) {
        const auto key = Qt::Key(Qt::Key_0 + digit);
        Add({TSynEditorCommand(ecGotoMarker0 + digit), Qt::ControlModifier | key});
        Add({TSynEditorCommand(ecSetMarker0 + digit), Qt::ShiftModifier | Qt::ControlModifier | key});
    }
}

TSynEditorCommand TSynEditKeyStrokes::Find(std::optional<QKeyCombination> previous, QKeyCombination key) const
{
    for (const TSynEditKeyStroke& stroke : FStrokes) {
        if (stroke.Key == previous && stroke.SecondKey == key)
            return stroke.Command;
    }
    for (const TSynEditKeyStroke& stroke : FStrokes) {
        if (stroke.Key == key && !stroke.SecondKey)
            return stroke.Command;
    }
    return ecNone;
}

bool TSynEditKeyStrokes::BeginsChord(QKeyCombination key) const
{
    return std::ranges::any_of(
        FStrokes, [key](const TSynEditKeyStroke& stroke) { return stroke.Key == key && stroke.SecondKey; });
}
