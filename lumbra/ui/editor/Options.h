#pragma once

#include <QObject>

namespace SynEditTypes {
Q_NAMESPACE

enum TSynEditorOption {
    /// Alt at a left click chooses column selection.
    eoAltSetsColumnMode = 1 << 0,
    eoAutoIndent = 1 << 1,
    eoAutoSizeMaxScrollWidth = 1 << 2,
    eoDisableScrollArrows = 1 << 3,
    eoDragDropEditing = 1 << 4,
    eoDropFiles = 1 << 5,
    /// Home and End stop at the first and the last character that is no blank.
    eoEnhanceHomeKey = 1 << 6,
    eoEnhanceEndKey = 1 << 7,
    eoGroupUndo = 1 << 8,
    eoHalfPageScroll = 1 << 9,
    eoHideShowScrollbars = 1 << 10,
    /// Up and Down return to the column in which they started.
    eoKeepCaretX = 1 << 11,
    eoNoCaret = 1 << 12,
    eoNoSelection = 1 << 13,
    eoRightMouseMovesCursor = 1 << 14,
    eoScrollByOneLess = 1 << 15,
    eoScrollHintFollows = 1 << 16,
    eoScrollPastEof = 1 << 17,
    /// The caret may stand beyond the end of its line.
    eoScrollPastEol = 1 << 18,
    eoShowScrollHint = 1 << 19,
    eoShowSpecialChars = 1 << 20,
    /// Backspace in the indentation goes back to that of a line above.
    eoSmartTabDelete = 1 << 21,
    /// Tab goes to the next word of the line above.
    eoSmartTabs = 1 << 22,
    /// A line with special colours keeps the colours of its tokens.
    eoSpecialLineDefaultFg = 1 << 23,
    /// Tab and Shift+Tab indent and unindent a selection of lines.
    eoTabIndent = 1 << 24,
    eoTabsToSpaces = 1 << 25,
    eoTrimTrailingSpaces = 1 << 26,
};
Q_DECLARE_FLAGS(TSynEditorOptions, TSynEditorOption)
Q_FLAG_NS(TSynEditorOptions)
Q_DECLARE_OPERATORS_FOR_FLAGS(TSynEditorOptions)

enum TSynEditCaretType { ctVerticalLine, ctHorizontalLine, ctHalfBlock, ctBlock };
Q_ENUM_NS(TSynEditCaretType)

enum TSynFontSmoothMethod { fsmNone, fsmAntiAlias, fsmClearType };
Q_ENUM_NS(TSynFontSmoothMethod)

enum TScrollHintFormat { shfTopLineOnly, shfTopToBottom };
Q_ENUM_NS(TScrollHintFormat)

enum TSynStatusChange {
    scAll = 1 << 0,
    scCaretX = 1 << 1,
    scCaretY = 1 << 2,
    scLeftChar = 1 << 3,
    scTopLine = 1 << 4,
    scInsertMode = 1 << 5,
    scModified = 1 << 6,
    scSelection = 1 << 7,
    scReadOnly = 1 << 8,
};
Q_DECLARE_FLAGS(TSynStatusChanges, TSynStatusChange)
Q_DECLARE_OPERATORS_FOR_FLAGS(TSynStatusChanges)

} // namespace SynEditTypes

using namespace SynEditTypes;

constexpr TSynEditorOptions DefaultEditorOptions = eoAutoIndent | eoDragDropEditing | eoEnhanceEndKey | eoGroupUndo |
                                                   eoScrollPastEol | eoShowScrollHint | eoSmartTabDelete | eoSmartTabs |
                                                   eoTabsToSpaces;
