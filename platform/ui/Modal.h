#pragma once

#include "platform/rtl/Hook.h"

class QDialog;

/// Every modal window opens here, in front of the active one, and the call returns once it is closed.
/// The answer is the dialog's result.
int RunModal(QDialog& dialog);

/// The part of RunModal that waits for the user; tests replace it.
THook<int(QDialog&)>& ModalHook();
