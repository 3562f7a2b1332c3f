#pragma once

#include "lumbra/ui/editor/input/AutoScroller.h"
#include "lumbra/ui/editor/text/Coords.h"

#include <optional>

class QDragMoveEvent;
class QDropEvent;

/// Dragging selected text within an editor or between two, and dropping files on one.
/// Only the editor that takes the text ever deletes it at its source, so other programs get a copy.
class TDragAndDrop {
public:
    explicit TDragAndDrop(TCustomSynEdit& editor);

    /// Returns when the drag has ended.
    void DragSelection();
    void DragOver(QDragMoveEvent& event);
    void DragLeft();
    void Drop(QDropEvent& event);
    void DropText(TCustomSynEdit& source, QPoint point, Qt::KeyboardModifiers modifiers);

private:
    /// Null unless the drag brings an editor's text, and this editor can take it.
    TCustomSynEdit* TextSourceOf(const QDropEvent& event) const;
    QStringList FilesOf(const QDropEvent& event) const;
    bool Moves(const TCustomSynEdit& source, Qt::KeyboardModifiers modifiers) const;
    TBufferCoord PositionAt(QPoint point) const;
    void Insert(TBufferCoord position, const QString& text);

    TCustomSynEdit& FEditor;
    TAutoScroller FAutoScroller;
    /// While the caret shows where the text would land.
    std::optional<TBufferCoord> FCaretBeforeDrag;
};
