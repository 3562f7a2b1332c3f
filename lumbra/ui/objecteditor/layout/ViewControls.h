#pragma once

#include "lumbra/ui/controls/Lists.h"
#include "lumbra/ui/controls/ViewPanel.h"

#include <QScrollArea>

class QVBoxLayout;

// The controls of which the frame of a generated view is made.

/// The width of an edit, in letters: what it asks for, and below which its page scrolls instead.
inline constexpr int EditLetters = 50;
inline constexpr int LeastEditLetters = 15;

/// Holds all controls of one view, and fills its container.
/// It hears of Esc only when the focused control has no use for the key, as an open list or a cell being edited has.
class TObjectViewPanel : public TViewPanel {
    Q_OBJECT
public:
    explicit TObjectViewPanel(QWidget& container);

    TNotifyEvent OnEscape;

    void FocusFirstControl();

protected:
    void keyPressEvent(QKeyEvent* event) override;
    void showEvent(QShowEvent* event) override;
};

/// The names of the pages, beside a splitter.
/// Its width is remembered when the user drags it, and not when a layout has too little room for it.
class TPageList : public TZentTreeList {
    Q_OBJECT
    Q_PROPERTY(TNotifyEvent OnDragged MEMBER OnDragged)
public:
    TPageList(const QStringList& pages, QWidget* parent);

    TNotifyEvent OnDragged;

    /// Has room for the longest name, in whichever font.
    QSize minimumSizeHint() const override;
};

/// One page: groups from the top down.
/// It asks for all the room that they need, and scrolls where it gets less.
class TPageBox : public QScrollArea {
    Q_OBJECT
public:
    explicit TPageBox(QWidget* parent);

    QVBoxLayout& Groups() const { return *FGroups; }
    /// The groups with `alignToClient` share the height that is left; without any, that stays empty below.
    void AddGroup(QWidget& group, bool alignToClient);

    QSize sizeHint() const override;
    QSize minimumSizeHint() const override { return QScrollArea::minimumSizeHint().boundedTo(sizeHint()); }

private:
    QVBoxLayout* FGroups;
};
