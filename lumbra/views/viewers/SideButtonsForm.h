#pragma once

#include "lumbra/ui/forms/ViewForm.h"

class QHBoxLayout;
class QVBoxLayout;
class TZentButton;

/// A sizeable modal form with one large control and a column of buttons on its right.
/// It opens where it stood the last time. Main thread only.
class TSideButtonsForm : public TViewForm {
    Q_OBJECT
protected:
    /// The name is the key of its placement.
    TSideButtonsForm(const QString& name, const QString& caption);

    /// The control takes the free space, and the focus.
    void SetMainControl(QWidget& control);
    /// Below the former ones. Caption and hint are translated here.
    TZentButton* AddButton(const char* caption, const char* hint, const std::function<void()>& onClick = {});
    /// Esc presses Cancel. A failure of `accept` keeps the form open. The answer is the OK button.
    TZentButton* AddOkAndCancel(const std::function<void()>& accept = {});
    /// At the foot of the column of buttons.
    void AddBelowButtons(QWidget& control);
    /// The form's size with a main control of this size.
    QSize SizeAround(QSize mainControl) const;

    void Place() override;

private:
    QHBoxLayout* FRow;
    QVBoxLayout* FButtons;
};
