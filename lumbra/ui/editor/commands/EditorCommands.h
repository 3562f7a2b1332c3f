#pragma once

#include "lumbra/ui/editor/SynEdit.h"

/// What all families of commands work with. An object of such a family lives for one command, which
/// runs inside an update of the editor and, if it changes the text, inside a step of its history.
class TEditorCommands {
public:
    explicit TEditorCommands(TCustomSynEdit& editor)
        : FEditor(editor), FLines(editor.GetLines()), FLayout(editor.GetLayout())
    {}

protected:
    bool Has(TSynEditorOption option) const { return FEditor.HasOption(option); }
    TBufferCoord Caret() const { return FEditor.GetCaretXY(); }
    /// After an edit, which may leave the caret beyond the end of its line.
    void PlaceCaret(TBufferCoord position) const;

    /// Replaces text as the editor writes it: with `eoTrimTrailingSpaces` the lines lose their trailing
    /// blanks. Both return the place behind the new text, which may then lie beyond its line.
    TBufferCoord Write(TBufferCoord begin, TBufferCoord end, TTextFragment text, TSynChangeReason reason) const;
    TBufferCoord Write(const std::vector<TSpanReplacement>& replacements, TSynChangeReason reason) const;
    void Delete(TBufferCoord begin, TBufferCoord end, TSynChangeReason reason) const;

    /// The spaces between the end of its line and `position`.
    QString PaddingUpTo(TBufferCoord position) const;
    /// The cells of the line in front of `position`, whether or not it is wrapped.
    int CellsBefore(TBufferCoord position) const;
    int IndentationOf(int line) const;
    /// What leads from one number of cells to another: spaces, or tabs as far as they reach.
    QString Blanks(int fromCells, int toCells) const;

    TCustomSynEdit& FEditor;
    const TSynEditStringList& FLines;
    const TEditorLayout& FLayout;

private:
    TBufferCoord TrimLines(int firstLine, TBufferCoord end, TSynChangeReason reason) const;
};
