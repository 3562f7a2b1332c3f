#include "erp/vendora/adapters/nitro/Feed.h"
#include "erp/vendora/orders/Feedback.h"
#include "erp/vendora/orders/Pedido.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Variants.h"

namespace Nitro {
namespace {

constexpr qint64 AnyStatus = 0;
constexpr qint64 Finalized = 2;

QList<getpedido> GetOrders(TNitroSession& nitro, qint64 after, qint64 status)
{
    nitro.Log("Iniciando leitura da importacao do pedido.");
    try {
        return nitro.Port
            .get_pedido(nitro.Settings.Token, nitro.Company, nitro.Settings.Filial, after, 0, {}, {}, status)
            .pedidos.pedido;
    } catch (const ESoapFault& fault) {
        if (!fault.Message().contains("Nenhum pedido encontrado para filtros informado"))
            throw;
        return {};
    }
}

TFoundItems FindItems(const TNitroSession& nitro, const getpedido& order)
{
    TFoundItems found;
    for (const getitemped& item : order.itens.item) {
        const TVOPedidoItem sold{.ProdutoComposto = Format("modelo %d, cor %d", item.cod, item.cor),
                                 .Integracao = item.id,
                                 .Quantidade = VarToInt(item.qtd),
                                 .Valor = ReadAmount(item.vlunit.DecimalString)};
        if (const std::optional<int> produto = nitro.FindProduct(item.cod, item.cor))
            found.Lines.append({sold, *produto, 0, VarToInt(item.tam)});
        else
            found.Unknown << sold;
    }
    return found;
}

/// Answers what the order's observation says of items that the ERP lacks.
QString WriteOrder(const TNitroSession& nitro, const getpedido& order)
{
    const TFoundItems items = FindItems(nitro, order);
    const QString leftOut = items.Unknown.isEmpty() ? QString() : items.DescribeUnknown();
    const int codigo =
        TDAOPedido::InsertBranchHead(nitro, {{"PED_DTE", order.data},
                                             {"PED_IDE", order.id},
                                             {"PED_NRO", QString::number(order.cod)},
                                             {"PED_STS", QString::number(order.status)},
                                             {"PED_TPC", order.clitip},
                                             {"PED_INC", order.cliinf},
                                             {"PED_NOM", order.clinome.left(50)},
                                             {"PED_TOT", QVariant::fromValue(ReadAmount(order.vltot.DecimalString))},
                                             {"PED_IDF", order.ped_idf},
                                             {"PED_FUN", order.vendedor},
                                             {"PED_OBS", leftOut.isEmpty() ? QVariant() : leftOut}});
    nitro.Log(Format("Atualizando o pedido -> %d", codigo));
    for (const TOrderLine& line : items.Lines)
        TDAOPedido::InsertBranchItem(nitro, codigo, line);
    return leftOut;
}

setPedidos StatusMessage(const QList<TOrderChange>& changes)
{
    QList<setpedido> orders;
    for (const TOrderChange& order : changes) {
        orders.append({.id = order.Integracao, .status = order.Status});
        for (const TItemChange& item : order.Items)
            orders.last().itens.item.append({.id = item.Integracao, .qtd = item.Fulfilled});
    }
    return {{orders}};
}

} // namespace

// Orders were once stored under a provisional number with a dash.
QString AjustaNumeroPedidoNitro(TShopSession& session)
{
    if (!session.FindInteger("select first 1 PED_COD from PEDIDO where PED_ECO = :ECO and PED_NRO like '%-%'"))
        return {};
    for (const getpedido& order : GetOrders(TNitroSession::Of(session), 0, AnyStatus)) {
        // Only where it differs: a written order is stamped, and its status would be sent again in every pass.
        AttemptOrder(session, Format("Número do pedido %d não ajustado", order.cod), [&] {
            RequireReadable(order);
            session.ExecSQL("update PEDIDO set PED_NRO = :NRO where PED_ECO = :ECO and PED_IDE = :IDE and PED_NRO is "
                            "distinct from :NRO",
                            {{"NRO", QString::number(order.cod)}, {"IDE", order.id}});
        });
    }
    return {};
}

QString ImportaPedidosNitro(TShopSession& session)
{
    TNitroSession& nitro = TNitroSession::Of(session);
    const qint64 highest =
        session.Open("select max(PED_IDF) from PEDIDO where PED_ECO = :ECO").Row(0).Field(0).AsInt64();
    TNumberedFeed feed(session, "NitroPendente", highest);
    const auto name = [](const getpedido& order) { return Format("Pedido %d não importado", order.cod); };
    feed.Write<getpedido>(
        GetOrders(nitro, feed.GetAfter(), Finalized), &getpedido::ped_idf, name, [&](const getpedido& order) {
            QString leftOut;
            TControllerPedido::gravarUmaVez(session, order.id, [&] { leftOut = WriteOrder(nitro, order); });
            if (!leftOut.isEmpty())
                session.Report(Format("Pedido %d: %s", order.cod, leftOut));
        });
    return "Nitro OK!";
}

QString AtualizaPedidosNitro(TShopSession& session)
{
    const TOrderChanges changes = ReadOrderChanges(session);
    if (changes.Rows.isEmpty())
        return {};
    if (!TNitroSession::Of(session).Port.set_pedido(session.Settings.Token, StatusMessage(changes.Rows)))
        session.Log("A Nitro não confirmou o status dos pedidos.");
    ConfirmOrderChanges(session, changes, changes.Rows.last());
    return {};
}

} // namespace Nitro
