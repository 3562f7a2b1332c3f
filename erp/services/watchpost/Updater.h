#pragma once

#include "erp/foundation/frame/ServiceThread.h"

#include <QDateTime>
#include <QHash>

/// Whether a restart of `vaultkeep` would break a backup off, which would have to start from zero.
bool IsBackupAtWork(const TServiceThread& thread);

/// Brings programs to the version that the central service names. It has no right to install: it downloads
/// and checks a package, starts the update unit, and sees at later ticks what came of that. The program runs
/// on meanwhile. It belongs to the watchdog's thread; a failed update is logged and tried again after an hour.
class TUpdater {
public:
    explicit TUpdater(const TServiceThread& thread) : FThread(thread) {}

    /// Called at each tick, also when `versaoAzure` is not newer than the row's version.
    void Atualizar(const TModelServico& programa, int versaoAzure, const QDateTime& now);

private:
    struct TAttempt {
        QDateTime Started;
        bool Installing = false;
    };

    bool NeedsPackage(const TModelServico& programa, int versaoAzure) const;
    bool MayAttempt(const TModelServico& programa, const QDateTime& now);
    bool Download(const TModelServico& programa, int versaoAzure) const;
    void SetMark(TModelServico programa, bool pending) const;
    void RemoveDownloads(const TModelServico& programa) const;

    const TServiceThread& FThread;
    QHash<QString, TAttempt> FAttempts;
};
