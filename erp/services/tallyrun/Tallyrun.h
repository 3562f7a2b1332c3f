#pragma once

#include "erp/foundation/frame/ServiceThread.h"
#include "erp/services/tallyrun/StationRun.h"

#include <map>

/// One tick's work for one station: its senders in their order, each with one batch. A sender that fails is logged and
/// the next one follows, unless the API or the database is gone.
class TTorvaleAPIMethod {
public:
    explicit TTorvaleAPIMethod(const TStationRun& run, int quantidadeRegistro = 250)
        : FRun(run), FQuantidadeRegistro(quantidadeRegistro)
    {}

    void Methods() const;

private:
    void LogAmbiente() const;
    void CheckGapsWhenDue() const;
    /// False when the station's other senders need not be tried.
    bool Attempt(const std::function<void()>& sender) const;

    const TStationRun& FRun;
    const int FQuantidadeRegistro;
};

/// Keeps the receivables API in step with the stations that have the switch FINANCEIRO. It belongs to the service's
/// thread and lives as long as that, with what is remembered of each station between ticks.
class TTallyrun {
public:
    explicit TTallyrun(const TServiceThread& thread, const TTallyrunOptions& options = {})
        : FThread(thread), FOptions(options)
    {}

    void TimerTimer();

private:
    bool Serves(const TModelEstacao& estacao) const;
    void ServeStation(const TModelEstacao& estacao, TFirebirdConnection& erp);

    const TServiceThread& FThread;
    const TTallyrunOptions FOptions;
    std::map<TChaveEstacao, TStationMemory> FMemories;
};

void SetUpTallyrun(TServiceThread& thread);
