#pragma once

#include "lumbra/ui/editor/commands/EditorCommands.h"

/// A selection in column mode: the rows from `Top` to `Bottom`, and the columns from `Left` up to,
/// but not including, `Right`.
struct TColumnBlock {
    int Top;
    int Bottom;
    int Left;
    int Right;
};

TColumnBlock ColumnBlockOf(const TEditorLayout& layout, const TSelection& selection);

/// The characters that a selection covers, in order and without line breaks. Copying, deleting,
/// searching and changing case all go by these, and so agree with each other.
std::vector<TLineSpan> SpansOf(const TCustomSynEdit& editor, const TSelection& selection);

/// What becomes of rows that end inside a column block.
enum class TShortRows { AsTheyAre, FilledUp };
QString SelectedText(const TCustomSynEdit& editor, TShortRows shortRows);

/// Deletes the selection and inserts text, in each of the three selection modes.
class TBlockEditing : public TEditorCommands {
public:
    using TEditorCommands::TEditorCommands;

    /// Returns whether there was one.
    bool DeleteSelection(TSynChangeReason reason) const;
    /// The selection goes in its own mode, and the text comes in `mode`. The caret ends behind it.
    void ReplaceSelection(TTextFragment text, TSynSelectionMode mode, TSynChangeReason reason) const;

private:
    TBufferCoord InsertAtCaret(TTextFragment text, TSynChangeReason reason) const;
    TBufferCoord InsertLines(TTextFragment text, TSynChangeReason reason) const;
    TBufferCoord InsertColumn(const TTextFragment& text, TSynChangeReason reason) const;
};
