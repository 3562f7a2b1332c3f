#pragma once

#include "erp/foundation/frame/ServiceThread.h"
#include "erp/vendora/IntegrationRow.h"

/// Moves orders, stock and prices between the ERP's databases and the online shops. A pass walks the stations and,
/// in each, the active integrations; what is done for one stands in its shop's description (adapters/Shop.h).
/// It belongs to the service's thread. A failure is logged and mailed, and the next integration follows.
class TVendora {
public:
    TVendora(const TServiceThread& thread, TVendoraOptions options)
        : FThread(thread), FOptions(std::move(options)), FMail(thread.GetFrame(), FOptions)
    {}
    Q_DISABLE_COPY_MOVE(TVendora)

    /// One pass.
    void TimerTimer();

private:
    void ServeStation(const TModelEstacao& estacao, TFirebirdConnection& erp);

    const TServiceThread& FThread;
    const TVendoraOptions FOptions;
    TErrorMail FMail;
    /// By the text of the station's connection.
    QHash<QString, TStationMemory> FMemories;
    TCentralSilence FCentral;
};

void SetUpVendora(TServiceThread& thread, const TVendoraOptions& options);
