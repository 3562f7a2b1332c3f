#pragma once

#include <QObject>

#include <algorithm>
#include <compare>

namespace SynSelectionModes {
Q_NAMESPACE
/// The numbers travel in the clipboard.
enum TSynSelectionMode : quint8 { smNormal, smLine, smColumn };
Q_ENUM_NS(TSynSelectionMode)
} // namespace SynSelectionModes
using SynSelectionModes::TSynSelectionMode;
using enum SynSelectionModes::TSynSelectionMode;

/// A place in the text. Both parts count from 1; `Char` counts UTF-16 units, and the length of the
/// line plus 1 is the place behind its last character.
struct TBufferCoord {
    int Char = 1;
    int Line = 1;

    friend bool operator==(TBufferCoord, TBufferCoord) = default;
    friend std::strong_ordering operator<=>(TBufferCoord a, TBufferCoord b)
    {
        return a.Line != b.Line ? a.Line <=> b.Line : a.Char <=> b.Char;
    }
};

/// A cell on the screen, counted from 1. Tabs and wide letters cover several columns, and with word
/// wrap a line covers several rows.
struct TDisplayCoord {
    int Column = 1;
    int Row = 1;

    friend bool operator==(TDisplayCoord, TDisplayCoord) = default;
};

/// A selection as the user made it: from where it was begun to the end that moves.
struct TSelection {
    TBufferCoord Anchor;
    TBufferCoord Head;
    TSynSelectionMode Mode = smNormal;

    TBufferCoord Begin() const { return std::min(Anchor, Head); }
    TBufferCoord End() const { return std::max(Anchor, Head); }
    /// The last line of which something is selected: whole lines end at the start of the next one.
    int LastLine() const { return End().Line - (Mode == smNormal && End().Char == 1 && Anchor != Head ? 1 : 0); }

    friend bool operator==(const TSelection&, const TSelection&) = default;
};

/// Where the user stands in a text: what Undo and Redo bring back besides the text.
struct TCaretState {
    TBufferCoord Caret;
    TSelection Selection;

    static TCaretState At(TBufferCoord caret) { return {caret, {caret, caret}}; }
};

/// The characters `From` up to, but not including, `To` of one line.
struct TLineSpan {
    int Line = 1;
    int From = 1;
    int To = 1;

    TBufferCoord Begin() const { return {From, Line}; }
    TBufferCoord End() const { return {To, Line}; }
    int Length() const { return To - From; }
};
