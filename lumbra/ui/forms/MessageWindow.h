#pragma once

#include "lumbra/ui/forms/DialogForm.h"

#include <QDeadlineTimer>

/// What every window is that tells or asks something and has nothing to type into. Many people type with their eyes on
/// the paper, and one may come between two of their keys. So it takes no key in its first 0.4 seconds, and no Enter or
/// Space within a second behind a letter or digit. Esc, Alt with a letter and the mouse always answer.
class TMessageWindow : public TDialogForm {
    Q_OBJECT
public:
    using TDialogForm::TDialogForm;

protected:
    void DoShow() override;
    bool eventFilter(QObject* watched, QEvent* event) override;

private:
    /// Whether the key may have been pressed by somebody who has not seen the window.
    bool IsUnread(const QKeyEvent& key);

    QDeadlineTimer FUnseen;
    QDeadlineTimer FTyping;
};
