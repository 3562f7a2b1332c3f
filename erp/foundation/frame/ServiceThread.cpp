#include "erp/foundation/frame/ServiceThread.h"

#include "erp/foundation/Geral.h"

#include <algorithm>

using namespace std::chrono_literals;

namespace {

std::chrono::steady_clock::time_point DueAfter(std::chrono::milliseconds period)
{
    return period > 0ms ? std::chrono::steady_clock::now() + period : std::chrono::steady_clock::time_point::max();
}

} // namespace

TServiceThread::TServiceThread(TServiceFrame& frame) : FFrame(frame), FDM(frame.OpenDataModule()) {}

void TServiceThread::AddTimer(std::chrono::milliseconds period, std::function<void()> tick)
{
    FTimers.push_back({period, std::move(tick), DueAfter(period)});
}

void TServiceThread::AddTimer(const QString& temporizador, std::function<void()> tick)
{
    AddTimer(FDM->Temporizadores.obterPor(temporizador), std::move(tick));
}

void TServiceThread::AddFollowingTimer(const QString& temporizador, std::function<void()> tick)
{
    AddTimer(temporizador, std::move(tick));
    FTimers.back().Follows = temporizador;
}

void TServiceThread::RunTimers()
{
    while (FTimers.empty() && !Stopping())
        Pause(24h);
    if (FFrame.AreTimersHeld()) {
        for (TTimer& timer : FTimers)
            timer.Due = TClock::time_point::max();
    }
    while (!Stopping()) {
        TTimer& next = *std::min_element(FTimers.begin(), FTimers.end(),
                                         [](const TTimer& a, const TTimer& b) { return a.Due < b.Due; });
        const auto rest = std::chrono::ceil<std::chrono::milliseconds>(next.Due - TClock::now());
        const bool requested =
            FFrame.GetTickRequests().Wait(std::min<std::chrono::milliseconds>(rest, 24h), FFrame.GetStop());
        if (Stopping() || (!requested && rest > 24h))
            continue;
        FFrame.GetLog().Attempt(next.Tick);
        if (!next.Follows.isEmpty())
            FFrame.GetLog().Attempt([&] { next.Period = FDM->Temporizadores.obterPor(next.Follows); });
        next.Due = DueAfter(next.Period);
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
    for (const QString& line : work.TickLines)
        Log(line);
    IniciarWatchpost();
    if (PodeExecutar()) {
        for (const QString& line : work.StartLines)
            Log(line);
        if (!ServeStations(work))
            return;
    }
    Log("Fim Timer...");
}

bool TServiceThread::ServeStations(const TStationWork& work) const
{
    QList<TModelEstacao> stations = FDM->Estacoes.listagemAtivas();
    if (work.Arrange)
        work.Arrange(stations);
    for (const TModelEstacao& estacao : stations) {
        if (Stopping())
            break;
        try {
            if (const auto connection = work.Serves(estacao) ? OpenStation(estacao) : nullptr)
                work.Work(estacao, *connection);
        } catch (const EWalkEnded&) {
            return false;
        } catch (const std::exception& failure) {
            Log(ExceptionMessage(failure));
        }
    }
    return true;
}

std::unique_ptr<TFirebirdConnection> TServiceThread::OpenStation(const TModelEstacao& estacao) const
{
    std::unique_ptr<TFirebirdConnection> connection;
    if (FFrame.GetLog().Attempt([&] { connection = FFrame.OpenStation(estacao); }, "Erro DBX Conexão Tentativa 2 --> "))
        Log("DBX Conexão Sucesso.");
    return connection;
}
