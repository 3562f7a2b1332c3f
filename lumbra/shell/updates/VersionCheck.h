#pragma once

#include "lumbra/core/threads/Async.h"
#include "lumbra/shell/updates/WebUpdate.h"
#include "platform/rtl/DateTime.h"

#include <thread>

/// Asks the maker's server for the latest version on a thread of its own, and shows the outcome on the main thread
/// once no command is running there. Its end cancels a request and waits for the thread.
class TVersionCheck : public TObject {
public:
    /// When the last check was completed, also one that did not reach the server.
    TDateTime LastVersionCheckTime;

    /// From the start of a check until its outcome has been closed.
    bool GetVersionCheckRunning() const { return FRunning; }
    /// For the version of this program.
    void CheckForUpdates(TCheckMode mode, const TUpdateInfo& info);
    /// Does nothing while a check is running.
    void StartVersionCheck(const QString& installedVersion, const TUpdateInfo& info, TCheckMode mode);

private:
    void FinishWhenFree(const std::function<void()>& showResult);

    bool FRunning = false;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
    std::jthread FThread;
};
