#pragma once

// Letting windows breathe in the middle of a long command. Painting and timers go on as usual, but input is
// dropped, or a second command could start inside the running one. Main thread only.

class QWidget;

/// Handles what is waiting, with input for this control alone: the button that stops the command.
void ProcessWindowMessages(QWidget& control);

/// Handles what is waiting, without any input. True when the user has pressed Esc.
bool ProcessMessagesAndCheckEscape();

/// Handles what is waiting, but for input, which is kept for later.
void ProcessMessagesButInput();

/// True while a command lets windows breathe or waits for the answer to a modal dialog. Whatever would start
/// another command from a timer or a socket has to wait then.
bool IsInsideCommand();
