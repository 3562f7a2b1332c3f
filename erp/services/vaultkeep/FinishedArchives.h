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
    /// Whether an outside platform's folder holds another file under the name of the copy that went there, as happens
    /// where two stations share it: here is then the only copy, which is reported likewise. True also while nobody can
    /// tell, because that folder is empty or cannot be read.
    bool IsReplacedOutside(const QString& path);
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
    void ReportOnce(const TModelEstacao& estacao, TSeen& seen, const TModelArquivo& arquivo, const QString& message);

    TStepContext& FContext;
    QHash<QString, TSeen> FSeen;
};
