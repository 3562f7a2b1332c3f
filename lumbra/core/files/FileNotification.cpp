#include "lumbra/core/files/FileNotification.h"

#include "lumbra/core/files/ChangeWatch.h"
#include "lumbra/core/logging/Logging.h"

TZentFileNotification::TZentFileNotification(QObject* owner) : TComponent(owner)
{
    FFileNotifyTimer.SetInterval(1);
    FFileNotifyTimer.SetOnTimer({this, &TZentFileNotification::BurstEnded});
}

TZentFileNotification::~TZentFileNotification() = default;

void TZentFileNotification::SetDirectory(const QString& value)
{
    if (std::exchange(FDirectory, value) != value)
        FFileName.clear();
}

void TZentFileNotification::SetFileName(const QString& value)
{
    if (std::exchange(FFileName, value) != value)
        FDirectory.clear();
}

void TZentFileNotification::SetEnabled(bool value)
{
    if (value)
        Start();
    else
        Stop();
}

void TZentFileNotification::Start()
{
    if (std::exchange(FStarted, true))
        return;
    const auto changed = [this] { FFileNotifyTimer.Restart(); };
    try {
        if (!FFileName.isEmpty())
            FWatch = WatchFile(FFileName, FOptions, changed);
        else
            FWatch = WatchFolder(FDirectory, FSubtree ? TWatchDepth::Subtree : TWatchDepth::Folder, FOptions, changed);
    } catch (const EStreamError&) {
        TLogging::LogFailure("TZentFileNotification.Start", std::current_exception());
    }
}

void TZentFileNotification::Stop()
{
    FStarted = false;
    FWatch.reset();
    FFileNotifyTimer.SetEnabled(false);
}

void TZentFileNotification::BurstEnded(QObject* /*sender*/)
{
    FFileNotifyTimer.SetEnabled(false);
    DoChanged();
}
