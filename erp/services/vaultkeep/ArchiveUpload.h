#pragma once

#include "erp/services/vaultkeep/StepContext.h"

/// One run of the upload of one divided archive. Parts go first, and the manifest alone in a later run, because readers
/// take a manifest as the promise of a whole backup. Nothing counts as there unless the storage has accepted it or
/// lists it. Failures raise; where a lost file is the cause, the archive is first handed back to be divided again.
class TArchiveUpload {
public:
    TArchiveUpload(TStepContext& context, const TModelArquivo& arquivo);

    /// Does what is next. True when a listing shows the manifest and every part that it names.
    bool Advance();
    /// Only once the archive is marked as uploaded: until then the manifest is what says which parts there must be.
    void DeleteManifest() const;

private:
    QList<TModelArquivoParte> QueuedParts() const;
    /// Takes the parts that are in the container off the queue, and gives the others.
    QList<TModelArquivoParte> VerificarArquivosAzure(const QList<TModelArquivoParte>& parts,
                                                     const TCloudListing& blobs) const;
    void CreateContainer() const;
    void SendParts(const QList<TModelArquivoParte>& parts) const;
    void SendManifest() const;
    void Dequeue(const TModelArquivoParte& part, const QString& method) const;
    void RequireAllParts(const TCloudListing& blobs) const;
    bool IsManifestListed() const;
    [[noreturn]] void DivideAgain(const QString& cause) const;

    TStepContext& FContext;
    const TModelArquivo FArquivo;
    TAzure& FAzure;
    const QString FBase;
    const QString FManifest;
};
