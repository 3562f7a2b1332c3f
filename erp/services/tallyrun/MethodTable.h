#pragma once

#include "erp/services/tallyrun/ApiClient.h"

/// Where a batch is posted, and what the log says of it.
struct TBatchRoute {
    /// The path, and the key of the list in the body.
    QByteArray Rota;
    /// Begins the line that counts the batch.
    QString Label;
    /// Logged with a failure.
    QString Operation;
};

/// One kind of rows that the ERP queues in the outbox.
struct TOutboxEntity {
    TBatchRoute Route;
    QString Table;
    QString GuidColumn;
    /// The select list, and the outer joins that it needs. They may give a row of the table several rows.
    QString Columns;
    QString Joins = {};
    /// Rows that fail it stay in the outbox for good.
    QString Condition = "1 = 1";
    /// The body for the rows of a batch.
    std::function<QByteArray(const TFirebirdRows&)> Body = {};
    bool AtualizaColaborador = false;
};

/// Base of the senders, each of which serves one route of the receivables API for one station's run. A failed request
/// or write-back is logged and raised. An operation that answers false was stopped by the gate, and has done nothing.
class TMethodTable {
public:
    explicit TMethodTable(const TStationRun& run, QString rota = {}) : Rota(std::move(rota)), FRun(run) {}

    QString Rota;
    /// What Get appends to the route.
    QString Filtro;

    /// Raises for an empty contract.
    void ValidarParametros() const;
    /// Without a filter, the GUID becomes the filter.
    QString Get(qint64 guid = 0);

    enum class TAfterDelete { DropFromOutbox, RemoveIDMongo };
    /// Deletes one row in the cloud.
    bool Delete(const QString& rota, qint64 guid, TAfterDelete after) const;
    /// Whether the API answers at all. It needs no login.
    bool ServConectado() const;

protected:
    /// ValidarParametros, and the gate.
    bool MayServe() const;
    QByteArray Request(const TApiRequest& request) const { return TStoreIdHTTP(FRun).Request(request); }
    /// A GET of the route, with two values as its query.
    QString GetBy(const QString& firstName, const QString& first, const QString& secondName,
                  const QString& second) const;
    /// Answers what the API says of the batch.
    QByteArray PostBatch(const TBatchRoute& route, qint64 count, const QByteArray& body) const;
    /// How many of a batch the API has confirmed.
    void LogConfirmed(qint64 count) const;
    /// Sends up to `quantidade` unsent rows of an entity, and marks those that the API confirms.
    bool PostOutbox(const TOutboxEntity& entity, int quantidade) const;

    const TStationRun& FRun;

private:
    QList<qint64> NextBatch(const TOutboxEntity& entity, int quantidade) const;
    [[noreturn]] void Refuse(const QString& message) const;
};
