#pragma once

#include "erp/foundation/Changes.h"
#include "erp/foundation/frame/ServiceThread.h"
#include "erp/services/gaugeline/Endpoint.h"

/// Since when the bills of a head office wait for their persons, which the credit-analysis service could not take.
using TDepsEspera = std::optional<std::chrono::steady_clock::time_point>;

/// One tick's work for one head office: it tells the credit-analysis service of the receivables and orders that have
/// changed since the company's marks. A mark moves only past what the service has accepted. A refusal is logged; any
/// other failure is raised, and what was not accepted is sent at the next tick.
class TDepsRun {
public:
    /// `patience` is how long it waits for a change that is still open. `espera` goes from tick to tick.
    TDepsRun(const TServiceThread& thread, TFirebirdConnection& erp, const QString& contrato,
             std::chrono::seconds patience, TDepsEspera& espera);

    void Run();

private:
    /// A table whose changes are sent, with the column of EMPRESA that marks how far.
    struct TFeed;

    /// Answers the marks, which have no row when no company has an address.
    TFirebirdRows ReadEmpresa();
    /// Whether nothing is left to send.
    bool SendChanges(const TFeed& feed, qint64 mark);
    // Bills and orders: whether the mark may move past the batch.
    bool SendReceber(const QList<TFirebirdRow>& batch);
    bool SendPedidos(const QList<TFirebirdRow>& batch);
    TDepsResultado Send(TDepsEnumAcao acao);
    /// Whether the bills wait for the next tick. They do for an hour at most.
    bool WaitForPersons();

    const TServiceThread& FThread;
    TFirebirdConnection& FErp;
    const std::chrono::seconds FPatience;
    TDepsEspera& FEspera;
    TUtilEndpoint FClient;
    TDepsParametro FParametro;
};

using TDepsEsperas = std::map<TChaveEstacao, TDepsEspera>;

/// The tick, over all head offices that have the switch DEPS.
void GaugelineTimer(const TServiceThread& thread, TDepsEsperas& esperas, std::chrono::seconds patience = UsualPatience);

void SetUpGaugeline(TServiceThread& thread);
