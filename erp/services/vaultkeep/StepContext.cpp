#include "erp/services/vaultkeep/StepContext.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/StorageSettings.h"
#include "erp/services/vaultkeep/Report.h"
#include "platform/rtl/Format.h"

#include <QFileInfo>

#include <filesystem>

TStepContext::TStepContext(TServiceThread& thread, TRunLogs& runLogs)
    : Thread(thread), DM(thread.GetDM()), RunLogs(runLogs),
      FWebService(GetservicowebSoap(Settings(), Interruptible({.Timeout = ShortWebServiceTimeout}))),
      FAzure([this](TContainer container) {
          TCloudConnection account = StorageAccount(Settings(), container);
          account.Transfer = Interruptible(account.Transfer);
          return account;
      })
{
    // Cancelling alone would still read each of the hundreds of parts that wait for their turn.
    FAzure.OnWaiting = [this] { AbortIfStopping(); };
    RunLogs.KeepIn(Settings().GetHome() + "vaultkeep.reports",
                   [&log = Thread.GetFrame().GetLog()](const QString& message) { log.Registra(message); });
}

TTransferOptions TStepContext::Interruptible(TTransferOptions options) const
{
    options.IsCancelled = [&stop = Thread.GetFrame().GetStop()] { return stop.IsSet(); };
    return options;
}

TAzure& TStepContext::StorageOf(const TModelEstacao& estacao)
{
    FAzure.Container = estacao.identificarContainerAzure();
    FAzure.LicencaSerie = Format("%s/%d", estacao.Contrato, estacao.Filial);
    return FAzure;
}

TCloudListing TStepContext::ListBlobs(const TModelEstacao& estacao, const QString& prefix)
{
    // Without a contract the request would list the account's containers.
    if (estacao.Contrato.isEmpty())
        throw ENetError("The station has no contract");
    const QString folder = Format("%d/", estacao.Filial);
    return StorageOf(estacao).GetFilesPrefixo(estacao.Contrato, folder, folder + prefix);
}

void TStepContext::DeleteBlob(const TCloudFile& blob)
{
    if (!FAzure.DeleteFile(blob))
        throw ENetError(Format("Cannot delete %s: %s", blob.Name, FAzure.GetLastError()));
}

std::chrono::seconds TStepContext::AgeOfFile(const QString& path) const
{
    return AgeOf(QFileInfo(path).lastModified());
}

void TStepContext::Note(const TModelEstacao& estacao, const QString& line) const
{
    RunLogs.Add(estacao.Chave(), {.Lines = {line}});
}

void TStepContext::LogAndNote(const TModelEstacao& estacao, const QString& line) const
{
    Log(line);
    Note(estacao, line);
}

void TStepContext::NoteError(const TModelEstacao& estacao, const QString& message) const
{
    RunLogs.Add(estacao.Chave(), {.Lines = {message}, .ErroValidacao = true});
}

void TStepContext::ReportError(const TModelEstacao& estacao, const QString& message)
{
    Log(message);
    NoteError(estacao, message);
    EstacaoEnvioLog(estacao);
}

void TStepContext::EstacaoEnvioLog(const TModelEstacao& estacao)
{
    Log("Inicio EstacaoEnvioLog");
    try {
        RunLogs.Deliver(estacao.Chave(), [&](const TRunLog& runLog) {
            FWebService->SetTorvaleBackup(BuildReport(*this, estacao, runLog));
        });
        Log("Fim EstacaoEnvioLog");
    } catch (const std::exception& failure) {
        const QString message = "Erro Geral EstacaoEnvioLog --> " + ExceptionMessage(failure);
        Log(message);
        // A report that the end of the service cuts short goes out after the next start, and nothing has failed.
        if (!Thread.Stopping())
            NoteError(estacao, message);
    }
}

void TStepContext::RegisterArchive(const TModelEstacao& estacao, const QString& path) const
{
    RequireStored(DM.Arquivos.inserirAtualizar({.Estacao = estacao, .Nome = path}), path);
    Log("Incluindo Arquivo de Backup...");
    Note(estacao, "Registra os ZIP no banco");
}

bool TStepContext::GiveUpIfGone(const TModelArquivo& arquivo)
{
    if (!IsGone(arquivo.Nome))
        return false;
    RequireStored(DM.Arquivos.deletarPorCodigo(arquivo.Codigo), "the loss of " + arquivo.Nome);
    ReportError(arquivo.Estacao, arquivo.Nome + " is gone before it was sent");
    return true;
}

bool TStepContext::BeginTick(const QString& timer) const
{
    Log("Verifica Execução");
    if (!Thread.PodeExecutar())
        return false;
    Log(timer + " iniciando execução");
    return true;
}

void TStepContext::ForEachActiveStation(const std::function<void(const TModelEstacao&)>& work) const
{
    for (const TModelEstacao& estacao : DM.Estacoes.listagemAtivas())
        FailureOf([&] { work(estacao); });
}

std::optional<QString> TStepContext::FailureOf(const std::function<void()>& work) const
{
    AbortIfStopping();
    try {
        work();
        return std::nullopt;
    } catch (const std::exception& failure) {
        AbortIfStopping();
        const QString message = ExceptionMessage(failure);
        Log(message);
        return message;
    }
}

void TStepContext::AbortIfStopping() const
{
    if (Thread.Stopping())
        throw EAbort("Parando Execução");
}

void RequireStored(bool stored, const QString& what)
{
    if (!stored)
        throw EDatabaseError("Cannot store " + what + " in the configuration database");
}

bool IsGone(const QString& path)
{
    std::error_code error;
    std::filesystem::directory_iterator entry(QFile::encodeName(NativePath(ExtractFilePath(path))).toStdString(),
                                              error);
    for (; entry != std::filesystem::directory_iterator(); entry.increment(error))
        if (QFile::decodeName(entry->path().filename().c_str()).compare(ExtractFileName(path), Qt::CaseInsensitive) ==
            0)
            return false;
    return !error;
}
