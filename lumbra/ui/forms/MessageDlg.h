#pragma once

// Every message box of the program. Main thread only.

#include "lumbra/ui/forms/MessageWindow.h"

#include <memory>

enum TMsgDlgType { mtWarning, mtError, mtInformation, mtConfirmation, mtCustom };

/// In the order in which they stand in a box.
enum TMsgDlgBtn {
    mbYes = 1 << 0,
    mbNo = 1 << 1,
    mbOK = 1 << 2,
    mbCancel = 1 << 3,
    mbAbort = 1 << 4,
    mbRetry = 1 << 5,
    mbIgnore = 1 << 6,
    mbAll = 1 << 7,
    mbNoToAll = 1 << 8,
    mbYesToAll = 1 << 9,
    mbHelp = 1 << 10,
    mbClose = 1 << 11
};
Q_DECLARE_FLAGS(TMsgDlgButtons, TMsgDlgBtn)
Q_DECLARE_OPERATORS_FOR_FLAGS(TMsgDlgButtons)

/// A picture, a plain text and buttons. A long text scrolls, so that the buttons stay on the screen; of
/// a huge one only both ends show. Esc presses Cancel, else No, else OK; Ctrl+C copies the box with the whole text.
class TMessageForm : public TMessageWindow {
    Q_OBJECT
public:
    TMessageForm(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons, TMsgDlgBtn defaultButton);

    /// What the help button of any box calls, with the help file and the context. The program assigns it.
    static inline TMethodOf<const QString&, int> OnHelp;
    QString HelpFile;
    int HelpContext = 0;

    QString GetMessage() const { return FMessage; }
    /// Caption, message and buttons between dashed lines.
    QString GetFormText() const;

private:
    QWidget* CreateMessageArea(const QString& message);
    void AddButtons(TMsgDlgButtons buttons, TMsgDlgBtn defaultButton);

    QString FMessage;
};

/// The width of an average letter, and the height of a line.
QSize GetAveCharSize(const QFont& font);

/// The default button is OK, else Yes, else Retry, unless one is given.
std::unique_ptr<TMessageForm> CreateMessageDialog(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons,
                                                  std::optional<TMsgDlgBtn> defaultButton = std::nullopt);

/// With both x and y negative the box stands in the middle of the screen; else a negative one keeps its middle.
TModalResult MessageDlgPosHelp(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons, int helpContext, int x,
                               int y, const QString& helpFileName);

/// The close box answers mrCancel, whichever buttons there are.
TModalResult ShowMessageDlg(const QString& message, TMsgDlgType type, TMsgDlgButtons buttons = mbOK,
                            int helpContext = 0);

/// Asks about something that nothing brings back. Enter, pressed out of habit, answers No.
bool ConfirmLoss(const QString& question, TMsgDlgType type = mtConfirmation);
