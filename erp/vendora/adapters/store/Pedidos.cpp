#include "erp/vendora/adapters/store/Pedidos.h"

#include "erp/foundation/Textos.h"
#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/Silence.h"
#include "erp/vendora/adapters/store/Feedback.h"
#include "erp/vendora/adapters/store/Rules.h"
#include "erp/vendora/adapters/store/Store.h"
#include "erp/vendora/adapters/store/Usuarios.h"
#include "erp/vendora/orders/Cliente.h"
#include "platform/rtl/Format.h"

namespace Store {
namespace {

TVOPedido ToOrder(const TStoreSession& store, const TPedidos& order)
{
    const QDate day = order.pedidosOcorrencias.value(0).dataHora.date();
    TVOPedido pedido{.Integracao = order.codigo,
                     .Emissao = day.isValid() ? day : store.Today(),
                     .Total = FormataValorStr(order.total),
                     .Cliente = order.usuarioDestino ? ToCliente(store, *order.usuarioDestino) : TVOCliente(),
                     .DocumentoOrigem =
                         order.usuarioOrigem ? SomenteNumeros(order.usuarioOrigem->inscricao) : QString(),
                     .Filial = order.filial,
                     .FilialEntrega = order.filialEntrega,
                     .PreVenda = order.prevenda};
    if (order.vendedor)
        pedido.Vendedor.Codigo = order.vendedor->usuarioCodigoLantix;
    pedido.Observacao =
        store.Settings.isMatriz() ? Format("%s, Pedido Nro: %d", pedido.Cliente.Nome, order.codigo) : order.guia;
    for (const TPedidosItens& item : order.pedidosItens) {
        pedido.Items.append({.ProdutoComposto = QString::number(item.produtoCodigoLantix),
                             .Integracao = item.codigo,
                             .Quantidade = item.quantidadeAtendida,
                             .Valor = FormataValorStr(item.valorUnitario),
                             .Solicitada = item.quantidade,
                             .ProdutoErp = item.produtoCodigoLantix,
                             .TamanhoErp = item.tamanhoPosicao});
    }
    return pedido;
}

/// The statuses in which orders are imported, as "1,3,5".
QString BuscaStatusPedidoStore(TStoreSession& store)
{
    const THttpResponse response =
        store.Get("/pedidos/status", {"{", R"("statusPedido": {)", R"("importacao": true)", "}", "}"});
    QStringList codes;
    for (const TStatusPedidoItens& status : ReadAnswer<TStoreStatusPedido>(response).statusPedido)
        codes << QString::number(status.codigo);
    return codes.join(',');
}

QList<TPedidos> ListOrders(TStoreSession& store, const QString& statuses)
{
    const THttpResponse response = store.Get(
        "/pedidos", {"{", Format(R"("filial": %d,)", store.Settings.Filial), R"("status": [)" + statuses + ']', "}"});
    QList<TPedidos> orders = ReadAnswer<TStorePedidos>(response).pedidos;
    store.Trace(TOrderEvent::Listed, QString::number(orders.size()));
    return orders;
}

/// One import of one brand.
class TStoreImport {
public:
    explicit TStoreImport(TStoreSession& store) : FStore(store), FStatuses(store), FSilence(store) {}

    void Run(const QList<TPedidos>& orders)
    {
        if (!orders.isEmpty())
            FStore.Trace(TOrderEvent::Beginning);
        for (const TPedidos& order : orders)
            AttemptOrder(FStore, Format("Pedido %d não importado", order.codigo), [&] { Import(order); });
    }

private:
    void Import(const TPedidos& order)
    {
        if (order.codigo == 0)
            throw EConvertError("O pedido não tem número");
        const bool isKnown = !TControllerPedido::importados(FStore, order.codigo, order.codigo).isEmpty();
        if (!FStore.Settings.isMatriz())
            GravaPedido(order, isKnown);
        else if (!isKnown && order.marca == FStore.Marca.id)
            ImportaPedidoMatriz(ToOrder(FStore, order));
    }

    void ImportaPedidoMatriz(const TVOPedido& pedido)
    {
        // The store is asked about a new buyer first: no transaction may wait for its answer.
        QList<TVOCliente> buyers;
        if (!TDAOCliente::BuscaColaborador(FStore, pedido.Cliente))
            buyers = FSilence.Ask([&] { return AskForBuyer(FStore, pedido.Cliente.Documento); });
        SaveOrder(FStore, FStatuses, TStoreRules(buyers), pedido);
    }

    void GravaPedido(const TPedidos& order, bool isKnown)
    {
        if (isKnown)
            Confirm(order.codigo, StatusImportedBefore);
        else if (order.pedidosItens.isEmpty())
            FStore.Log(Format("Pedido %d não importado -> Pedido sem itens", order.codigo));
        else if (SaveOrder(FStore, FStatuses, TStoreRules(), ToOrder(FStore, order)))
            Confirm(order.codigo, StatusImported);
    }

    /// The order is committed by now. If this fails, the next step sends the order's status anyway.
    void Confirm(int codigo, int status)
    {
        if (FStoreIsSilent)
            return;
        try {
            AtualizaStatusPedido(FStore, {{codigo, status}});
        } catch (const ENetError& failure) {
            FStoreIsSilent = IsSilence(failure);
            FStore.Log(Format("Pedido %d não confirmado -> ", codigo) +
                       DescribeFailure(FStore, failure, TRefusalLayout::Aligned, StatusOperation));
        }
    }

    TStoreSession& FStore;
    const TDAOPedidoStatus FStatuses;
    TSilenceRule FSilence;
    /// Each further confirmation would cost a time-out.
    bool FStoreIsSilent = false;
};

} // namespace

QString TStoreAtualizacao::ImportaPedidosStore(TShopSession& session, TOrders use)
{
    TStoreSession& store = TStoreSession::LoggedIn(session);
    if (store.Settings.isMatriz())
        store.OrderTexts = WithUsualTexts({{TOrderEvent::Beginning, {"Iniciando importação de pedidos da matriz"}}});

    QString statuses;
    try {
        statuses = BuscaStatusPedidoStore(store);
    } catch (const Exception& failure) {
        return DescribeFailure(store, failure, TRefusalLayout::AlignedFlush);
    }
    try {
        const QList<TPedidos> orders = ListOrders(store, statuses);
        if (use == TOrders::Write)
            TStoreImport(store).Run(orders);
    } catch (const Exception& failure) {
        store.Trace(TOrderEvent::Interrupted);
        return DescribeFailure(store, failure, TRefusalLayout::Compact, ImportOperation);
    }
    return PedidosStoreImportados;
}

} // namespace Store
