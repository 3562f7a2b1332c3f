#pragma once

#include "lumbra/ui/forms/DialogForm.h"

class QPlainTextEdit;
class TZentCheckBox;
class TZentEdit;
class TZentRadioButton;

/// Searches in a memo. It is not modal: it stays open beside the text, and keeps what was entered while it is hidden.
/// Main thread only.
class TFindDialog : public TDialogForm {
    Q_OBJECT
public:
    TFindDialog();

    /// "Find Next" has been pressed.
    TNotifyEvent OnFind;
    /// The text to find has changed.
    TNotifyEvent OnChange;

    QString GetFindText() const;
    void Execute();
    /// Selects the next match and gets out of its way, or says that there is none.
    void FindIn(QPlainTextEdit& memo);

private:
    void Uncover(const QPlainTextEdit& memo);

    TZentEdit* FFindText;
    TZentCheckBox* FWholeWord;
    TZentCheckBox* FMatchCase;
    TZentRadioButton* FUp;
};
