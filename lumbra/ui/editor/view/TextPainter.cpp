#include "lumbra/ui/editor/view/TextPainter.h"

#include "lumbra/ui/editor/text/Characters.h"
#include "lumbra/ui/editor/view/Scripts.h"

#include <QPainter>

namespace {

constexpr QChar SpaceSymbol = u'∙';
constexpr QChar TabSymbol = u'→';
constexpr QChar LineEndSymbol = u'¶';
constexpr int RightOfAll = std::numeric_limits<int>::max();

TColor Either(TColor color, TColor fallback)
{
    return color == clNone ? fallback : color;
}

bool IsPrintableAscii(QChar c)
{
    return c >= u' ' && c <= u'~';
}

} // namespace

TTextPainter::TTextPainter(TCustomSynEdit& editor, QPainter& painter)
    : FEditor(editor), FPainter(painter), FLayout(editor.GetLayout()), FView(editor.GetView()),
      FShowsSpecialChars(editor.HasOption(eoShowSpecialChars))
{
    if (editor.GetSelAvail() && (editor.hasFocus() || !editor.GetHideSelection()))
        FSelection = {FLayout.BufferToDisplayPos(editor.GetBlockBegin()),
                      FLayout.BufferToDisplayPos(editor.GetBlockEnd())};
    // With one more on either side, whose letter may lean into the window.
    FShownColumns = {std::max(editor.GetLeftChar() - 1, 1), editor.GetLeftChar() + editor.GetCharsInWindow() + 1};
}

void TTextPainter::Paint(const QRect& area)
{
    FPainter.setClipRect(area);
    FPainter.fillRect(area, ToQColor(EditorBackground()));
    const auto [firstRow, lastRow] = FView.RowsIn(area);
    for (int row = firstRow; row <= lastRow; ++row) {
        // A row keeps to itself, or repainting it alone would cut or double what reaches into others.
        FRowTop = FView.YOf(row);
        FPainter.setClipRect(area & QRect(FView.TextLeft(), FRowTop, FEditor.width(), FEditor.GetLineHeight()));
        PaintRow(row);
    }
    FPainter.setClipRect(area);
    if (FEditor.GetRightEdge() > 0) {
        const int x = FView.XOf(FEditor.GetRightEdge()) + FEditor.GetCharWidth();
        FPainter.fillRect(x, area.top(), 1, area.height(), ToQColor(FEditor.GetRightEdgeColor()));
    }
}

TColor TTextPainter::EditorBackground() const
{
    const TSynCustomHighlighter* highlighter = FEditor.GetHighlighter();
    const auto* whitespace = highlighter ? highlighter->GetDefaultAttribute(TDefaultAttribute::Whitespace) : nullptr;
    return Either(whitespace ? whitespace->GetBackground() : clNone, FEditor.GetColor());
}

void TTextPainter::BeginLine(int line)
{
    FLine = line;
    FSpecial = {};
    FEditor.OnSpecialLineColors(&FEditor, line, FSpecial);
    if (!FSpecial.Special)
        FSpecial = {};
    FLineBackground = Either(FSpecial.Background, line == FEditor.GetCaretY() ? FEditor.GetActiveLineColor() : clNone);

    const TSynCustomHighlighter* highlighter = FEditor.GetHighlighter();
    FTokens = highlighter && highlighter->GetEnabled() ? FEditor.GetScanner().StartLine(line) : nullptr;
    FLastAttribute = nullptr;
}

TTextPainter::TLook TTextPainter::LookOf(const TSynHighlighterAttributes* attribute) const
{
    TLook look{FEditor.GetFontColor(), EditorBackground(), StyleOf(FEditor.font())};
    if (attribute) {
        look = {Either(attribute->GetForeground(), look.Foreground),
                Either(attribute->GetBackground(), look.Background), attribute->GetStyle()};
    }
    look.Background = Either(FLineBackground, look.Background);
    if (!FEditor.HasOption(eoSpecialLineDefaultFg))
        look.Foreground = Either(FSpecial.Foreground, look.Foreground);
    return look;
}

TTextPainter::TLook TTextPainter::Selected(TLook look) const
{
    if (FSpecial.Special)
        return {look.Background, Either(FSpecial.Foreground, FEditor.GetFontColor()), look.Style};
    const TSynSelectedColor& colors = FEditor.GetSelectedColor();
    return {Either(colors.Foreground, look.Foreground), Either(colors.Background, look.Background), look.Style};
}

TTextPainter::TColumns TTextPainter::SelectedColumns(int row) const
{
    if (!FSelection)
        return {};
    const auto [begin, end] = *FSelection;
    const TSynSelectionMode mode = FEditor.GetActiveSelectionMode();
    if (mode == smLine) {
        const bool inside = FLine >= FEditor.GetBlockBegin().Line && FLine <= FEditor.GetBlockEnd().Line;
        return {1, inside ? RightOfAll : 1};
    }
    if (row < begin.Row || row > end.Row)
        return {};
    if (mode == smColumn)
        return {std::min(begin.Column, end.Column), std::max(begin.Column, end.Column)};
    return {row == begin.Row ? begin.Column : 1, row == end.Row ? end.Column : RightOfAll};
}

void TTextPainter::PaintRow(int rowNumber)
{
    const TDisplayRow row = FLayout.RowAt(rowNumber);
    if (row.Span.Line != FLine)
        BeginLine(row.Span.Line);
    const TColumns selected = SelectedColumns(rowNumber);
    const std::vector<TRun> runs = CutIntoRuns(row, selected);
    const TRowOffset shownEnd = FLayout.OffsetOfColumn(row, FShownColumns.To + 1);
    const bool endIsShown = shownEnd.Index == row.Span.Length();
    const int endColumn = shownEnd.Cells + 1;

    const TLook plain = LookOf(nullptr);
    FillColumns({1, RightOfAll}, plain.Background);
    if (endIsShown)
        FillColumns({std::max(selected.From, endColumn), selected.To}, Selected(plain).Background);
    for (const TRun& run : runs) {
        if (run.Look.Background != plain.Background)
            FillColumns({run.From.Cells + 1, run.To.Cells + 1}, run.Look.Background);
    }

    const QStringView text = FEditor.GetLines().View(row.Span);
    for (const TRun& run : runs)
        PaintLetters(text, run);
    if (FShowsSpecialChars && row.EndsLine && endIsShown)
        PaintLineEnd(endColumn, selected);
}

std::vector<TTextPainter::TRun> TTextPainter::CutIntoRuns(const TDisplayRow& row, TColumns selected)
{
    const QStringView text = FEditor.GetLines().View(row.Span);
    // The same characters as a copy of the selection takes.
    const auto indexOf = [&](int column) {
        return column > FShownColumns.To ? row.Span.Length() : FLayout.OffsetOfColumn(row, column).Index;
    };
    const int selectedFrom = indexOf(selected.From);
    const int selectedTo = indexOf(selected.To);

    std::vector<TRun> runs;
    TLook tokenLook;
    int tokenEnd = 0;
    TRowOffset at = FLayout.OffsetOfColumn(row, FShownColumns.From);
    while (at.Index < text.size() && at.Cells < FShownColumns.To) {
        const int inLine = row.Span.From - 1 + at.Index;
        if (inLine >= tokenEnd)
            std::tie(tokenLook, tokenEnd) = TokenAt(inLine);
        const TLook look = at.Index >= selectedFrom && at.Index < selectedTo ? Selected(tokenLook) : tokenLook;
        const TLetter letter = FLayout.LetterAt(text, at.Index, at.Cells);

        // A space looks the same in any colour and weight, so it need not end a run.
        const auto continues = [&](const TLook& before) {
            const bool isDecorated = (look.Style | before.Style) & (fsUnderline | fsStrikeOut);
            const bool isInvisible = text[at.Index] == u' ' && !FShowsSpecialChars && !isDecorated;
            return look == before || letter.Cells == 0 || (isInvisible && look.Background == before.Background);
        };
        if (runs.empty() || !continues(runs.back().Look))
            runs.push_back({at, at, look});
        at = {at.Index + letter.Length, at.Cells + letter.Cells};
        runs.back().To = at;
    }
    return runs;
}

std::pair<TTextPainter::TLook, int> TTextPainter::TokenAt(int index)
{
    if (!FTokens)
        return {LookOf(nullptr), RightOfAll};
    while (FTokens->GetTokenEnd() <= index)
        FTokens->Next();
    FLastAttribute = FTokens->GetTokenAttribute();
    return {LookOf(FLastAttribute), FTokens->GetTokenEnd()};
}

void TTextPainter::FillColumns(TColumns columns, TColor color)
{
    const int left = FView.XOf(std::max(columns.From, FShownColumns.From));
    const int right = FView.XOf(std::min(columns.To, FShownColumns.To));
    if (right > left)
        FPainter.fillRect(left, FRowTop, right - left, FEditor.GetLineHeight(), ToQColor(color));
}

void TTextPainter::PaintLetters(QStringView row, const TRun& run)
{
    FPainter.setFont(FEditor.GetMetrics().FontFor(run.Look.Style));
    FPainter.setPen(ToQColor(run.Look.Foreground));
    const QStringView text = row.first(run.To.Index);
    const auto isAccent = [&](int index) { return index < text.size() && FLayout.LetterAt(text, index, 0).Cells == 0; };

    for (TRowOffset at = run.From; at.Index < text.size();) {
        // The font's spacing keeps ASCII on the cells. Anything else is put on its cell by hand.
        int end = SkipForward(text, at.Index,
                              [this](QChar c) { return IsPrintableAscii(c) && !(c == u' ' && FShowsSpecialChars); });
        if (end > at.Index && isAccent(end))
            --end;
        int cells = end - at.Index;
        if (cells > 0) {
            DrawAt(FView.XOf(at.Cells + 1), text.sliced(at.Index, cells).toString());
        } else if (IsRightToLeft(CodePointAt(text, at.Index))) {
            at = PaintRightToLeft(text, at);
            continue;
        } else {
            cells = FLayout.LetterAt(text, at.Index, at.Cells).Cells;
            end = NextCharacter(text, at.Index);
            while (isAccent(end))
                end = NextCharacter(text, end);
            PaintUnusualLetter(text.sliced(at.Index, end - at.Index), at.Cells + 1, cells);
        }
        at = {end, at.Cells + cells};
    }
}

TRowOffset TTextPainter::PaintRightToLeft(QStringView text, TRowOffset from)
{
    const QStringView words = text.sliced(from.Index, EndOfRightToLeft(text, from.Index) - from.Index);
    const int cells = FLayout.CellsOf(words);
    QString shown = words.toString();
    if (FShowsSpecialChars)
        shown.replace(u' ', SpaceSymbol);

    FPainter.save();
    FPainter.setFont(FEditor.GetMetrics().ShapingFontFor(StyleOf(FPainter.font())));
    // Joined letters have widths of their own, so only the piece as a whole can keep to the cells.
    const qreal naturalWidth = QFontMetricsF(FPainter.font()).horizontalAdvance(shown);
    FPainter.translate(FView.XOf(from.Cells + 1), 0);
    FPainter.scale(cells * FEditor.GetCharWidth() / std::max<qreal>(naturalWidth, 1), 1);
    DrawAt(0, shown);
    FPainter.restore();
    return {from.Index + int(words.size()), from.Cells + cells};
}

void TTextPainter::PaintUnusualLetter(QStringView letter, int column, int cells)
{
    const int x = FView.XOf(column);
    const QChar first = letter.front();
    if (IsBlank(first) && FShowsSpecialChars)
        DrawAt(x + (cells - 1) * FEditor.GetCharWidth() / 2, first == u'\t' ? TabSymbol : SpaceSymbol);
    else if (IsHidden(CodePointAt(letter, 0)))
        DrawAt(x, QChar(QChar::ReplacementCharacter));
    else if (NextCharacter(letter, 0) < letter.size())
        DrawAccentedAt(x, letter.toString());
    else if (first != u'\t')
        DrawAt(x, letter.toString());
}

void TTextPainter::PaintLineEnd(int column, TColumns selected)
{
    const TSynHighlighterAttributes* attribute = nullptr;
    if (FTokens) {
        const bool inComment = FLastAttribute == FTokens->GetDefaultAttribute(TDefaultAttribute::Comment);
        attribute = inComment ? FLastAttribute : FTokens->GetDefaultAttribute(TDefaultAttribute::Whitespace);
    }
    const TLook look = LookOf(attribute);
    FPainter.setFont(FEditor.GetMetrics().FontFor({}));
    FPainter.setPen(ToQColor((column >= selected.From && column < selected.To ? Selected(look) : look).Foreground));
    DrawAt(FView.XOf(column), LineEndSymbol);
}

void TTextPainter::DrawAt(int x, const QString& text)
{
    FPainter.drawText(x, FRowTop + FEditor.GetMetrics().Baseline(), text);
}

void TTextPainter::DrawAccentedAt(int x, const QString& letter)
{
    const QFont former = FPainter.font();
    FPainter.setFont(FEditor.GetMetrics().ShapingFontFor(StyleOf(former)));
    // Many fonts have the whole letter, but no accent to put on top of another.
    DrawAt(x, letter.normalized(QString::NormalizationForm_C));
    FPainter.setFont(former);
}

void TTextPainter::PaintComposition(const QString& text)
{
    if (text.isEmpty())
        return;
    const QPoint corner = FEditor.RowColumnToPixels(FEditor.GetDisplayXY());
    FRowTop = corner.y();
    FPainter.setFont(FEditor.GetMetrics().ShapingFontFor(fsUnderline));
    FPainter.setPen(ToQColor(FEditor.GetFontColor()));
    const QSize size(FPainter.fontMetrics().horizontalAdvance(text), FEditor.GetLineHeight());
    FPainter.fillRect(QRect(corner, size), ToQColor(EditorBackground()));
    DrawAt(corner.x(), text);
}
