#pragma once

#include "erp/foundation/Changes.h"
#include "erp/foundation/frame/ServiceThread.h"
#include "erp/services/gaugeline/Endpoint.h"

/// One tick's work for one head office: it tells the credit-analysis service of the receivables and orders that have
/// changed since the company's marks. A mark moves only past what the service has accepted. A refusal is logged; any
/// other failure is raised, and what was not accepted is sent at the next tick.
class TDepsRun {
public:
    /// `patience` is how long it waits for a change that is still open.
    TDepsRun(const TServiceThread& thread, TFirebirdConnection& erp, const QString& contrato,
             std::chrono::seconds patience);

    void Run();

private:
    /// A table whose changes are sent, with the column of EMPRESA that marks how far.
    struct TFeed;

    /// Answers the marks, which have no row when no company has an address.
    TFirebirdRows ReadEmpresa();
    void SendChanges(const TFeed& feed, qint64 mark);
    // These two answer whether the mark may move past the batch.
    bool SendReceber(const QList<TFirebirdRow>& batch);
    bool SendPedidos(const QList<TFirebirdRow>& batch);
    bool Send(TDepsEnumAcao acao);

    const TServiceThread& FThread;
    TFirebirdConnection& FErp;
    const std::chrono::seconds FPatience;
    TUtilEndpoint FClient;
    TDepsParametro FParametro;
};

/// The tick, over all head offices that have the switch DEPS.
void GaugelineTimer(const TServiceThread& thread, std::chrono::seconds patience = UsualPatience);

void SetUpGaugeline(TServiceThread& thread);
