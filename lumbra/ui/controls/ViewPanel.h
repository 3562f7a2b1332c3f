#pragma once

#include "platform/ui/Control.h"

/// The base of every view. It is selected while the focus is inside; selected from outside, it brings its
/// tabs to the front and takes the focus, unless the user is in some input control of the window.
/// It is owned by its parent, the view's container.
class TViewPanel : public TControl<QWidget> {
    Q_OBJECT
    PUBLISHED_CONTROL
    Q_PROPERTY(bool Selected READ GetSelected WRITE SetSelected)
    Q_PROPERTY(TNotifyEvent OnSelectedChange MEMBER OnSelectedChange)
    Q_PROPERTY(TNotifyEvent OnShow MEMBER OnShow)
public:
    explicit TViewPanel(QWidget* parent = nullptr);
    ~TViewPanel() override;

    TNotifyEvent OnSelectedChange;
    /// Visible has become true. A change of tabs doesn't count.
    TNotifyEvent OnShow;

    bool GetSelected() const { return FSelected; }
    void SetSelected(bool value);
    /// Whatever the user is doing: makes its tabs the active ones and takes the focus, unless a tab is refused.
    void BringForward();

    void setVisible(bool visible) override;

protected:
    virtual void DoEnter() { SetSelected(true); }
    virtual void DoExit() { SetSelected(false); }
    virtual void DoOnShow() { OnShow(this); }
    /// Gets the focus when the panel is selected: the topmost input control, of equals the leftmost; or null.
    virtual QWidget* GetFirstInputControl() const;

private:
    void FocusChanged(const QWidget* focused);

    bool FSelected = false;
    bool FHasFocus = false;
};

/// Edits, combo boxes, buttons, check boxes, a checked radio button, text editors and grids; no lists or trees.
bool IsInputControl(const QWidget* control);
