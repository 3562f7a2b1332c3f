#pragma once

#include "erp/foundation/webservice/ServicoWeb.h"
#include "erp/services/watchpost/Updater.h"

/// The watchdog: keeps the monitored programs running and up to date, restarts two of them now and then, and
/// reports the shop's external address. Its three ticks run on one thread of the service. What fails for one
/// program or station is logged, and the next follows.
class TWatchpost {
public:
    using TClock = std::function<QDateTime()>;

    explicit TWatchpost(
        const TServiceThread& thread, TClock clock = [] { return QDateTime::currentDateTime(); });

    void TimerTimer();
    void TTorvaleIPTimer();
    /// Stops `vendora`; the next monitor tick starts it again.
    void TimerEcommerceManutencaoTimer();

private:
    void KeepRunning(TModelServico programa) const;
    void RestartVaultkeepDaily(const TModelServico& vaultkeep);
    void UpdateAll();
    /// 0 when the service does not answer, or not with a version.
    int ConsultarVersaoSistema(const TModelEstacao& estacao, const TModelServico& programa);
    bool Attempt(const std::function<void()>& work) const { return FThread.GetFrame().GetLog().Attempt(work); }

    const TServiceThread& FThread;
    const IServiceManager& FServices;
    TClock FClock;
    std::unique_ptr<servicowebSoap> FWebService;
    TUpdater FUpdater;
    QDateTime FRestartCheckedUntil;
    bool FRestartDue = false;
};

void SetUpWatchpost(TServiceThread& thread);
