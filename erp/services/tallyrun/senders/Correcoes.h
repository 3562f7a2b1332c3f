#pragma once

// What is changed in the cloud and comes back to the receivables.

#include "erp/services/tallyrun/MethodTable.h"

/// Fetches the receivables that were reversed, and detaches them from the outbox. The API names each only once, so all
/// are noted down before the first is written. One that fails is logged and tried in each tick, also after a restart.
class TTorvaleApiReceberEstorno : public TMethodTable {
public:
    explicit TTorvaleApiReceberEstorno(const TStationRun& run) : TMethodTable(run, "receberestorno") {}

    bool Delete() const;

private:
    QList<qint64> Fetch() const;
    /// Answers those that could not be written.
    QList<qint64> Detach(const QList<qint64>& guids) const;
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
