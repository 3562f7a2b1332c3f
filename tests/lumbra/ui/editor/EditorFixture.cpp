#include "tests/lumbra/ui/editor/EditorFixture.h"

#include <QTest>

namespace {

constexpr QChar CaretMark = u'¦';
constexpr QChar AnchorMark = u'^';
constexpr QChar BeyondMark = u'·';

std::optional<TBufferCoord> Find(QString marked, QChar mark, QChar other)
{
    const qsizetype index = marked.remove(other).indexOf(mark);
    if (index < 0)
        return std::nullopt;
    return EndOfFragment({1, 1}, ToFragment(marked.left(index)));
}

} // namespace

void PrintTo(TBufferCoord value, std::ostream* out)
{
    *out << "char " << value.Char << " of line " << value.Line;
}

void PrintTo(TDisplayCoord value, std::ostream* out)
{
    *out << "column " << value.Column << " of row " << value.Row;
}

void Load(TCustomSynEdit& editor, const QString& marked, TSynSelectionMode mode)
{
    const TBufferCoord caret = Find(marked, CaretMark, AnchorMark).value_or(TBufferCoord{1, 1});
    editor.SetText(QString(marked).remove(CaretMark).remove(AnchorMark).remove(BeyondMark));
    editor.SetSelectionMode(mode);
    editor.SetCaretState({caret, {Find(marked, AnchorMark, CaretMark).value_or(caret), caret, mode}});
}

QString Marked(const TCustomSynEdit& editor)
{
    const TBufferCoord caret = editor.GetCaretXY();
    const TSelection& selection = editor.GetSelection();
    QString text = editor.GetText();
    const qint64 caretIndex = editor.RowColToCharIndex(caret);
    const QString beyond(caret.Char - editor.GetLines().Clamp(caret).Char, BeyondMark);
    text.insert(caretIndex, beyond + CaretMark);
    if (editor.GetSelAvail()) {
        const qint64 anchor = editor.RowColToCharIndex(selection.Anchor == caret ? selection.Head : selection.Anchor);
        text.insert(anchor > caretIndex ? anchor + beyond.size() + 1 : anchor, AnchorMark);
    }
    return text;
}

void FitTo(TCustomSynEdit& editor, int columns, int rows)
{
    const QSize wanted(editor.GetView().TextLeft() + columns * editor.GetCharWidth(), rows * editor.GetLineHeight());
    // Again, because scroll bars may have come or gone.
    for (int round = 0; round < 3; ++round) {
        editor.resize(editor.size() + wanted - editor.viewport()->size());
        ProcessEvents();
    }
}

QPoint PointOf(const TCustomSynEdit& editor, TDisplayCoord cell)
{
    return editor.RowColumnToPixels(cell) + QPoint(1, editor.GetLineHeight() / 2);
}

TEditorTest::TEditorTest()
{
    Editor.SetOptions(SqlOptions);
    Editor.SetWantTabs(true);
    Editor.SetTabWidth(4);
    Editor.SetHighlighter(&Highlighter);
    Editor.resize(500, 300);
    Editor.show();
    Editor.activateWindow();
    EXPECT_TRUE(QTest::qWaitForWindowActive(&Editor));
}

void TEditorTest::Do(std::initializer_list<TSynEditorCommand> commands)
{
    for (const TSynEditorCommand command : commands)
        Editor.CommandProcessor({command});
}

void TEditorTest::Type(const QString& text)
{
    for (const QChar c : text)
        Editor.CommandProcessor({ecChar, c});
}
