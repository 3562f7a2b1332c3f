#pragma once

#include "lumbra/shell/updates/Versions.h"
#include "platform/net/HttpClient.h"

#include <QTemporaryDir>

/// One download of the announced version, into a folder that no other user can reach: in a shared one the file could
/// be exchanged after its check. The folder goes with this object unless it is told to keep it.
/// A failure of the disk raises; one of the network is an answer.
class TInstaller {
public:
    TInstaller(TUpdateInfo info, QString version);

    /// Raises for an address that does not end in a plain file name.
    QString FileName() const;

    /// False also for a reply that does not say how long it is. The options serve the later requests too, but
    /// those report no progress.
    bool DownloadInstaller(const TTransferOptions& options);
    bool CheckMD5();
    /// It bears the publisher's signature, and is our package in the announced version.
    bool IsGenuine();
    /// For the desktop's installer, which reads it after this program has ended.
    void Keep() { FFolder.setAutoRemove(false); }

private:
    /// Nothing unless the server answers with a success.
    std::optional<QByteArray> Fetch(const QString& url);

    TUpdateInfo FInfo;
    QString FVersion;
    QTemporaryDir FFolder;
    THttpClient FClient;
};
