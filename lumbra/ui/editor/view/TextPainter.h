#pragma once

#include "lumbra/ui/editor/SynEdit.h"

/// Paints an editor's text, row by row: it cuts a row into runs of equal looks, fills their
/// backgrounds and only then draws the letters, so that none loses what leans into the next run.
/// It lives for one paint event.
class TTextPainter {
public:
    TTextPainter(TCustomSynEdit& editor, QPainter& painter);

    void Paint(const QRect& area);
    /// What an input method has not committed yet, over the text at the caret.
    void PaintComposition(const QString& text);

private:
    struct TLook {
        TColor Foreground;
        TColor Background;
        TFontStyles Style;

        bool operator==(const TLook&) const = default;
    };

    /// Places count from the start of the row.
    struct TRun {
        TRowOffset From;
        TRowOffset To;
        TLook Look;
    };

    /// From the first selected column up to the first that is not.
    struct TColumns {
        int From = 1;
        int To = 1;
    };

    TColor EditorBackground() const;
    void BeginLine(int line);
    TLook LookOf(const TSynHighlighterAttributes* attribute) const;
    TLook Selected(TLook look) const;
    TColumns SelectedColumns(int row) const;

    void PaintRow(int rowNumber);
    std::vector<TRun> CutIntoRuns(const TDisplayRow& row, TColumns selected);
    /// The look of the token at that index of the line, and where the token ends.
    std::pair<TLook, int> TokenAt(int index);
    void FillColumns(TColumns columns, TColor color);
    void PaintLetters(QStringView row, const TRun& run);
    /// Paints the right-to-left words that begin at `from`, and returns where they end.
    TRowOffset PaintRightToLeft(QStringView text, TRowOffset from);
    void PaintUnusualLetter(QStringView letter, int column, int cells);
    void PaintLineEnd(int column, TColumns selected);
    void DrawAt(int x, const QString& text);
    void DrawAccentedAt(int x, const QString& letter);

    TCustomSynEdit& FEditor;
    QPainter& FPainter;
    const TEditorLayout& FLayout;
    const TEditorViewport& FView;
    const bool FShowsSpecialChars;
    /// The ends of the selection on the screen; none while no selection is to be seen.
    std::optional<std::pair<TDisplayCoord, TDisplayCoord>> FSelection;
    TColumns FShownColumns;

    int FLine = 0;
    /// Covers the backgrounds of the tokens, unless it is `clNone`.
    TColor FLineBackground = clNone;
    TSpecialLineColors FSpecial;
    TSynCustomHighlighter* FTokens = nullptr;
    const TSynHighlighterAttributes* FLastAttribute = nullptr;
    int FRowTop = 0;
};
