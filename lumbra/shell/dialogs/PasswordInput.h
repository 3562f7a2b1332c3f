#pragma once

#include "lumbra/ui/forms/DialogForm.h"

class QFormLayout;
class TZentEdit;

enum class TPasswordConfirmation { None, TypeTwice };

/// Asks for a secret, whose characters are hidden until the user wants to see them.
/// Where it has to be typed twice, OK waits until both edits agree. Main thread only.
class TfrmPasswordInput : public TDialogForm {
    Q_OBJECT
public:
    TfrmPasswordInput(const QString& caption, const QString& prompt, const QString& confirmPrompt,
                      TPasswordConfirmation confirm);

    QString GetValue() const;

private:
    TZentEdit* AddEdit(QFormLayout& rows, const QString& name, const QString& prompt);
    void ValueChanged(QObject* sender);

    TZentEdit* FValue = nullptr;
    /// Null unless the secret has to be typed twice.
    TZentEdit* FConfirmValue = nullptr;
    TZentButton* FOK = nullptr;
};

/// Nothing when the user cancels.
std::optional<QString> InputPassword(const QString& caption, const QString& prompt, const QString& confirmPrompt = {},
                                     TPasswordConfirmation confirm = TPasswordConfirmation::None);
