#pragma once

#include "erp/services/vaultkeep/Attempts.h"
#include "platform/system/Files.h"

/// Works the queue of due backups: each database is backed up into its station's backup folder and packed into a dated
/// archive there, which is registered for the division. A run leaves the queue only when all that has succeeded.
class TBackupRun {
public:
    explicit TBackupRun(TStepContext& context) : FContext(context), FAttempts(context, "backup") {}

    void Tick();

private:
    bool MustWait(const TModelHorarioExecucao& run) const;
    void Work(const TModelHorarioExecucao& run);
    bool VerificarEspacoDisco(const TModelEstacao& estacao);
    /// Gives the path of the archive.
    QString BackUpAndPack(const TModelEstacao& estacao, TFirebirdProtocol protocol) const;
    void MakeRoomForOthers(const TModelEstacao& estacao) const;
    void PutOff(const TModelHorarioExecucao& run, const QString& failure);

    TStepContext& FContext;
    const TAttempts FAttempts;
    /// When each queued run that has failed did so last, by its code.
    QHash<int, QDateTime> FFailedAt;
};

/// Whether the free share of a disk, rounded to whole percent with halves to even, is at least the reserve.
bool KeepsReserve(const TDiskSpace& disk, int reservePercent);
