#pragma once

#include "erp/foundation/frame/ServiceThread.h"
#include "erp/services/watchpost/UpdatePackage.h"

namespace Setting {
/// The base address of the store of packages, without its container.
inline const TSettingKey InstallerStore{"Updates", "Store"};
} // namespace Setting

/// Fetches one package and its signature from the store, on a service's thread. A service has no screen, so
/// its progress goes to the log. Stopping the service cancels it.
class TFrmDownloadCDN {
public:
    TFrmDownloadCDN(const TServiceThread& thread, TUpdatePackage package);

    /// True when the package has arrived whole and passed its checks. Otherwise nothing of it is left, and
    /// the cause stands in the log and in "ErroDownload.log".
    bool Baixar();

private:
    void Download(const QString& url, const QString& path, const std::function<void(qint64, qint64)>& onProgress) const;
    void LogProgress(qint64 received, qint64 total);
    void WriteErrorFile(const QString& message, const QString& path, const QString& url) const;

    const TServiceThread& FThread;
    TUpdatePackage FPackage;
    qint64 FLoggedPercent = 0;
};
