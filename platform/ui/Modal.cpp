#include "platform/ui/Modal.h"

#include "platform/ui/Form.h"

#include <QWindow>

int RunModal(QDialog& dialog)
{
    if (TDialogsRejected::IsActive())
        return QDialog::Rejected;
    // Without a transient parent the desktop may put the dialog behind the window that it blocks.
    const QWidget* active = TForm::ActiveWindow();
    if (active && active != &dialog && !dialog.parentWidget()) {
        dialog.winId();
        dialog.windowHandle()->setTransientParent(active->windowHandle());
    }
    return ModalHook()(dialog);
}

THook<int(QDialog&)>& ModalHook()
{
    static THook<int(QDialog&)> hook([](QDialog& dialog) { return dialog.exec(); });
    return hook;
}
