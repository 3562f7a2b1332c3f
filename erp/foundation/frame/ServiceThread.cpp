#include "erp/foundation/frame/ServiceThread.h"

#include "erp/foundation/Geral.h"
#include "platform/rtl/Format.h"

#include <algorithm>

using namespace std::chrono_literals;

TServiceThread::TServiceThread(TServiceFrame& frame) : FFrame(frame), FDM(frame.OpenDataModule()) {}

void TServiceThread::AddTimer(std::chrono::milliseconds period, std::function<void()> tick)
{
    if (period > 0ms)
        FTimers.push_back({period, std::move(tick), TClock::now() + period});
}

void TServiceThread::AddTimer(const QString& temporizador, std::function<void()> tick)
{
    AddTimer(FDM->Temporizadores.obterPor(temporizador), std::move(tick));
}

void TServiceThread::RunTimers()
{
    while (FTimers.empty() && !Stopping())
        Pause(24h);
    while (!Stopping()) {
        TTimer& next = *std::min_element(FTimers.begin(), FTimers.end(),
                                         [](const TTimer& a, const TTimer& b) { return a.Due < b.Due; });
        if (FFrame.GetStop().Wait(std::chrono::ceil<std::chrono::milliseconds>(next.Due - TClock::now())))
            return;
        FFrame.GetLog().Attempt(next.Tick);
        next.Due = TClock::now() + next.Period;
    }
}

bool TServiceThread::PodeExecutar() const
{
    return FDM->Servicos.podeExecutar(FFrame.GetSistema());
}

void TServiceThread::IniciarWatchpost() const
{
    FFrame.GetLog().Attempt([&] { IniciarServico(TEnumSistema::Watchpost, FDM->Servicos, FFrame.GetServices()); });
}

void TServiceThread::WalkStations(const TStationWork& work) const
{
    Log("Inicio Timer...");
    IniciarWatchpost();
    if (PodeExecutar()) {
        for (const QString& line : work.StartLines)
            Log(line);
        ServeStations(work);
    }
    Log("Fim Timer...");
}

void TServiceThread::ServeStations(const TStationWork& work) const
{
    for (const TModelEstacao& estacao : FDM->Estacoes.listagemAtivas()) {
        if (Stopping())
            return;
        FFrame.GetLog().Attempt([&] {
            if (!work.Serves(estacao))
                return;
            if (const std::unique_ptr<TFirebirdConnection> connection = OpenStation(estacao))
                work.Work(estacao, *connection);
        });
    }
}

std::unique_ptr<TFirebirdConnection> TServiceThread::OpenStation(const TModelEstacao& estacao) const
{
    std::unique_ptr<TFirebirdConnection> connection;
    const auto attempt = [&](int number, TFirebirdProtocol protocol) {
        return FFrame.GetLog().Attempt(
            [&] {
                connection = std::make_unique<TFirebirdConnection>(estacao.getServidor(protocol), estacao.ArquivoFDB);
            },
            Format("Erro DBX Conexão Tentativa %d --> ", number));
    };
    if (attempt(1, TFirebirdProtocol::TcpIp) || attempt(2, TFirebirdProtocol::Local))
        Log("DBX Conexão Sucesso.");
    return connection;
}
