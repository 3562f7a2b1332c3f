#include "erp/services/vaultkeep/Upload.h"

#include "erp/foundation/Paths.h"
#include "erp/services/vaultkeep/ArchiveUpload.h"
#include "erp/services/vaultkeep/Doubts.h"
#include "erp/services/vaultkeep/FileContent.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/PendingFile.h"
#include "platform/rtl/Streams.h"

#include <QFileInfo>

using namespace std::chrono_literals;

namespace {

// These archives are not checked, so only this tells that the program which writes them has finished.
constexpr auto SettlingTime = 10min;

} // namespace

void TUpload::Tick()
{
    if (!FContext.BeginTick("TTransmissaoTimer"))
        return;
    FContext.ForEachActiveStation([this](const TModelEstacao& estacao) {
        NoteFailure(estacao, FContext.FailureOf([&] { TransmitirArquivos(estacao); }));

        const TRunLog runLog = FContext.RunLogs.Peek(estacao.Chave());
        FContext.Log(Format("mTransmitirAzure --> %s {OR}  mErroValidacao --> %s", TrueOrFalse(runLog.TransmitirAzure),
                            TrueOrFalse(runLog.ErroValidacao)));
        if (runLog.IsWorthReporting())
            FContext.EstacaoEnvioLog(estacao);
    });
}

void TUpload::NoteFailure(const TModelEstacao& estacao, const std::optional<QString>& failure) const
{
    if (failure)
        FContext.NoteError(estacao, *failure);
}

void TUpload::TransmitirArquivos(const TModelEstacao& estacao)
{
    const bool ownCloud = estacao.isPlataformaTorvaleHQBird();
    QList<TModelArquivo> archives = ownCloud
                                        ? FContext.DM.Arquivos.listagemPor("N", "S", estacao.Contrato, estacao.Filial)
                                        : FContext.DM.Arquivos.listagemPor("N", estacao.Plataforma);
    archives.removeIf([&](const TModelArquivo& arquivo) { return arquivo.Estacao.Chave() != estacao.Chave(); });
    if (archives.isEmpty())
        return;

    FContext.Note(estacao, "Inicio Execução");
    FContext.Note(estacao, "Container --> " + FContext.StorageOf(estacao).LicencaSerie);
    for (const TModelArquivo& arquivo : std::as_const(archives)) {
        const auto send = [&] { ownCloud ? SendToOwnCloud(arquivo) : CopyToOutsidePlatform(arquivo); };
        NoteFailure(estacao, FAttempts.FailureOf(arquivo.Codigo, arquivo.Nome, send));
    }
}

void TUpload::SendToOwnCloud(const TModelArquivo& arquivo) const
{
    FContext.LogAndNote(arquivo.Estacao, "Plataforma Torvale...");
    FContext.RunLogs.Add(arquivo.Estacao.Chave(), {.TamanhoArquivo = QFileInfo(LocateFile(arquivo.Nome)).size()});
    TArchiveUpload upload(FContext, arquivo);
    if (!upload.Advance())
        return;

    FContext.Log("Marca Arquivo Sincronizado...");
    MarkArrived(arquivo, upload.GetMD5(), "Todos arquivos sincronizados para azure");
    upload.DeleteManifest();
}

void TUpload::CopyToOutsidePlatform(const TModelArquivo& arquivo)
{
    const TModelEstacao& estacao = arquivo.Estacao;
    FContext.LogAndNote(estacao, "Plataforma Terceiros...");
    if (FContext.GiveUpIfGone(arquivo))
        return;
    QFile source(LocateFile(arquivo.Nome));
    OpenFile(source, QIODevice::ReadOnly | QIODevice::Unbuffered);
    if (FContext.AgeOfFile(source.fileName()) < SettlingTime)
        return;

    const QString target = JoinPath(estacao.DiretorioNVM, ExtractFileName(arquivo.Nome));
    const auto realFolderOf = [](const QString& path) { return QFileInfo(ExtractFilePath(path)).canonicalFilePath(); };
    if (estacao.DiretorioNVM.isEmpty() || realFolderOf(target) == realFolderOf(source.fileName()))
        throw EStreamError(Format("The cloud folder \"%s\" is not set, or is the backup folder", estacao.DiretorioNVM));
    TPendingFile copy(target, "copying");
    copy.Append(source);
    const QString md5 = TDigestReader(FContext, copy.File().fileName()).WholeMD5();
    copy.Commit();

    FContext.Log("Copia o arquivo " + arquivo.Nome + " para a Nuvem de Terceiros e marca como Sincronizado...");
    MarkArrived(arquivo, md5, "Todos arquivos sincronizados para nuvem terceiros");
}

// The note goes first: a process that is killed between the two then reports twice, and not never.
void TUpload::MarkArrived(TModelArquivo arquivo, const QString& md5, const QString& note) const
{
    if (const std::optional<QString> doubt = DoubtAbout(arquivo.Nome))
        FContext.NoteError(arquivo.Estacao, *doubt);
    FContext.RunLogs.Add(arquivo.Estacao.Chave(), {.Lines = {note}, .TransmitirAzure = true});
    arquivo.MD5 = md5;
    RequireStored(FContext.DM.Arquivos.marcarSincronizado(arquivo), "the upload of " + arquivo.Nome);
}
