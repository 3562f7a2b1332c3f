#include "lumbra/shell/updates/VersionCheck.h"

#include "lumbra/binding/Version.h"
#include "lumbra/core/AppFolders.h"
#include "lumbra/core/logging/Logging.h"
#include "platform/net/HttpClient.h"
#include "platform/ui/WindowMessages.h"

#include <QScopeGuard>

namespace {

constexpr std::chrono::milliseconds RetryDelay(200);

/// Empty unless the server has answered with something that is a version; an error page is none.
QString GetVersionText(const QString& url, const std::stop_token& stop) noexcept
{
    try {
        THttpClient client({.IsCancelled = [&] { return stop.stop_requested(); }});
        const THttpResponse reply = client.Send({"GET", url, {{"Cache-Control", "no-cache"}}});
        const QString text = QString::fromUtf8(reply.Body).trimmed();
        if (reply.IsSuccess() && !text.isEmpty() && text.front().isDigit())
            return text;
        TLogging::Log(QString("Version check: status %1 without a version").arg(reply.Status));
    } catch (const std::exception& failure) {
        TLogging::Log(QString("Version check: ") + failure.what());
    }
    return {};
}

} // namespace

void TVersionCheck::CheckForUpdates(TCheckMode mode, const TUpdateInfo& info)
{
    StartVersionCheck(GetFileVersionInfo(GetExecutablePath()).FileVersion, info, mode);
}

void TVersionCheck::StartVersionCheck(const QString& installedVersion, const TUpdateInfo& info, TCheckMode mode)
{
    if (FRunning)
        return;
    FThread = std::jthread([=, this](const std::stop_token& stop) {
        const QString latest = GetVersionText(info.UrlVersion, stop);
        FAsync->DoLater(
            [=, this] { FinishWhenFree([=] { ShowVersionCheckResult(installedVersion, latest, mode, info); }); });
    });
    FRunning = true;
}

void TVersionCheck::FinishWhenFree(const std::function<void()>& showResult)
{
    if (IsInsideCommand())
        return FAsync->DoAfter([this, showResult] { FinishWhenFree(showResult); }, RetryDelay);
    const auto finished = qScopeGuard([this] {
        LastVersionCheckTime = Now();
        FRunning = false;
    });
    showResult();
}
