#pragma once

#include "erp/services/vaultkeep/Attempts.h"
#include "erp/services/vaultkeep/FinishedArchives.h"

#include <QSet>

/// Looks after the backup folders: registers new archives, deletes old ones that were sent or that we made ourselves,
/// and checks and splits those that go to our own cloud, leaving their parts for the upload.
class TDivision {
public:
    explicit TDivision(TStepContext& context) : FContext(context), FAttempts(context, "division"), FFinished(context) {}

    void Tick();

private:
    void RegistrarArquivos(const TModelEstacao& estacao);
    void DeleteIfOld(const TModelEstacao& estacao, const QString& path);
    bool BelongsToAnotherStation(const TModelEstacao& estacao, const QString& path) const;

    void DividirArquivos();
    /// False for a damaged archive. Every other failure raises: it says nothing about the archive.
    bool ValidarArquivoZip(const TModelArquivo& arquivo) const;
    void GiveUp(const TModelArquivo& arquivo) const;
    void CheckAndDivide(const TModelArquivo& arquivo) const;
    void MakeRoomForParts(const TModelArquivo& arquivo) const;

    void DeleteOrphanedFragments() const;
    QList<TModelArquivo> WaitingArchives() const;

    TStepContext& FContext;
    const TAttempts FAttempts;
    TFinishedArchives FFinished;
    /// The archives whose failure the central service has been told of. They are tried again at each tick.
    QSet<int> FReported;
};
