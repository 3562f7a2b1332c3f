#include "erp/services/watchpost/Watchpost.h"

#include "erp/foundation/webservice/CentralService.h"
#include "platform/rtl/Format.h"

using namespace std::chrono_literals;

namespace {

const QString VendoraRestartTimer = "VENDORA_REINICIAR";
constexpr int HeadOffice = 1;
constexpr int VersionField = 2;

/// The latest moment up to `now` at one minute past that hour; invalid for an hour that no day has.
QDateTime LatestRestartTime(std::chrono::hours hour, const QDateTime& now)
{
    if (hour < 0h || hour >= 24h)
        return {};
    const QTime time(static_cast<int>(hour.count()), 1);
    return QDateTime(now.time() >= time ? now.date() : now.date().addDays(-1), time);
}

} // namespace

TWatchpost::TWatchpost(const TServiceThread& thread, TClock clock)
    : FThread(thread), FServices(thread.GetFrame().GetServices()), FClock(std::move(clock)),
      FWebService(
          GetservicowebSoap(thread.GetFrame().GetSettings(), {.Timeout = ShortWebServiceTimeout,
                                                              .IsCancelled = [&thread] { return thread.Stopping(); }})),
      FUpdater(thread), FRestartCheckedUntil(FClock())
{}

void TWatchpost::TimerTimer()
{
    FThread.Log("Inicio Timer...");
    // All starts come before the first question to a server, so that none has to wait for a slow one.
    for (const TModelServico& programa : FThread.GetDM().Servicos.listagemMonitor()) {
        Attempt([&] { KeepRunning(programa); });
        if (programa.Is(TEnumSistema::Vaultkeep))
            Attempt([&] { RestartVaultkeepDaily(programa); });
    }
    UpdateAll();
    FThread.Log("Fim Timer...");
}

void TWatchpost::KeepRunning(TModelServico programa) const
{
    FThread.Log(programa.ToString());
    if (!programa.isExecutar()) {
        programa.Executar = "S";
        if (!FThread.GetDM().Servicos.ControlarServico(programa))
            return;
    }
    FThread.Log("Sistema marcado para executar...");
    if (!programa.isServico() || programa.Is(TEnumSistema::Watchpost) ||
        FServices.IsRunning(programa.DescricaoServico()))
        return;
    FThread.Log("Caso o sistema não esteja executando e for um serviço o mesmo é iniciado... ");
    FServices.Start(programa.DescricaoServico());
}

void TWatchpost::RestartVaultkeepDaily(const TModelServico& vaultkeep)
{
    // A tick need not fall into the very minute: it is enough that the time has passed since the last one.
    const QDateTime now = FClock();
    const auto hour =
        std::chrono::floor<std::chrono::hours>(FThread.GetDM().Temporizadores.obterPor("VAULTKEEP_REINICIAR"));
    const QDateTime restartTime = LatestRestartTime(hour, now);
    FRestartDue |= restartTime.isValid() && restartTime > FRestartCheckedUntil;
    FRestartCheckedUntil = now;

    if (!FRestartDue || IsBackupAtWork(FThread))
        return;
    FRestartDue = false;
    FThread.Log("Reiniciando vaultkeep! Rotina agendada de forma manual pelo setwell!");
    FServices.Stop(vaultkeep.DescricaoServico());
}

void TWatchpost::UpdateAll()
{
    // The central service knows versions by contract, and only a station has one.
    const QList<TModelEstacao> estacoes = FThread.GetDM().Estacoes.listagemAtivas();
    if (estacoes.isEmpty())
        return;
    for (const TModelServico& programa : FThread.GetDM().Servicos.listagemMonitor()) {
        if (FThread.Stopping())
            return;
        const int versaoAzure = ConsultarVersaoSistema(estacoes.first(), programa);
        FThread.Log(Format("Retorno Azure -> %d", versaoAzure));
        FThread.Log(Format("Controle atualizacao. Azure: %d Local: %d", versaoAzure, programa.Versao));
        Attempt([&] { FUpdater.Atualizar(programa, versaoAzure, FClock()); });
    }
}

int TWatchpost::ConsultarVersaoSistema(const TModelEstacao& estacao, const TModelServico& programa)
{
    FThread.Log("Acessando Azure...");
    QString reply;
    Attempt([&] {
        reply = FWebService->GetVersaoAtualizacao(estacao.Contrato, estacao.Filial, programa.Codigo,
                                                  QString::number(programa.Versao), "");
    });
    return reply.split(';').value(VersionField).toInt();
}

void TWatchpost::TTorvaleIPTimer()
{
    FThread.Log("Inicio TorvaleIP...");
    for (const TModelEstacao& estacao : FThread.GetDM().Estacoes.listagemAtivas()) {
        if (estacao.isTorvaleIP() && estacao.Filial == HeadOffice)
            Attempt(
                [&] { FThread.Log("IP Externo --> " + FWebService->TorvaleOverseerIP(estacao.Contrato, HeadOffice)); });
    }
    FThread.Log("Fim TorvaleIP...");
}

void TWatchpost::TimerEcommerceManutencaoTimer()
{
    FThread.Log("Inicio TimerEcommerceManutencaoTimer...");
    FThread.Log(QString::number(FThread.GetDM().Temporizadores.obterPor(VendoraRestartTimer).count()));
    for (const TModelServico& programa : FThread.GetDM().Servicos.listagemMonitor()) {
        if (!programa.Is(TEnumSistema::Vendora))
            continue;
        FThread.Log("Reiniciando vendora! Rotina agendada de forma manual pelo setwell!");
        Attempt([&] {
            if (FServices.IsRunning(programa.DescricaoServico()))
                FServices.Stop(programa.DescricaoServico());
        });
    }
    FThread.Log("Fim TimerEcommerceManutencaoTimer...");
}

void SetUpWatchpost(TServiceThread& thread)
{
    const auto watchpost = std::make_shared<TWatchpost>(thread);
    thread.AddTimer("WATCHPOST", [watchpost] { watchpost->TimerTimer(); });
    thread.AddTimer("TORVALE_IP", [watchpost] { watchpost->TTorvaleIPTimer(); });
    thread.AddTimer(VendoraRestartTimer, [watchpost] { watchpost->TimerEcommerceManutencaoTimer(); });
}
