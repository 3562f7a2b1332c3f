#include "erp/services/agentor/Agentor.h"

#include "erp/services/agentor/Conexao.h"
#include "platform/rtl/Format.h"
#include "platform/system/PauseSignals.h"

namespace {

/// A slow phone or a long query holds one.
constexpr int WorkerThreads = 32;

} // namespace

void TTorvaleAgentor::ServiceStart()
{
    FThread.Log("Verifica Execução");
    if (FThread.PodeExecutar()) {
        FThread.Log("Inicio agentor");
        FThread.IniciarWatchpost();
        for (const TModelEstacao& estacao : EstacoesRepresentante(FThread.GetDM())) {
            if (FThread.GetFrame().GetLog().Attempt([&] { StartFor(estacao); }))
                break;
        }
    }
    LogState();
}

void TTorvaleAgentor::StartFor(const TModelEstacao& estacao)
{
    FThread.Log(Format("Servidor --> %s Porta --> %d", estacao.ServidorRepresentante, estacao.PortaRepresentante));
    Listen(estacao.PortaRepresentante);
    FThread.Log(Format("Lantix --> %s Server --> %s Porta --> %d", estacao.ArquivoFDB, estacao.Maquina, estacao.Porta));
}

void TTorvaleAgentor::ServicePause()
{
    FServer.reset();
    LogState();
}

void TTorvaleAgentor::ServiceContinue()
{
    if (FPort && !FServer)
        FThread.GetFrame().GetLog().Attempt([&] { Listen(*FPort); });
    LogState();
}

void TTorvaleAgentor::Listen(int port)
{
    // The system would take 0 for any port, and a larger number for its lowest 16 bits.
    if (port < 1 || port > std::numeric_limits<quint16>::max())
        throw Exception(Format("Porta inválida: %d", port));
    const TSettings& settings = FThread.GetFrame().GetSettings();
    const TCredentials login{settings.Require(Setting::AgentorUser), settings.Require(Setting::AgentorPassword)};
    FServer = std::make_unique<TRestServer>(
        TRestServer::TOptions{
            .ClassName = "TServerMethods1", .Login = login, .Host = "0.0.0.0", .Port = port, .Threads = WorkerThreads},
        FMethods.Published());
    FPort = port;
}

void TTorvaleAgentor::LogState() const
{
    FThread.Log(Format("Servidor iniciado --> %s", FServer ? "True" : "False"));
}

void SetUpAgentor(TServiceThread& thread)
{
    const auto signals = std::make_shared<TPauseSignals>(thread.GetFrame().GetTickRequests());
    const auto agentor = std::make_shared<TTorvaleAgentor>(thread);
    agentor->ServiceStart();
    // A timer without a period ticks only when a signal asks for it.
    thread.AddTimer(std::chrono::milliseconds(0),
                    [=] { signals->IsPaused() ? agentor->ServicePause() : agentor->ServiceContinue(); });
}
