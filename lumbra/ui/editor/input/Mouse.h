#pragma once

#include "lumbra/ui/editor/input/AutoScroller.h"

class QMouseEvent;
class QWheelEvent;

/// What the mouse does in an editor: placing the caret, selecting, clicking the gutter, scrolling
/// with the wheel. It recognises the start of a drag, but leaves that to the caller.
class TMouseInput {
public:
    enum class TIntent { None, Drag };

    explicit TMouseInput(TCustomSynEdit& editor);

    void Press(const QMouseEvent& event);
    void DoubleClick(const QMouseEvent& event);
    TIntent Move(const QMouseEvent& event);
    void Release(const QMouseEvent& event);
    void Wheel(const QWheelEvent& event);

private:
    /// What the left button is being held for.
    enum class TGesture { None, Selecting, PressedOnSelection };

    void PressLeft(const QMouseEvent& event);
    bool IsInGutter(QPoint point) const;
    bool IsOnSelection(QPoint point) const;
    bool CanDragFrom(QPoint point) const;
    void Click(const QMouseEvent& event);
    void SelectUpTo(QPoint point);
    void ReportGutterClick(const QMouseEvent& event);
    void ShowCursorFor(QPoint point);

    TCustomSynEdit& FEditor;
    TAutoScroller FAutoScroller;
    TGesture FGesture = TGesture::None;
    QPoint FPressPoint;
    /// What the wheel has turned beyond whole steps.
    QPoint FWheelRest;
};
