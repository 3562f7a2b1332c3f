#pragma once

#include "lumbra/schema/Environment.h"
#include "lumbra/shell/MainViewModel.h"

#include <QDeadlineTimer>
#include <QElapsedTimer>

class TForm;
class TZentDBGrid;

/// Publishes where in the main window the user is at work. Menus and dialogs take the focus only for a while and
/// are ignored: otherwise opening a menu would disable its commands. The form outlives it. Main thread only.
class TFocusTracker : public TNotifyPropertyChanged, public IMainWindow {
    Q_OBJECT
    PUBLISHED_REFERENCE(QWidget, ActiveControl)
    PUBLISHED_REFERENCE(QWidget, CurrentGrid)
    PUBLISHED_REFERENCE(TDataSet, CurrentDataSet)
    PUBLISHED_REFERENCE(TField, CurrentField)
    PUBLISHED(bool, IsGridEditing)
public:
    explicit TFocusTracker(const TForm& form);

    /// The sender is a grid that has become the current one.
    TNotifyEvent OnEnterGrid;

    bool IsActive() const override;
    bool IsEditingInGrid() const override;
    bool IsAimingInGrid() const override { return !FNextInput.hasExpired(); }
    std::chrono::milliseconds GetGridRest() const override;

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void FocusChanged(QWidget* focused);
    void FollowGrid(TZentDBGrid* grid);

    const TForm& FForm;
    /// Runs since the last input in a grid, for as long as the next one may follow it.
    QDeadlineTimer FNextInput;
    /// Invalid when no grid is being worked in.
    QElapsedTimer FSinceInput;
};
