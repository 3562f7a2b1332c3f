#pragma once

#include <QPoint>
#include <QTimer>

#include <functional>

class TCustomSynEdit;

/// Scrolls an editor while the mouse, selecting or dragging, is held outside its text: the further
/// out, the faster.
class TAutoScroller {
public:
    /// `onScrolled` gets the point of the text that is nearest to the mouse.
    TAutoScroller(TCustomSynEdit& editor, std::function<void(QPoint)> onScrolled);

    /// Scrolling begins `inset` pixels inside the edges. Returns the nearest point of the text.
    QPoint Follow(QPoint mouse, int inset = 0);
    void Stop() { FTimer.stop(); }

private:
    void Scroll();

    TCustomSynEdit& FEditor;
    std::function<void(QPoint)> FOnScrolled;
    QTimer FTimer;
    QPoint FNearest;
    /// In columns and rows.
    QPoint FStep;
};
