#pragma once

#include "lumbra/schema/Environment.h"
#include "lumbra/shell/MainViewModel.h"

#include <QDeadlineTimer>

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
    bool HasRecentInput() const override { return !FNextInput.hasExpired(); }

protected:
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    void FocusChanged(QWidget* focused);
    void FollowGrid(TZentDBGrid* grid);

    const TForm& FForm;
    /// Runs since the last input, for as long as the next one may follow it.
    QDeadlineTimer FNextInput;
};
