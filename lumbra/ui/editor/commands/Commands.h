#pragma once

#include "lumbra/ui/editor/text/Coords.h"

#include <variant>

/// All that the user can ask of an editor. Numbers from `ecUserFirst` on are free for its host.
enum TSynEditorCommand : quint16 {
    ecNone = 0,

    // clang-format off
    ecLeft = 1, ecRight, ecUp, ecDown, ecWordLeft, ecWordRight, ecLineStart, ecLineEnd, ecPageUp, ecPageDown,
    ecPageLeft, ecPageRight, ecPageTop, ecPageBottom, ecEditorTop, ecEditorBottom, ecGotoXY,

    // The same moves in the same order, but selecting.
    ecSelLeft = 101, ecSelRight, ecSelUp, ecSelDown, ecSelWordLeft, ecSelWordRight, ecSelLineStart, ecSelLineEnd,
    ecSelPageUp, ecSelPageDown, ecSelPageLeft, ecSelPageRight, ecSelPageTop, ecSelPageBottom, ecSelEditorTop,
    ecSelEditorBottom, ecSelGotoXY,

    ecSelWord = 198, ecSelectAll,
    ecCopy = 201,
    ecScrollUp = 211, ecScrollDown, ecScrollLeft, ecScrollRight,
    ecInsertMode = 221, ecOverwriteMode, ecToggleMode,
    ecNormalSelect = 231, ecColumnSelect, ecLineSelect,
    ecMatchBracket = 250, ecCommentBlock,
    ecGotoMarker0 = 301, ecGotoMarker1, ecGotoMarker2, ecGotoMarker3, ecGotoMarker4, ecGotoMarker5, ecGotoMarker6,
    ecGotoMarker7, ecGotoMarker8, ecGotoMarker9,
    ecSetMarker0 = 351, ecSetMarker1, ecSetMarker2, ecSetMarker3, ecSetMarker4, ecSetMarker5, ecSetMarker6,
    ecSetMarker7, ecSetMarker8, ecSetMarker9,
    ecGotFocus = 480, ecLostFocus,
    ecContextHelp = 490,

    // From here on commands change the text.
    ecDeleteLastChar = 501, ecDeleteChar, ecDeleteWord, ecDeleteLastWord, ecDeleteBOL, ecDeleteEOL, ecDeleteLine,
    ecClearAll, ecLineBreak, ecInsertLine, ecChar,
    ecImeStr = 550,
    ecUndo = 601, ecRedo, ecCut, ecPaste,
    ecBlockIndent = 610, ecBlockUnindent, ecTab, ecShiftTab,
    ecUpperCase = 620, ecLowerCase, ecToggleCase, ecTitleCase,
    ecUpperCaseBlock = 625, ecLowerCaseBlock, ecToggleCaseBlock,
    ecString = 630,
    ecAutoCompletion = 650,
    // clang-format on

    ecUserFirst = 1001,
};

/// A place for `ecGotoXY`, `ecSelGotoXY` and the `ecSetMarker` commands, a text for `ecImeStr`.
using TCommandData = std::variant<std::monostate, TBufferCoord, QString>;

/// A command on its way through an editor; handlers may change it.
struct TCommandCall {
    TSynEditorCommand Command = ecNone;
    /// What `ecChar` types.
    QChar Char = {};
    TCommandData Data = {};
};
