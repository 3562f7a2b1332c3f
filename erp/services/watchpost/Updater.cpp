#include "erp/services/watchpost/Updater.h"

#include "erp/services/watchpost/DownloadCDN.h"
#include "platform/rtl/Format.h"
#include "platform/system/Packages.h"

using namespace std::chrono_literals;

namespace {

constexpr qint64 SecondsBetweenAttempts = 3600;
/// A backup that is still queued after this long is stuck, and a restart can only help it.
constexpr auto LongestBackup = 6h;

QString UpdateService(const TModelServico& programa)
{
    return "TorvaleUpdate@" + programa.DescricaoDownload();
}

} // namespace

bool IsBackupAtWork(const TServiceThread& thread)
{
    return thread.GetDM().Execucoes.existeAgendadaHa(LongestBackup);
}

void TUpdater::Atualizar(const TModelServico& programa, int versaoAzure, const QDateTime& now)
{
    const bool pending = programa.Versao < versaoAzure && NeedsPackage(programa, versaoAzure);
    SetMark(programa, pending);
    if (!pending) {
        // Without an answer of the central service, root may still be about to fetch the package.
        if (versaoAzure > 0) {
            FAttempts.remove(programa.Descricao);
            RemoveDownloads(programa);
        }
        return;
    }
    // The package restarts the program.
    const auto mustWait = [&] { return programa.Is(TEnumSistema::Vaultkeep) && IsBackupAtWork(FThread); };
    if (!MayAttempt(programa, now) || mustWait())
        return;

    FAttempts[programa.Descricao] = {now};
    if (!Download(programa, versaoAzure))
        return;
    // A backup may have begun meanwhile.
    if (mustWait()) {
        FAttempts.remove(programa.Descricao);
        return;
    }
    FThread.Log("Executa o arquivo de atualização baixado do Azure para qualquer sistema...");
    FThread.GetFrame().GetServices().Start(UpdateService(programa));
    FAttempts[programa.Descricao].Installing = true;
}

bool TUpdater::NeedsPackage(const TModelServico& programa, int versaoAzure) const
{
    if (!FThread.GetFrame().GetServices().CanChangeAccount()) {
        FThread.Log(programa.Descricao + " não é atualizado sem o systemd.");
        return false;
    }
    const std::optional<TEnumSistema> sistema = TryStringToEnumSistema(programa.Descricao);
    const std::optional<QString> installed =
        sistema ? InstalledVersion(TUpdatePackage::PackageName(programa)) : std::nullopt;
    if (!installed) {
        FThread.Log(programa.Descricao + " não foi instalado como pacote e não é atualizado.");
        return false;
    }
    // The row may lag behind: a desktop program writes its version only when a person starts it.
    const int versao = VersaoToInt(*installed);
    if (versao > 0 && versao != programa.Versao)
        // What was not stored is in the log, and the next tick stores it.
        std::ignore = FThread.GetDM().Servicos.atualizarVersaoServico(*sistema, *installed);
    if (versao < versaoAzure && !TUpdatePackage::CanVerify()) {
        FThread.Log(programa.Descricao + " não é atualizado sem a chave pública do editor.");
        return false;
    }
    return versao < versaoAzure;
}

bool TUpdater::MayAttempt(const TModelServico& programa, const QDateTime& now)
{
    const auto last = FAttempts.find(programa.Descricao);
    if (last == FAttempts.end())
        return true;
    if (last->Installing) {
        if (FThread.GetFrame().GetServices().IsRunning(UpdateService(programa)))
            return false;
        last->Installing = false;
        FThread.Log(Format("A atualização de %s falhou; veja journalctl -u %s", programa.Descricao,
                           ServiceUnitName(UpdateService(programa))));
    }
    // Either way, so that a clock that was set back does not put updates off.
    return std::abs(last->Started.secsTo(now)) >= SecondsBetweenAttempts;
}

bool TUpdater::Download(const TModelServico& programa, int versaoAzure) const
{
    // Root takes the newest that it finds, which must not be one that the publisher has withdrawn.
    RemoveDownloads(programa);
    const TUpdatePackage package(programa, versaoAzure, FThread.GetFrame().GetSettings().GetHome());
    FThread.Log("Baixando arquivo para " + package.Path());
    FThread.Log("Atualizando versão...");
    FThread.Log(Format("%s - Versão %s", programa.DescricaoDownload(), VersaoToString(versaoAzure)));
    FThread.Log("Versão Anterior " + VersaoToString(programa.Versao));
    const bool good = TFrmDownloadCDN(FThread, package).Baixar();
    if (!good)
        FThread.Log("Arquivo " + package.Path() + " corrompido, favor baixar novamente!");
    FThread.Log("Fim download versão.");
    return good;
}

void TUpdater::SetMark(TModelServico programa, bool pending) const
{
    if (programa.isAtualizar() == pending)
        return;
    programa.Atualizar = pending ? "S" : "N";
    if (FThread.GetDM().Servicos.marcarAtualizacao(programa) && pending)
        FThread.Log("Sistema marcado para atualizar");
}

void TUpdater::RemoveDownloads(const TModelServico& programa) const
{
    for (const TUpdatePackage& package : TUpdatePackage::FindIn(FThread.GetFrame().GetSettings().GetHome(), programa))
        package.Remove();
}
