#pragma once

#include "erp/services/vaultkeep/StepContext.h"

/// One run of the upload of one divided archive. Parts go first, and the manifest alone in a later run, because readers
/// take a manifest as the promise of a whole backup. Nothing counts as there unless the storage has accepted it or
/// lists it. Failures raise; where a lost file is the cause, the archive is first handed back to be divided again.
class TArchiveUpload {
public:
    TArchiveUpload(TStepContext& context, const TModelArquivo& arquivo);

    /// Does what is next. True when a listing shows the manifest and every part that it names, and the parts
    /// hold the archive's own bytes.
    bool Advance();
    /// Of the archive that has arrived.
    const QString& GetMD5() const { return FMD5; }
    /// Only once the archive is marked as uploaded: until then the manifest is what says which parts there must be.
    void DeleteManifest() const;

private:
    QList<TModelArquivoParte> QueuedParts() const;
    /// Takes the parts that are in the container off the queue, and gives the others.
    QList<TModelArquivoParte> VerificarArquivosAzure(const QList<TModelArquivoParte>& parts,
                                                     const TCloudListing& blobs) const;
    void CreateContainer() const;
    void WithdrawManifest() const;
    void SendParts(const QList<TModelArquivoParte>& parts) const;
    void SendManifest() const;
    void Dequeue(const TModelArquivoParte& part, const QString& method) const;
    QList<TCloudFile> RequireAllParts(const TCloudListing& blobs) const;
    /// Gives the archive's MD5.
    QString CompareWithArchive(const QList<TCloudFile>& parts) const;
    QByteArray MD5Of(const TCloudFile& part) const;
    bool IsManifestListed() const;
    [[noreturn]] void DivideAgain(const QString& cause) const;

    TStepContext& FContext;
    const TModelArquivo FArquivo;
    TAzure& FAzure;
    const QString FBase;
    const QString FManifest;
    QString FMD5;
};
