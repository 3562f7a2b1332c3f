#include "erp/vendora/adapters/store/Feedback.h"

#include "erp/foundation/Textos.h"
#include "erp/vendora/adapters/store/Store.h"
#include "erp/vendora/orders/Feedback.h"

namespace Store {
namespace {

struct TStoreManutencaoStatusPedido {
    QList<TManutencaoStatusPedidoItens> manutencaoStatusPedido;

    JSON_MESSAGE(manutencaoStatusPedido)
};

struct TQuantidadeAtendidaPedidosItens {
    qint64 codigo = 0, quantidadeAtendida = 0;

    JSON_MESSAGE(codigo, quantidadeAtendida)
};

struct TQuantidadeAtendidaPedidos {
    qint64 codigo = 0;
    QList<TQuantidadeAtendidaPedidosItens> quantidadeAtendidaPedidosItens = {};

    JSON_MESSAGE(codigo, quantidadeAtendidaPedidosItens)
};

struct TStoreQuantidadeAtendida {
    QList<TQuantidadeAtendidaPedidos> quantidadeAtendidaPedidos;

    JSON_MESSAGE(quantidadeAtendidaPedidos)
};

const QString QuantityOperation = "Erro na atualização da quantidade atendida!\r";

void SendStatuses(TStoreSession& store, const QList<TOrderChange>& changes)
{
    QList<TManutencaoStatusPedidoItens> statuses;
    for (const TOrderChange& order : changes)
        statuses.append({order.Integracao, order.Status});
    AtualizaStatusPedido(store, statuses);
}

/// Answers the orders that the store names in its reply.
QList<TQuantidadeAtendidaPedidos> SendQuantities(TStoreSession& store, const QList<TOrderChange>& changes)
{
    TStoreQuantidadeAtendida body;
    for (const TOrderChange& order : changes) {
        TQuantidadeAtendidaPedidos entry{order.Integracao};
        for (const TItemChange& item : order.Items) {
            if (item.Integracao > 0)
                entry.quantidadeAtendidaPedidosItens.append({item.Integracao, item.Fulfilled});
        }
        if (store.Settings.isMatriz() || !entry.quantidadeAtendidaPedidosItens.isEmpty())
            body.quantidadeAtendidaPedidos << entry;
    }
    if (body.quantidadeAtendidaPedidos.isEmpty())
        return {};
    return ReadAnswer<TStoreQuantidadeAtendida>(store.Put(store.Url.url + "/pedidos/itens", BodyOf(body)))
        .quantidadeAtendidaPedidos;
}

/// The mark goes no further than the order with the lowest number that the store has named.
void MoveMark(const TStoreSession& store, const TOrderChanges& changes, const QList<TQuantidadeAtendidaPedidos>& named)
{
    qint64 numero = changes.Rows.last().Integracao;
    for (const TQuantidadeAtendidaPedidos& order : named)
        numero = std::min(numero, order.codigo);
    if (const auto last = std::ranges::find(changes.Rows, numero, &TOrderChange::Integracao);
        last != changes.Rows.end())
        ConfirmOrderChanges(store, changes, *last);
}

} // namespace

void AtualizaStatusPedido(TStoreSession& store, const QList<TManutencaoStatusPedidoItens>& statuses)
{
    store.Put(URLEncode(store.Url.url + "/pedidos/status"), BodyOf(TStoreManutencaoStatusPedido{statuses}));
}

QString TStoreAtualizacao::AtualizaPedidosStore(TShopSession& session)
{
    TStoreSession& store = TStoreSession::LoggedIn(session);
    QString operation = QuantityOperation;
    try {
        const TOrderChanges changes = ReadOrderChanges(store);
        if (!changes.Rows.isEmpty()) {
            operation = StatusOperation;
            SendStatuses(store, changes.Rows);
            operation = QuantityOperation;
            MoveMark(store, changes, SendQuantities(store, changes.Rows));
        }
    } catch (const Exception& failure) {
        return DescribeFailure(store, failure, TRefusalLayout::Aligned, operation);
    }
    return "Ok";
}

} // namespace Store
