#include "lumbra/views/window/StatusPanels.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

namespace {

constexpr std::chrono::milliseconds ReportInterval(100);
constexpr std::chrono::seconds ReadyDelay(1);

QString ProgressText(const QString& message, qint64 value, qint64 total)
{
    if (total != 0)
        return message + Localize(" %d of %d, %f%%", value, total, 100.0 * double(value) / double(total));
    return value != 0 ? message + Format(" %d", value) : message;
}

} // namespace

TStatusPanels::TStatusPanels(QWidget* parent) : TZentStatusBar(parent)
{
    FStatusTimer.setSingleShot(true);
    ConnectGuarded(&FStatusTimer, &QTimer::timeout, this, [this] { ShowIdle(); });
    SetProgress(this);
}

TStatusPanels::~TStatusPanels()
{
    SetProgress(nullptr);
}

void TStatusPanels::SetQueryStatus(const QString& value)
{
    ShowAtOnce(*FQuery, value);
    if (!FStatusTimer.isActive())
        ShowIdle();
}

void TStatusPanels::ShowIdle()
{
    // Beside "Ready" or "Executing query..." it would repeat the first panel, or contradict it.
    const QString text = GetQueryStatus().isEmpty() ? Localize("Ready!") : QString();
    if (text != GetProgressText())
        ShowAtOnce(*FProgress, text);
}

void TStatusPanels::DoProgress(const QString& message, qint64 value, qint64 total)
{
    // Painting costs more than most steps that are counted, whether or not their total is known.
    if (FNextReport.hasExpired()) {
        ShowAtOnce(*FProgress, ProgressText(message, value, total));
        FNextReport.setRemainingTime(ReportInterval);
    } else if (value == 0 && total == 0) {
        FProgress->setText(message);
    } else {
        return;
    }
    FStatusTimer.start(ReadyDelay);
}

void TStatusPanels::ShowAtOnce(TZentLabel& panel, const QString& text)
{
    panel.setText(text);
    panel.repaint();
}
