#include "erp/services/tallyrun/MethodTable.h"

#include "erp/services/tallyrun/Ambiente.h"
#include "erp/services/tallyrun/MovimentoCloud.h"
#include "platform/net/HttpClient.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

/// The end of a select over an entity's unsent rows. All entities share the outbox.
QString Unsent(const TOutboxEntity& entity, const QString& joins, const QString& range)
{
    return Format("from MOVIMENTOCLOUD inner join %s on %s = MVC_GUID %s where MVC_IDMG is null and %s and %s "
                  "order by MVC_GUID",
                  entity.Table, entity.GuidColumn, joins, entity.Condition, range);
}

} // namespace

void TMethodTable::ValidarParametros() const
{
    if (Trim(FRun.Contrato).isEmpty())
        Refuse("Contrato não informado. Favor informar o contrato!");
}

bool TMethodTable::MayServe() const
{
    ValidarParametros();
    return TLibAcessTorvaleAPI(FRun.Frame.GetSettings()).CanAcessMongo(FRun.Contrato);
}

void TMethodTable::Refuse(const QString& message) const
{
    FRun.Log(message);
    throw Exception(message);
}

QString TMethodTable::Get(qint64 guid)
{
    ValidarParametros();
    if (Rota.isEmpty())
        Refuse("Rota não definida. Favor informar a Rota!");
    if (Filtro.isEmpty() && guid != 0)
        Filtro = QString::number(guid);
    return QString::fromUtf8(Request({"GET", '/' + Rota + '/' + Filtro, ReadFailure}));
}

QString TMethodTable::GetBy(const QString& firstName, const QString& first, const QString& secondName,
                            const QString& second) const
{
    ValidarParametros();
    const auto encoded = [](const QString& value) { return QString::fromLatin1(value.toUtf8().toPercentEncoding()); };
    return QString::fromUtf8(
        Request({"GET", Format("/%s/?%s=%s&%s=%s", Rota, firstName, encoded(first), secondName, encoded(second)),
                 ReadFailure}));
}

bool TMethodTable::Delete(const QString& rota, qint64 guid, TAfterDelete after) const
{
    if (!MayServe())
        return false;
    Request({"DELETE", Format("/%s/%d", rota, guid), "Erro ao deletar!"});
    const TUpdateMovimentoCloud outbox(FRun);
    after == TAfterDelete::RemoveIDMongo ? outbox.UpdateRemoveIDMongo(guid) : outbox.Delete(guid);
    return true;
}

bool TMethodTable::ServConectado() const
{
    return FRun.Frame.GetLog().Attempt([this] {
        THttpClient({.Timeout = FRun.Options.ApiTimeout})
            .Execute({"GET", TLibAcessTorvaleAPI(FRun.Frame.GetSettings()).CanAcess().url + '/'});
    });
}

QByteArray TMethodTable::PostBatch(const TBatchRoute& route, qint64 count, const QByteArray& body) const
{
    FRun.Log(Format("%s - Transmitindo: %d", route.Label, count));
    return Request({"POST", QString::fromLatin1('/' + route.Rota + '/'), route.Operation, body});
}

void TMethodTable::LogConfirmed(qint64 count) const
{
    FRun.Log(Format("Transmitido.. confirmados: %d", count));
}

bool TMethodTable::PostOutbox(const TOutboxEntity& entity, int quantidade) const
{
    if (!MayServe())
        return false;
    // The outbox rows are chosen first: a limit on the joined rows would cut between the cheques of one receivable.
    const QList<qint64> guids = NextBatch(entity, quantidade);
    if (guids.isEmpty())
        return true;
    const TFirebirdRows rows = FRun.Conexao.Open(
        "select " + entity.Columns + ' ' + Unsent(entity, entity.Joins, "MVC_GUID between :LOWEST and :HIGHEST"),
        {{"LOWEST", guids.first()}, {"HIGHEST", guids.last()}});
    if (rows.IsEmpty())
        return true;

    TUpdateMovimentoCloud outbox(FRun);
    outbox.AtualizaColaborador = entity.AtualizaColaborador;
    LogConfirmed(outbox.Update(PostBatch(entity.Route, rows.GetRecordCount(), entity.Body(rows))));
    return true;
}

/// Batches go round the outbox, so that rows which the API never accepts do not block those behind them.
QList<qint64> TMethodTable::NextBatch(const TOutboxEntity& entity, int quantidade) const
{
    const auto choose = [&](const QString& range, const TFirebirdParams& params) {
        QList<qint64> guids;
        for (const TFirebirdRow row :
             FRun.Conexao.Open(Format("select first %d MVC_GUID ", quantidade) + Unsent(entity, {}, range), params))
            guids << row.Field(0).AsInt64();
        return guids;
    };
    QHash<QString, qint64>& positions = FRun.Memory.Positions;
    QList<qint64> guids;
    if (positions.contains(entity.Table))
        guids = choose("MVC_GUID > :BEHIND", {{"BEHIND", positions.take(entity.Table)}});
    if (guids.isEmpty())
        guids = choose("1 = 1", {});
    if (!guids.isEmpty() && guids.size() == quantidade)
        positions.insert(entity.Table, guids.last());
    return guids;
}
