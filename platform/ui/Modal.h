#pragma once

#include "platform/rtl/Hook.h"

class QDialog;

/// Every modal window opens here, in front of the active one, and the call returns once it is closed.
/// The answer is the dialog's result.
int RunModal(QDialog& dialog);

/// While one lives, RunModal answers QDialog::Rejected. It makes no window either: once the display server is gone,
/// that would end the process.
class TDialogsRejected {
public:
    TDialogsRejected() { ++FCount; }
    ~TDialogsRejected() { --FCount; }
    Q_DISABLE_COPY_MOVE(TDialogsRejected)

    static bool IsActive() { return FCount > 0; }

private:
    static inline int FCount = 0;
};

/// The part of RunModal that waits for the user; tests replace it.
THook<int(QDialog&)>& ModalHook();
