#include "lumbra/ui/editor/commands/Dispatch.h"

#include "lumbra/ui/editor/commands/CaseChange.h"
#include "lumbra/ui/editor/commands/Indentation.h"
#include "lumbra/ui/editor/commands/Movement.h"
#include "lumbra/ui/editor/commands/Typing.h"

namespace {

/// Not the control characters of ASCII, and not half of a pair.
bool CanBeTyped(QChar c)
{
    constexpr char16_t del = 0x7F;
    return c >= u' ' && c != del && !c.isSurrogate();
}

void ToggleBookmark(TCustomSynEdit& editor, int number, const TCommandData& data)
{
    const auto* given = std::get_if<TBufferCoord>(&data);
    const TBufferCoord position = given ? *given : editor.GetCaretXY();
    const std::optional<TBufferCoord> former = editor.GetBookMark(number);
    editor.ClearBookMark(number);
    if (!former || former->Line != position.Line)
        editor.SetBookMark(number, position);
}

void ExecuteWithoutEditing(TCustomSynEdit& editor, TSynEditorCommand command)
{
    switch (command) {
    case ecSelWord: return editor.SetSelWord();
    case ecSelectAll: return editor.SelectAll();
    case ecCopy: return editor.CopyToClipboard();
    case ecScrollUp: return TMovement(editor, TCaretMove::Plain).ScrollRows(-1);
    case ecScrollDown: return TMovement(editor, TCaretMove::Plain).ScrollRows(+1);
    case ecScrollLeft: return editor.SetLeftChar(editor.GetLeftChar() - 1);
    case ecScrollRight: return editor.SetLeftChar(editor.GetLeftChar() + 1);
    case ecInsertMode:
    case ecOverwriteMode: return editor.SetInsertMode(command == ecInsertMode);
    case ecToggleMode: return editor.SetInsertMode(!editor.GetInsertMode());
    case ecNormalSelect: return editor.SetSelectionMode(smNormal);
    case ecColumnSelect: return editor.SetSelectionMode(smColumn);
    case ecLineSelect: return editor.SetSelectionMode(smLine);
    case ecMatchBracket: return editor.FindMatchingBracket();
    case ecContextHelp: return editor.OnContextHelp(&editor, editor.GetWordAtCursor());
    default: return;
    }
}

void ExecuteEdit(TCustomSynEdit& editor, const TCommandCall& call)
{
    const TTyping typing(editor);
    const TIndentation indentation(editor);
    const TBufferCoord caret = editor.GetCaretXY();
    const auto* text = std::get_if<QString>(&call.Data);
    switch (call.Command) {
    case ecChar: return typing.Type(CanBeTyped(call.Char) ? call.Char : QString());
    case ecImeStr: return typing.Type(text ? *text : QString());
    case ecLineBreak: return typing.BreakLine(TCaretAfterBreak::OnNewLine);
    case ecInsertLine: return typing.BreakLine(TCaretAfterBreak::Stays);
    case ecDeleteLastChar: return typing.DeleteLastChar();
    case ecDeleteChar: return typing.DeleteChar();
    case ecDeleteWord: return typing.DeleteWord();
    case ecDeleteLastWord: return typing.DeleteBackTo(editor.PrevWordPos());
    case ecDeleteBOL: return typing.DeleteBackTo({1, caret.Line});
    case ecDeleteEOL: return typing.DeleteUpTo(editor.GetLines().EndOfLine(caret.Line));
    case ecDeleteLine: return typing.DeleteLine();
    case ecClearAll: return editor.ClearAll();
    case ecCut: return editor.CutToClipboard();
    case ecPaste: return editor.PasteFromClipboard();
    case ecTab: return indentation.Tab();
    case ecShiftTab: return indentation.ShiftTab();
    case ecBlockIndent: return indentation.IndentBlock();
    case ecBlockUnindent: return indentation.UnindentBlock();
    case ecUpperCase: return TCaseChange(editor, TCaseConversion::Upper).ChangeWord();
    case ecLowerCase: return TCaseChange(editor, TCaseConversion::Lower).ChangeWord();
    case ecToggleCase: return TCaseChange(editor, TCaseConversion::Toggled).ChangeWord();
    case ecTitleCase: return TCaseChange(editor, TCaseConversion::Title).ChangeWord();
    case ecUpperCaseBlock: return TCaseChange(editor, TCaseConversion::Upper).ChangeBlock();
    case ecLowerCaseBlock: return TCaseChange(editor, TCaseConversion::Lower).ChangeBlock();
    case ecToggleCaseBlock: return TCaseChange(editor, TCaseConversion::Toggled).ChangeBlock();
    default: return;
    }
}

} // namespace

void DispatchCommand(TCustomSynEdit& editor, const TCommandCall& call)
{
    const TSynEditorCommand command = call.Command;
    const auto isFrom = [command](TSynEditorCommand first, TSynEditorCommand last) {
        return command >= first && command <= last;
    };
    const bool bookmarkKeys = editor.GetBookMarkOptions().EnableKeys;

    if (isFrom(ecLeft, ecGotoXY))
        TMovement(editor, TCaretMove::Plain).Execute(command, call.Data);
    else if (isFrom(ecSelLeft, ecSelGotoXY))
        TMovement(editor, TCaretMove::Selecting).Execute(TSynEditorCommand(command - ecSelLeft + ecLeft), call.Data);
    else if (isFrom(ecGotoMarker0, ecGotoMarker9) && bookmarkKeys)
        editor.GotoBookMark(command - ecGotoMarker0);
    else if (isFrom(ecSetMarker0, ecSetMarker9) && bookmarkKeys)
        ToggleBookmark(editor, command - ecSetMarker0, call.Data);
    else if (command < ecDeleteLastChar)
        ExecuteWithoutEditing(editor, command);
    else if (command == ecUndo)
        editor.Undo();
    else if (command == ecRedo)
        editor.Redo();
    else if (!editor.GetReadOnly())
        editor.InUndoStep([&] { ExecuteEdit(editor, call); });
}
