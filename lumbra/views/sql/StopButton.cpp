#include "lumbra/views/sql/StopButton.h"

#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/WindowMessages.h"

#include <QKeyEvent>

namespace {

constexpr std::chrono::milliseconds FirstBreath(250);
constexpr std::chrono::milliseconds BreathInterval(10);

} // namespace

TStopButton::TStopButton(QWidget* parent) : TZentButton(Localize("Stop Query"), mrNone, parent)
{
    setIcon(FindPicture("pngStopQuery"));
    setEnabled(false);
    OnClick = {this, &TStopButton::ConfirmStop};
}

void TStopButton::QueryStarted()
{
    FUntilStoppable.setRemainingTime(Delay);
    FNextBreath.setRemainingTime(std::min(Delay, FirstBreath));
}

void TStopButton::QueryProgress()
{
    if (!FNextBreath.hasExpired())
        return;
    if (FUntilStoppable.hasExpired() && !GetEnabled()) {
        // With the focus it gets Esc.
        FFormerFocus = window()->focusWidget();
        setEnabled(true);
        setFocus();
    }
    GetEnabled() ? ProcessWindowMessages(*this) : ProcessMessagesButInput();
    FNextBreath.setRemainingTime(BreathInterval);
}

void TStopButton::QueryStopped()
{
    FNextBreath = QDeadlineTimer::Forever;
    if (QWidget* former = std::exchange(FFormerFocus, nullptr))
        former->setFocus();
    setEnabled(false);
}

void TStopButton::keyPressEvent(QKeyEvent* event)
{
    // The focus came unasked: a blank or Enter of somebody who goes on typing the script must not stop it.
    if (event->key() == Qt::Key_Escape)
        click();
}

void TStopButton::ConfirmStop(QObject*)
{
    if (ShowMessageDlg(Localize("Stop query execution?"), mtConfirmation, mbYes | mbNo) == mrYes)
        OnStop(this);
}
