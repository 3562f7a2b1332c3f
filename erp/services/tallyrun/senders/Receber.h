#pragma once

#include "erp/services/tallyrun/MethodTable.h"

/// The cheques that the API is to forget.
struct TChequeDeleteRoot {
    struct TChequeDeleteDTO {
        qint64 CHQ_GUID = 0;

        JSON_MESSAGE(CHQ_GUID)
    };

    TListProperty<TChequeDeleteDTO, "cheque"> cheque;

    JSON_MESSAGE(cheque)
};

/// Sends the receivables. At the head office, one with several cheques travels as one object for each.
class TTorvaleApiReceber : public TMethodTable {
public:
    explicit TTorvaleApiReceber(const TStationRun& run) : TMethodTable(run, "receber") {}

    bool Post(int quantidade) const;
    /// The gap check: queues the branch's receivables again that count as sent but that the API lacks, and names them
    /// in the chat.
    void Reenvia() const;

    // Readings and deletions answer with the API's own text. A filter is a JSON object.
    QString Get(const QByteArray& filtro) const;
    QString Delete(const QByteArray& filtro) const;
    QString DeleteReceberCheque(const TChequeDeleteRoot& cheques) const;

    /// Sends the balances and payments of some receivables, given as GUIDs with commas between them.
    bool PutPagamento(const QString& guids) const;

private:
    QSet<qint64> GuidsInTheCloud() const;
    void Report(const QString& subject, const QString& text) const;
};
