#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/nitro/Session.h"
#include "erp/vendora/orders/Feedback.h"
#include "erp/vendora/orders/Pedido.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Variants.h"

namespace Nitro {
namespace {

constexpr qint64 AnyStatus = 0;
constexpr qint64 Finalized = 2;

/// The finalization number before an order that could not be written. Later orders lift the highest number in the
/// ERP above it, so it is kept apart: in a file, because the service is restarted every half hour.
class TRetryMark {
public:
    explicit TRetryMark(const TShopSession& session)
        : FFileName(session.Row.Frame.GetSettings().GetHome() +
                    Format("NitroPendente_%s_%d_%d.txt",
                           QString(session.Row.Estacao.Contrato.toUtf8().toPercentEncoding()), session.Settings.Filial,
                           session.Settings.ID))
    {
        // An unreadable content counts as 0, which asks for everything again.
        if (QFile::exists(FFileName))
            FNumber = ReadFileBytes(FFileName).trimmed().toLongLong();
    }

    qint64 LowerOf(qint64 number) const { return std::min(number, FNumber.value_or(number)); }

    void Set(std::optional<qint64> number)
    {
        if (number == FNumber)
            return;
        if (number)
            WriteFileBytes(FFileName, QByteArray::number(*number));
        else if (QFile file(FFileName); !file.remove())
            throw EStreamError("Cannot remove " + FFileName + ": " + file.errorString());
        FNumber = number;
    }

private:
    QString FFileName;
    std::optional<qint64> FNumber;
};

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

void WriteOrder(const TNitroSession& nitro, const getpedido& order)
{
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
                                             {"PED_FUN", order.vendedor}});
    nitro.Log(Format("Atualizando o pedido -> %d", codigo));
    for (const getitemped& item : order.itens.item) {
        const std::optional<int> produto = nitro.FindProduct(item.cod, item.cor);
        if (!produto) {
            nitro.Log(Format("Pedido %d: Item sem produto no ERP: %d (modelo %d, cor %d)", order.cod, item.id, item.cod,
                             item.cor));
            continue;
        }
        const TVOPedidoItem sold{
            .Integracao = item.id, .Quantidade = VarToInt(item.qtd), .Valor = ReadAmount(item.vlunit.DecimalString)};
        TDAOPedido::InsertBranchItem(nitro, codigo, {sold, *produto, 0, VarToInt(item.tam)});
    }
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
    TRetryMark retry(session);
    const qint64 highest =
        session.Open("select max(PED_IDF) from PEDIDO where PED_ECO = :ECO").Row(0).Field(0).AsInt64();
    QList<getpedido> orders = GetOrders(nitro, retry.LowerOf(highest), Finalized);
    // In this order, wherever the step ends, no order lies below one that was written.
    std::ranges::stable_sort(orders, {}, &getpedido::ped_idf);

    std::optional<qint64> beforeFirstFailure;
    for (const getpedido& order : orders) {
        const auto write = [&] {
            TControllerPedido::gravarUmaVez(session, order.id, [&] { WriteOrder(nitro, order); });
        };
        if (!AttemptOrder(session, Format("Pedido %d não importado", order.cod), write) && !beforeFirstFailure) {
            beforeFirstFailure = std::max<qint64>(order.ped_idf - 1, 0);
            retry.Set(beforeFirstFailure);
        }
    }
    retry.Set(beforeFirstFailure);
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
