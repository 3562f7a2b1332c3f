#pragma once

#include "lumbra/ui/editor/SynMemo.h"
#include "lumbra/ui/highlighters/SqlHighlighter.h"
#include "tests/support/Testing.h"

void PrintTo(TBufferCoord value, std::ostream* out);
void PrintTo(TDisplayCoord value, std::ostream* out);

constexpr TSynEditorOptions SqlOptions = TZentSynMemo::SqlEditorOptions;

/// Texts in these tests show the caret as "¦" and the other end of the selection as "^". Each "·" in
/// front of a mark is a place beyond the end of the line.
void Load(TCustomSynEdit& editor, const QString& marked, TSynSelectionMode mode = smNormal);
QString Marked(const TCustomSynEdit& editor);

/// Makes the window show exactly so many cells.
void FitTo(TCustomSynEdit& editor, int columns, int rows);
/// A point in the left half of a cell.
QPoint PointOf(const TCustomSynEdit& editor, TDisplayCoord cell);

/// An SQL editor that is shown and has the focus, with tab stops every 4 columns.
class TEditorTest : public testing::Test {
protected:
    TEditorTest();

    void Load(const QString& marked, TSynSelectionMode mode = smNormal) { ::Load(Editor, marked, mode); }
    QString State() const { return Marked(Editor); }
    void Do(std::initializer_list<TSynEditorCommand> commands);
    void Type(const QString& text);

    TZentSynSQLiteSyn Highlighter;
    TSynEdit Editor;
};
