#include "lumbra/views/sql/StopButton.h"

#include "lumbra/ui/forms/MessageDlg.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/Pictures.h"
#include "platform/ui/WindowMessages.h"

namespace {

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
    FNextBreath.setRemainingTime(Delay);
}

void TStopButton::QueryProgress()
{
    if (!FNextBreath.hasExpired())
        return;
    if (!GetEnabled()) {
        // With the focus it can be pressed from the keyboard too.
        FFormerFocus = window()->focusWidget();
        setEnabled(true);
        setFocus();
    }
    ProcessWindowMessages(*this);
    FNextBreath.setRemainingTime(BreathInterval);
}

void TStopButton::QueryStopped()
{
    FNextBreath = QDeadlineTimer::Forever;
    if (QWidget* former = std::exchange(FFormerFocus, nullptr))
        former->setFocus();
    setEnabled(false);
}

void TStopButton::ConfirmStop(QObject*)
{
    if (ShowMessageDlg(Localize("Stop query execution?"), mtConfirmation, mbYes | mbNo) == mrYes)
        OnStop(this);
}
