#include "lumbra/ui/editor/input/DragAndDrop.h"

#include "lumbra/ui/editor/commands/Blocks.h"
#include "lumbra/ui/editor/commands/Clipboard.h"

#include <QDrag>
#include <QDropEvent>
#include <QMimeData>

#include <utility>

namespace {

/// Where `position` will be once the text from `begin` to `end`, which doesn't hold it, is gone.
TBufferCoord AfterDeleting(TBufferCoord position, TBufferCoord begin, TBufferCoord end)
{
    if (position < end)
        return position;
    return {position.Char + (position.Line == end.Line ? begin.Char - end.Char : 0),
            position.Line - (end.Line - begin.Line)};
}

} // namespace

TDragAndDrop::TDragAndDrop(TCustomSynEdit& editor)
    : FEditor(editor), FAutoScroller(editor, [this](QPoint point) { FEditor.MoveCaretTo(PositionAt(point)); })
{}

void TDragAndDrop::DragSelection()
{
    auto data = std::make_unique<QMimeData>();
    data->setText(WithLfBreaks(FEditor.GetSelText()));
    // Qt frees it when the drag is over.
    auto* drag = new QDrag(&FEditor);
    drag->setMimeData(data.release());
    drag->exec(Qt::CopyAction | Qt::MoveAction, Qt::CopyAction);
}

TCustomSynEdit* TDragAndDrop::TextSourceOf(const QDropEvent& event) const
{
    return FEditor.GetReadOnly() ? nullptr : dynamic_cast<TCustomSynEdit*>(event.source());
}

QStringList TDragAndDrop::FilesOf(const QDropEvent& event) const
{
    QStringList files;
    if (FEditor.HasOption(eoDropFiles) && FEditor.OnDropFiles) {
        for (const QUrl& url : event.mimeData()->urls()) {
            if (url.isLocalFile())
                files << url.toLocalFile();
        }
    }
    return files;
}

bool TDragAndDrop::Moves(const TCustomSynEdit& source, Qt::KeyboardModifiers modifiers) const
{
    if (source.GetReadOnly() || source.GetActiveSelectionMode() != smNormal)
        return false;
    return &source == &FEditor ? !modifiers.testFlag(Qt::ControlModifier) : modifiers.testFlag(Qt::ShiftModifier);
}

TBufferCoord TDragAndDrop::PositionAt(QPoint point) const
{
    TDisplayCoord cell = FEditor.PixelsToNearestRowColumn(point);
    cell.Row = std::min(cell.Row, FEditor.GetDisplayLineCount());
    const TBufferCoord position = FEditor.DisplayToBufferPos(cell);
    return FEditor.HasOption(eoScrollPastEol) ? position : FEditor.GetLines().Clamp(position);
}

void TDragAndDrop::DragOver(QDragMoveEvent& event)
{
    const TCustomSynEdit* source = TextSourceOf(event);
    event.setAccepted(source || !FilesOf(event).isEmpty());
    event.setDropAction(source && Moves(*source, event.modifiers()) ? Qt::MoveAction : Qt::CopyAction);
    if (!source)
        return;
    FCaretBeforeDrag = FCaretBeforeDrag.value_or(FEditor.GetCaretXY());
    // A drag that leaves the editor is no longer reported, so scrolling begins inside its edges.
    const QPoint nearest = FAutoScroller.Follow(event.position().toPoint(), FEditor.GetLineHeight() / 2);
    FEditor.MoveCaretTo(PositionAt(nearest));
}

void TDragAndDrop::DragLeft()
{
    FAutoScroller.Stop();
    if (const auto caret = std::exchange(FCaretBeforeDrag, std::nullopt)) {
        const TDisplayCoord origin = FEditor.GetView().Origin();
        FEditor.Update([&] {
            FEditor.MoveCaretTo(*caret);
            FEditor.SetLeftChar(origin.Column);
            FEditor.SetTopLine(origin.Row);
        });
    }
}

void TDragAndDrop::Drop(QDropEvent& event)
{
    DragLeft();
    TCustomSynEdit* source = TextSourceOf(event);
    const QStringList files = FilesOf(event);
    event.setAccepted(source || !files.isEmpty());
    // A file manager that hears of a move deletes the file.
    event.setDropAction(Qt::CopyAction);
    if (source)
        DropText(*source, event.position().toPoint(), event.modifiers());
    else if (!files.isEmpty())
        FEditor.OnDropFiles(&FEditor, event.position().toPoint(), files);
}

void TDragAndDrop::DropText(TCustomSynEdit& source, QPoint point, Qt::KeyboardModifiers modifiers)
{
    if (FEditor.GetReadOnly() || !source.GetSelAvail())
        return;
    const bool moves = Moves(source, modifiers);
    const TBufferCoord begin = source.GetBlockBegin();
    const TBufferCoord end = source.GetBlockEnd();
    TBufferCoord position = PositionAt(point);
    if (&source.GetDocument() == &FEditor.GetDocument()) {
        if (moves ? begin <= position && position <= end : begin < position && position < end)
            return;
        if (moves)
            position = AfterDeleting(position, begin, end);
    }
    const QString text = source.GetSelText();
    FEditor.InUndoBlock([&] {
        if (moves)
            source.ClearSelection();
        Insert(position, text);
    });
    FEditor.SetFocus();
}

void TDragAndDrop::Insert(TBufferCoord position, const QString& text)
{
    FEditor.SetCaretState(TCaretState::At(position));
    const TLineBreak lineBreak = FEditor.GetLines().NewBreakAt(position.Line);
    TBlockEditing(FEditor).ReplaceSelection(ToFragment(text, lineBreak), smNormal, crDragDropInsert);
    FEditor.SetSelectionMode(smNormal);
    FEditor.CommandProcessor({ecSelGotoXY, {}, position});
}
