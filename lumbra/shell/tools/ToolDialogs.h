#pragma once

// What the dialogs of repair and backup have in common.

#include "platform/rtl/Method.h"

class TDialogForm;
class TZentButton;

/// The square "..." beside the name of a file.
TZentButton* CreateBrowseButton(QWidget* parent, const TNotifyEvent& onClick);
/// "Start" on the left of the button row.
TZentButton* AddStartButton(TDialogForm& form, const TNotifyEvent& onClick);
/// "Close" on its right, which Esc presses too.
TZentButton* AddCloseButton(TDialogForm& form);
