#include "erp/services/tallyrun/Tallyrun.h"

#include "erp/services/tallyrun/Ambiente.h"
#include "erp/services/tallyrun/senders/CategoriaFinanceira.h"
#include "erp/services/tallyrun/senders/Colaborador.h"
#include "erp/services/tallyrun/senders/Correcoes.h"
#include "erp/services/tallyrun/senders/Receber.h"
#include "erp/services/tallyrun/senders/Venda.h"
#include "platform/rtl/Format.h"

namespace {

const QString FailurePrefix = "Exception --> ";

} // namespace

void TTorvaleAPIMethod::Methods() const
{
    struct TStep {
        bool Applies;
        std::function<void()> Run;
    };
    const bool matriz = FRun.IsMatriz();
    const int batch = FQuantidadeRegistro;
    const TStep steps[] = {{matriz, [&] { TTorvaleApiColaboradorEmpresaOcorrencia(FRun).Post(batch); }},
                           {matriz, [&] { TTorvaleApiCategoriaFinanceira(FRun).Post(batch); }},
                           {matriz, [&] { TTorvaleApiReceberEstorno(FRun).Delete(); }},
                           {true, [&] { TTorvaleApiReceber(FRun).Post(batch); }},
                           {true, [&] { TTorvaleApiColaborador(FRun).Post(batch); }},
                           {!matriz, [&] { TTorvaleApiVenda(FRun).Post(batch); }},
                           {!matriz, [&] { TTorvaleApiReceberOcorrencia(FRun).Put(); }},
                           {true, [&] { TTorvaleApiCategoriaFinanceiraSaldo(FRun).Post(batch); }},
                           {!matriz, [&] { CheckGapsWhenDue(); }}};
    LogAmbiente();
    for (const TStep& step : steps) {
        if (FRun.Frame.GetStop().IsSet() || (step.Applies && !Attempt(step.Run)))
            return;
    }
}

void TTorvaleAPIMethod::LogAmbiente() const
{
    const TUrl api = TLibAcessTorvaleAPI(FRun.Frame.GetSettings()).CanAcess();
    FRun.Log("GetDomainName: " + api.Dominio);
    if (api.Dominio != MakersDomain)
        return FRun.Log("Ambiente: Produção");
    FRun.Log("Ambiente: Homologação");
    FRun.Log("URL: " + api.url);
}

void TTorvaleAPIMethod::CheckGapsWhenDue() const
{
    if (std::chrono::steady_clock::now() < FRun.Memory.TimerValidaTitulo)
        return;
    TTorvaleApiReceber(FRun).Reenvia();
    FRun.Memory.TimerValidaTitulo = std::chrono::steady_clock::now() + std::chrono::hours(1);
    FRun.Log("Receber->Reenvia");
}

bool TTorvaleAPIMethod::Attempt(const std::function<void()>& sender) const
{
    try {
        sender();
        return true;
    } catch (const Exception& failure) {
        FRun.Log(FailurePrefix + failure.Message());
        if (dynamic_cast<const EApiUnavailable*>(&failure))
            return false;
    }
    // A refused statement and a lost connection raise alike; only the latter cannot start a transaction.
    return FRun.Frame.GetLog().Attempt([this] { FRun.Conexao.RunInTransaction([] {}); }, FailurePrefix);
}

void TTallyrun::TimerTimer()
{
    FThread.Log("Iniciando..");
    const auto serveAll = [this] {
        if (!FThread.PodeExecutar())
            return;
        FThread.IniciarWatchpost();
        FThread.ServeStations({.StartLines = {},
                               .Serves = std::bind_front(&TTallyrun::Serves, this),
                               .Work = std::bind_front(&TTallyrun::ServeStation, this)});
    };
    FThread.GetFrame().GetLog().Attempt(serveAll, FailurePrefix);
    FThread.Log("Finalizando.");
}

bool TTallyrun::Serves(const TModelEstacao& estacao) const
{
    if (!estacao.isTorvaleChequeReceber())
        return false;
    if (estacao.Filial < 1) {
        FThread.Log(
            Format("Contrato: %s Filial: %d não é atendida: filial inválida.", estacao.Contrato, estacao.Filial));
        return false;
    }
    const TLibAcessTorvaleAPI access(FThread.GetFrame().GetSettings());
    TLogTorvale& log = FThread.GetFrame().GetLog();
    // Without an address, no station can be served.
    if (!log.Attempt([&] { access.CanAcess(); }, FailurePrefix))
        throw EWalkEnded();
    bool passes = false;
    log.Attempt([&] { passes = access.CanAcessMongo(estacao.Contrato); }, FailurePrefix);
    return passes;
}

void TTallyrun::ServeStation(const TModelEstacao& estacao, TFirebirdConnection& erp)
{
    FThread.Log("Conectado em: " + estacao.getConexao());
    FThread.Log(Format("Contrato: %s Filial: %d", estacao.Contrato, estacao.Filial));
    const TStationRun run{.Frame = FThread.GetFrame(),
                          .Conexao = erp,
                          .Contrato = estacao.Contrato,
                          .Filial = estacao.Filial,
                          .Memory = FMemories[estacao.Chave()],
                          .Options = FOptions,
                          .Plataforma = estacao.Chave().Plataforma};
    TTorvaleAPIMethod(run, estacao.IntegradorMalote).Methods();
}

void SetUpTallyrun(TServiceThread& thread)
{
    thread.AddFollowingTimer("TALLYRUN", [tallyrun = std::make_shared<TTallyrun>(thread)] { tallyrun->TimerTimer(); });
}
