#include "tests/lumbra/ui/editor/EditorFixture.h"

#include <QCoreApplication>
#include <QFontInfo>
#include <QInputMethodEvent>
#include <QScrollBar>

namespace {

class View : public TEditorTest {
protected:
    QImage CellsAt(TDisplayCoord first, int count = 1)
    {
        const QSize size(count * Editor.GetCharWidth(), Editor.GetLineHeight());
        return Editor.viewport()->grab({Editor.RowColumnToPixels(first), size}).toImage();
    }

    TColor BackgroundAt(TDisplayCoord cell) { return FromQColor(CellsAt(cell).pixelColor(3, 0)); }
};

TEST_F(View, ColumnsAndCharactersAreConvertedBothWays)
{
    Load("\ta\u0301b\nx");
    for (int column = 1; column <= 4; ++column)
        EXPECT_EQ(Editor.DisplayToBufferPos({column, 1}), (TBufferCoord{1, 1}));
    const std::pair<TBufferCoord, TDisplayCoord> same[] = {
        {{2, 1}, {5, 1}}, {{4, 1}, {6, 1}}, {{7, 1}, {9, 1}}, {{3, 2}, {3, 2}}, {{4, 9}, {4, 9}}};
    for (const auto& [position, cell] : same) {
        EXPECT_EQ(Editor.BufferToDisplayPos(position), cell);
        EXPECT_EQ(Editor.DisplayToBufferPos(cell), position);
    }
}

TEST_F(View, TheGutterHasItsOwnFontAndAGradientInSteps)
{
    Load("a");
    TSynGutter gutter{.ShowLineNumbers = true,
                      .FontColor = RGB(0, 255, 0),
                      .BorderStyle = gbsNone,
                      .Gradient = true,
                      .GradientStartColor = RGB(200, 0, 0),
                      .GradientEndColor = RGB(0, 0, 100),
                      .GradientSteps = 3};
    const auto show = [&] {
        Editor.SetGutter(gutter);
        return Editor.viewport()->grab({0, 0, Editor.GetView().GutterWidth(), 2 * Editor.GetLineHeight()}).toImage();
    };
    const QImage plain = show();
    QList<QRgb> bands;
    for (int x = 0; x < plain.width(); ++x) {
        if (const QRgb color = plain.pixel(x, plain.height() - 1); !bands.endsWith(color))
            bands.append(color);
    }
    EXPECT_EQ(bands, (QList{qRgb(200, 0, 0), qRgb(100, 0, 50), qRgb(0, 0, 100)}));

    gutter.Font = QFont("DejaVu Sans Mono", 6);
    const QImage small = show();
    EXPECT_LT(small.width(), plain.width());
    gutter.Font->setUnderline(true);
    EXPECT_NE(show(), small);
}

TEST_F(View, LettersStayOnTheirCellsAtEverySize)
{
    Editor.SetOption(eoNoCaret, true);
    Editor.SetRightEdge(0);
    Editor.resize(1200, 100);
    Load(QString(70, u'x') + " m\né" + QString(70, u' ') + "m\n m");
    for (const int points : {9, 10, 11, 14}) {
        Editor.setFont(QFont("DejaVu Sans Mono", points));
        EXPECT_EQ(Editor.BufferToDisplayPos({2, 2}).Column, 2) << points;
        EXPECT_EQ(CellsAt({72, 1}), CellsAt({2, 3})) << points;
        EXPECT_EQ(CellsAt({72, 2}), CellsAt({2, 3})) << points;
    }
}

TEST_F(View, CharactersThatDrawNothingGetTheMarkOfControlCharacters)
{
    Editor.SetOption(eoNoCaret, true);
    const QString hidden = QString::fromUtf16(u"\u0001\u200B\u00AD\uFEFF\u202E\u200F\u00A0");
    Load(" \n" + hidden.split("", Qt::SkipEmptyParts).join(u'\n'));
    EXPECT_NE(CellsAt({1, 2}), CellsAt({2, 2}));
    for (int row = 3; row <= hidden.size() + 1; ++row)
        EXPECT_EQ(CellsAt({1, row}), CellsAt({1, 2})) << row;
}

TEST_F(View, RightToLeftWordsBeginAtTheRightOfTheirCells)
{
    Editor.SetOption(eoNoCaret, true);
    Editor.setFont(QFont("DejaVu Sans Mono", 20));
    // The first word differs; what stands behind the run must not move.
    Load("\n'اا ببببب' m\n'مم ببببب' m\n           m");
    EXPECT_EQ(Editor.BufferToDisplayPos({12, 2}).Column, 12);
    EXPECT_NE(CellsAt({9, 2}), CellsAt({9, 3}));
    EXPECT_EQ(CellsAt({2, 2}, 2), CellsAt({2, 3}, 2));
    EXPECT_EQ(CellsAt({12, 2}), CellsAt({12, 4}));
}

TEST_F(View, AProportionalFontIsReplaced)
{
    Editor.setFont(QFont("DejaVu Serif", 17));
    const QFont& used = Editor.GetMetrics().FontFor({});
    EXPECT_TRUE(QFontInfo(used).fixedPitch());
    EXPECT_EQ(used.pointSize(), 17);
}

TEST_F(View, WrappingEndsHoweverNarrowTheWindowIs)
{
    Editor.SetWordWrap(true);
    Load("\t\t😀ab");
    Editor.setFixedWidth(1);
    ProcessEvents();
    EXPECT_EQ(Editor.GetDisplayLineCount(), 5);
}

TEST_F(View, TheSameLineStaysOnTopWhenTheRowsChange)
{
    Editor.SetText(QString("word ").repeated(30).append('\n').repeated(100));
    Editor.SetTopLine(50);
    Editor.SetWordWrap(true);
    EXPECT_EQ(Editor.RowToLine(Editor.GetTopLine()), 50);
    FitTo(Editor, 20, 10);
    EXPECT_EQ(Editor.RowToLine(Editor.GetTopLine()), 50);
    EXPECT_FALSE(Editor.horizontalScrollBar()->isVisible());
}

TEST_F(View, TheSameTextStaysOnTopWhenAnotherFontGivesItsLineFewerRows)
{
    const QFont large("DejaVu Sans Mono", 14);
    const QFont small("DejaVu Sans Mono", 10);
    // Which sign takes fewer cells in the small font depends on the fonts that are installed.
    TCellMetrics before, after;
    before.Measure(large, {{}}, 0);
    after.Measure(small, {{}}, 0);
    char16_t sign = u'∀';
    while (sign < u'⯿' && after.CellsOf(sign) >= before.CellsOf(sign))
        ++sign;

    Editor.SetWordWrap(true);
    Editor.setFont(large);
    Editor.SetText(QString(2000, sign).append('\n').repeated(2));
    Editor.SetCaretXY({2, 2});
    Editor.SetTopLine(Editor.LineToRow(2) - 1);
    const int cellsBefore = Editor.GetMetrics().CellsOf(sign);
    Editor.setFont(small);
    ASSERT_LT(Editor.GetMetrics().CellsOf(sign), cellsBefore);
    EXPECT_EQ(Editor.RowToLine(Editor.GetTopLine()), 1);
    EXPECT_GE(Editor.GetTopLine(), Editor.LineToRow(2) - 2);
}

TEST_F(View, ACompositionIsShownButIsNoTextUntilItIsCommitted)
{
    Editor.SetOption(eoNoCaret, true);
    Load("a¦");
    const QImage blank = CellsAt({3, 1});
    QInputMethodEvent composing("ni", {});
    QCoreApplication::sendEvent(&Editor, &composing);
    EXPECT_NE(CellsAt({3, 1}), blank);
    EXPECT_FALSE(Editor.GetModified());

    QInputMethodEvent committed;
    committed.setCommitString("x");
    QCoreApplication::sendEvent(&Editor, &committed);
    EXPECT_EQ(State(), "ax¦");
    EXPECT_EQ(CellsAt({3, 1}), blank);
}

TEST_F(View, OneScrollBarCanBringTheOther)
{
    Editor.SetText(QString(20, u'x') + QString(9, u'\n'));
    FitTo(Editor, 20, 10);
    EXPECT_FALSE(Editor.verticalScrollBar()->isVisible() || Editor.horizontalScrollBar()->isVisible());
    Do({ecEditorBottom, ecLineBreak});
    EXPECT_TRUE(Editor.verticalScrollBar()->isVisible() && Editor.horizontalScrollBar()->isVisible());
    EXPECT_LT(Editor.GetDisplayY(), Editor.GetTopLine() + Editor.GetLinesInWindow());
}

TEST_F(View, PagesAndJumpsScroll)
{
    Editor.SetText(QString("x\n").repeated(99));
    FitTo(Editor, 20, 10);
    Do({ecDown, ecPageDown});
    EXPECT_EQ(std::pair(Editor.GetTopLine(), Editor.GetCaretY()), std::pair(11, 12));
    Do({ecScrollDown, ecScrollDown});
    EXPECT_EQ(std::pair(Editor.GetTopLine(), Editor.GetCaretY()), std::pair(13, 13));
    Editor.GotoLineAndCenter(12);
    EXPECT_EQ(Editor.GetTopLine(), 8);
    Editor.GotoLineAndCenter(50);
    EXPECT_EQ(Editor.GetTopLine(), 46);
}

TEST_F(View, AnEditRecoloursTheLinesBelow)
{
    Load("¦a\nb\nc */ d");
    const auto attributeOfB = [&] { return Editor.GetHighlighterAttriAtRowCol({1, 2})->Attribute->GetName(); };
    EXPECT_EQ(attributeOfB(), "Identifier");
    Type("/*");
    EXPECT_EQ(attributeOfB(), "Comment");
    Do({ecUndo});
    EXPECT_EQ(attributeOfB(), "Identifier");
}

TEST_F(View, BackgroundsComeFromTokenLineAndSelection)
{
    Highlighter.GetStringAttri()->SetBackground(clYellow);
    Editor.SetActiveLineColor(clSilver);
    Editor.SetSelectedColor({clBlue, clWhite});
    Editor.OnSpecialLineColors = [](QObject*, int line, TSpecialLineColors& colors) {
        colors = {line == 2, clLime, clRed};
    };
    Load("'   '\n   ^   \n   ¦'   '");
    const std::pair<TDisplayCoord, TColor> cells[] = {{{3, 1}, clYellow}, {{2, 2}, clRed},  {{5, 2}, clLime},
                                                      {{20, 2}, clLime},  {{2, 3}, clBlue}, {{6, 3}, clSilver}};
    for (const auto& [cell, color] : cells)
        EXPECT_EQ(BackgroundAt(cell).Value, color.Value) << testing::PrintToString(cell);

    Editor.SetHideSelection(true);
    Editor.clearFocus();
    EXPECT_EQ(BackgroundAt({2, 3}).Value, clSilver.Value);
}

TEST_F(View, AHighlighterThatIsFreedIsLetGo)
{
    auto other = std::make_unique<TZentSynSQLiteSyn>();
    other->GetSpaceAttri()->SetBackground(clRed);
    Editor.SetHighlighter(other.get());
    Load("select");
    EXPECT_EQ(BackgroundAt({9, 1}).Value, clRed.Value);
    other.reset();
    EXPECT_EQ(BackgroundAt({9, 1}).Value, FromQColor(ToQColor(clWindow)).Value);
}

} // namespace
