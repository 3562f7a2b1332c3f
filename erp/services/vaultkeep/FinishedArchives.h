#pragma once

#include "erp/services/vaultkeep/StepContext.h"

/// Knows whether a file in a backup folder still is the archive that was sent or given up under its name: simple
/// backup scripts use one name again and again. Files are compared by content, and read again only after a write.
class TFinishedArchives {
public:
    explicit TFinishedArchives(TStepContext& context) : FContext(context) {}

    /// New content under a name that was given up goes on its way as a new archive. Under a name that was sent it is
    /// reported, once in each run of the service: sending it would take the earlier backup apart in the cloud.
    bool IsUnchanged(const TModelEstacao& estacao, const QString& path);
    /// After the file was deleted.
    void Forget(const QString& path) { FSeen.remove(path); }

private:
    struct TSeen {
        QString Version;
        QString MD5;
        /// The rows for which this version has been reported.
        QList<int> Reported = {};
    };

    TSeen& Look(const QString& path);

    TStepContext& FContext;
    QHash<QString, TSeen> FSeen;
};
