#pragma once

#include "tests/support/Testing.h"

#include <QDialog>

#include <deque>
#include <functional>

/// Plays the user in every modal dialog that opens while it lives: the dialog is shown, and the next step
/// works it and closes it. A dialog without a step, a dialog left open and a step left over fail the test.
///
///     TDialogDriver user({Pressing("Yes")});
class TDialogDriver {
public:
    using TStep = std::function<void(QDialog&)>;

    explicit TDialogDriver(std::initializer_list<TStep> steps = {});
    ~TDialogDriver();
    Q_DISABLE_COPY_MOVE(TDialogDriver)

    /// For each dialog so far the texts of its labels, one in each line.
    const QStringList& Texts() const { return FTexts; }

private:
    int Drive(QDialog& dialog);

    std::deque<TStep> FSteps;
    QStringList FTexts;
};

/// Clicks the button with that caption, which is given without "&".
void PressButton(QWidget& form, const QString& caption);
/// Sends the key to the control that has the form's focus.
void PressKey(QWidget& form, Qt::Key key, Qt::KeyboardModifiers modifiers = {});
/// Types a text, in which ↵ ⇥ ↓ and ⎋ stand for Enter, Tab, Down and Esc, into whatever has the focus by then.
void TypeKeys(QWidget& form, const QString& keys);

TDialogDriver::TStep Pressing(const QString& caption);
TDialogDriver::TStep Pressing(Qt::Key key);
/// With the close box.
TDialogDriver::TStep Closing();

/// Shows the window and waits until it has the keyboard.
void ShowActive(QWidget& window);
