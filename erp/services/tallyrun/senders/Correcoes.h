#pragma once

// What is changed in the cloud and comes back to the receivables.

#include "erp/services/tallyrun/MethodTable.h"
#include "erp/services/tallyrun/MovimentoCloud.h"

/// Fetches the receivables that were reversed, and detaches them from the outbox. The API names each only once, so one
/// that cannot be written is logged and kept for the next tick.
class TTorvaleApiReceberEstorno : public TMethodTable {
public:
    explicit TTorvaleApiReceberEstorno(const TStationRun& run) : TMethodTable(run, "receberestorno") {}

    bool Delete() const;

private:
    TResultRoot Fetch() const;
    void Detach(qint64 guid) const;
};

/// Receivables that were handed to another debtor.
class TTorvaleApiReceberOcorrencia : public TMethodTable {
public:
    explicit TTorvaleApiReceberOcorrencia(const TStationRun& run) : TMethodTable(run, "receberocorrencia") {}

    /// Fetches those of the branch and writes them into RECEBER.
    void Put();
    /// Tells the API of one.
    bool Post(qint64 guid, int colaborador, const QString& tipo, const QString& inscricao, const QString& nome) const;
};
