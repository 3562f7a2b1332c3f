#pragma once

#include "lumbra/ui/forms/ViewForm.h"

class QHBoxLayout;
class QVBoxLayout;
class TZentButton;

/// A small modal form that is as large as its content needs: rows of controls above one row of buttons, with
/// the guide's margins and spacings. Once shown it keeps its size, unless it was given a sizeable frame.
class TDialogForm : public TViewForm {
    Q_OBJECT
public:
    explicit TDialogForm(const QString& caption, QWidget* owner = nullptr);

    /// Takes the rows above the buttons.
    QVBoxLayout& Content() const { return *FContent; }
    /// Right-aligned; a stretch at its end centres the buttons.
    QHBoxLayout& ButtonRow() const { return *FButtonRow; }
    TZentButton* AddButton(const QString& caption, TModalResult result);
    /// "OK" as the default button, then "Cancel" as the cancel button.
    void AddOkAndCancel();

protected:
    void Place() override;

private:
    QVBoxLayout* FContent;
    QHBoxLayout* FButtonRow;
};
