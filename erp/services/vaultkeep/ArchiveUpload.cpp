#include "erp/services/vaultkeep/ArchiveUpload.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "erp/services/vaultkeep/FileContent.h"
#include "platform/rtl/Format.h"

#include <QScopeGuard>

TArchiveUpload::TArchiveUpload(TStepContext& context, const TModelArquivo& arquivo)
    : FContext(context), FArquivo(arquivo), FAzure(context.StorageOf(arquivo.Estacao)), FBase(BaseNameOf(arquivo.Nome)),
      FManifest(LocateFile(arquivo.Estacao.diretorioFragmento() + ManifestName(FBase)))
{}

bool TArchiveUpload::Advance()
{
    if (!QFile::exists(FManifest))
        DivideAgain(FManifest + " is gone");

    FContext.Log("Verificar arquivos no Azure!");
    const TCloudListing blobs = FContext.ListBlobs(FArquivo.Estacao, FBase + '.');
    CreateContainer();
    FContext.Note(FArquivo.Estacao, "Envia arquivo");

    bool sentParts = false;
    // The queue comes 999 rows at a time.
    for (QList<TModelArquivoParte> queued; !(queued = QueuedParts()).isEmpty();) {
        const QList<TModelArquivoParte> missing = VerificarArquivosAzure(queued, blobs);
        const auto isListed = [&](const TModelArquivoParte& part) {
            return blobs.contains(ExtractFileName(part.Nome));
        };
        if (std::ranges::any_of(missing, isListed))
            WithdrawManifest();
        if (!missing.isEmpty())
            SendParts(missing);
        sentParts |= !missing.isEmpty();
    }
    if (sentParts)
        return false;

    FMD5 = CompareWithArchive(RequireAllParts(blobs));
    if (!IsManifestListed())
        SendManifest();
    return true;
}

void TArchiveUpload::DeleteManifest() const
{
    FContext.Log("Apaga o FMD da fila e do disco.");
    QFile::remove(FManifest);
}

QList<TModelArquivoParte> TArchiveUpload::QueuedParts() const
{
    QList<TModelArquivoParte> parts = FContext.DM.Partes.listagemPorArquivoFK(FArquivo.Codigo);
    parts.removeIf(
        [this](const TModelArquivoParte& part) { return ExtractFileName(part.Nome) == ManifestName(FBase); });
    return parts;
}

QList<TModelArquivoParte> TArchiveUpload::VerificarArquivosAzure(const QList<TModelArquivoParte>& parts,
                                                                 const TCloudListing& blobs) const
{
    QList<TModelArquivoParte> missing;
    for (const TModelArquivoParte& part : parts) {
        const auto blob = blobs.constFind(ExtractFileName(part.Nome));
        const std::optional<QString> file = FindFileIgnoringCase(part.Nome);
        if (blob == blobs.cend() && !file)
            DivideAgain(part.Nome + " is gone before it was uploaded");
        // A blob whose file is gone is judged with all the others, against the archive.
        if (blob != blobs.cend() && (!file || blob->IsCopyOf(*file)))
            Dequeue(part, "Azure");
        else
            missing.append(part);
    }
    return missing;
}

void TArchiveUpload::CreateContainer() const
{
    FContext.Log("Criando Container do Contrato --> " + FArquivo.Estacao.Contrato);
    if (FAzure.CriarContainer(FArquivo.Estacao.Contrato))
        FContext.Log("Sucesso ao criar Container!");
}

// An archive is sent anew when its station was entered again, perhaps in parts of another size. The manifest of the
// earlier upload must not vouch for a mixture of old and new parts.
void TArchiveUpload::WithdrawManifest() const
{
    const TCloudListing blobs = FContext.ListBlobs(FArquivo.Estacao, ManifestName(FBase));
    if (const auto manifest = blobs.constFind(ManifestName(FBase)); manifest != blobs.cend())
        FContext.DeleteBlob(*manifest);
}

void TArchiveUpload::SendParts(const QList<TModelArquivoParte>& parts) const
{
    QStringList paths;
    for (const TModelArquivoParte& part : parts) {
        FContext.Log("Preparando Arquivo --> " + part.Nome);
        paths.append(part.Nome);
    }
    const QStringList sent = FAzure.SendFileAzureMonitor(paths, FArquivo.Estacao.divisaoEmThreads());
    for (const TModelArquivoParte& part : parts)
        if (sent.contains(part.Nome))
            Dequeue(part, "Local");
    if (sent.size() < parts.size())
        throw ENetError(Format("%d of %d parts of %s were not uploaded: %s", parts.size() - sent.size(), parts.size(),
                               ExtractFileName(FArquivo.Nome), FAzure.GetLastError()));
}

void TArchiveUpload::SendManifest() const
{
    FContext.Log("Enviando o FMD.");
    const bool accepted = FAzure.SendFileContainerBlob(FManifest);
    if (accepted && IsManifestListed())
        return;
    FContext.Log("Erro ao enviar o FMD!");
    throw ENetError(Format("%s was not uploaded: %s", ManifestName(FBase),
                           accepted ? "the storage does not list it" : FAzure.GetLastError()));
}

// The row goes first: a file without a row is swept up later, a row without its file would cost a new split.
void TArchiveUpload::Dequeue(const TModelArquivoParte& part, const QString& method) const
{
    RequireStored(FContext.DM.Partes.deletarPorCodigo(part), "the upload of " + part.Nome);
    if (QFile::remove(LocateFile(part.Nome)))
        FContext.Log(Format("Apaga o fragmento do arquivo da Fila e do Disco. Método %s.", method));
}

// An empty queue proves nothing: its rows may never have been stored, or a blob may have been deleted since.
QList<TCloudFile> TArchiveUpload::RequireAllParts(const TCloudListing& blobs) const
{
    QStringList names;
    if (const std::optional<QString> failure = FContext.FailureOf([&] { names = ReadManifest(FManifest); }))
        DivideAgain(*failure);

    QList<TCloudFile> parts;
    for (const QString& name : std::as_const(names)) {
        if (!blobs.contains(name))
            DivideAgain(name + " is missing in the storage");
        parts << blobs[name];
    }
    return parts;
}

// The files of the parts cannot be the measure: they may have lain on the disk for days, and been damaged there.
QString TArchiveUpload::CompareWithArchive(const QList<TCloudFile>& parts) const
{
    if (!FindFileIgnoringCase(FArquivo.Nome)) {
        // The parts may be the only copy now, so they get their manifest all the same.
        FContext.NoteError(FArquivo.Estacao, FArquivo.Nome + " is gone: its parts in the storage could not be checked");
        return "unknown";
    }

    TDigestReader archive(FContext, LocateFile(FArquivo.Nome));
    qint64 total = 0;
    for (const TCloudFile& part : parts)
        total += part.Size;
    if (total != archive.Size())
        DivideAgain(Format("its parts in the storage hold %d bytes instead of %d", total, archive.Size()));

    QStringList differing;
    for (const TCloudFile& part : parts) {
        if (archive.NextMD5(part.Size) == MD5Of(part))
            continue;
        differing << part.Name;
        // Listed without an MD5, it would pass for a copy of the new part.
        if (part.MD5.isEmpty())
            FContext.DeleteBlob(part);
    }
    if (!differing.isEmpty())
        DivideAgain("the storage holds other bytes than the archive in " + differing.join(", "));
    return archive.WholeMD5();
}

QByteArray TArchiveUpload::MD5Of(const TCloudFile& part) const
{
    if (!part.MD5.isEmpty())
        return part.MD5;
    const QString folder = FArquivo.Estacao.diretorioFragmento();
    const auto removeCopy = qScopeGuard([&] { QFile::remove(folder + part.Name); });
    if (!FAzure.DownloadFile(part, folder))
        throw ENetError(Format("Cannot download %s: %s", part.Name, FAzure.GetLastError()));
    TDigestReader copy(FContext, folder + part.Name);
    return copy.NextMD5(copy.Size());
}

bool TArchiveUpload::IsManifestListed() const
{
    const TCloudListing blobs = FContext.ListBlobs(FArquivo.Estacao, ManifestName(FBase));
    return blobs.contains(ManifestName(FBase)) && blobs[ManifestName(FBase)].IsCopyOf(FManifest);
}

void TArchiveUpload::DivideAgain(const QString& cause) const
{
    RequireStored(FContext.DM.Arquivos.desfazerDivisao(FArquivo), "the state of " + FArquivo.Nome);
    throw EStreamError(Format("%s will be divided again: %s", ExtractFileName(FArquivo.Nome), cause));
}
