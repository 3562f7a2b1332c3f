#include "erp/vendora/adapters/lojaintegrada/LojaIntegrada.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/stock/Batch.h"

namespace LojaIntegrada {
namespace {

const QString StockSent = "OK";
const TOrderSource Orders{.ListPage = ListagemPedido, .Fetch = Pedido};

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TShopSession session(row);
    session.Http.Headers = JsonClientHeaders();
    session.Http.Headers.Add("Authorization", session.Settings.Token.toUtf8());
    session.Secrets << session.Settings.Token.toUtf8();
    runSteps(session);
}

/// Only the head office feeds this shop. At the point of sale the mark stays, and the log tells of what is due.
QString AtualizaEstoquePDV(TShopSession& session)
{
    return AtualizaEstoqueLote(session, [](TShopSession&, const TStockBatch&) {
        return QString("A Loja Integrada não recebe estoque do PDV: nada foi enviado.");
    });
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::LojaIntegrada,
    .Begin = "Inicio Importacao Loja Integrada",
    .End = "Fim Importacao Loja Integrada",
    .Garment = {StatusStep(TLjIntegradaAtualizacao::AtualizaStatus, "LjIntegradaAtualizacao", "Loja Integrada"),
                ImportStep(TLjIntegradaAtualizacao::ImportaPedidos, "LjIntegradaAtualizacao", "Loja Integrada"),
                StockStep(TLjIntegradaAtualizacao::AtualizaEcommerce, "LjIntegradaAtualizacao", StockSent,
                          "Erro na Atualizacao Estoque valor Loja Integrada -> ")},
    .PointOfSale = {BatchStep(AtualizaEstoquePDV)},
    .Open = Open,
};

QString TLjIntegradaAtualizacao::AtualizaStatus(TShopSession& session)
{
    return UpdateOrderStatus(session, Orders);
}

QString TLjIntegradaAtualizacao::ImportaPedidos(TShopSession& session)
{
    return ImportOrders(session, Orders);
}

QString TLjIntegradaAtualizacao::AtualizaEcommerce(TShopSession& session)
{
    TStockPush push(session, {.OnlyKindsSwitchedOn = true});
    push.OnMarked = [&](const TStockPosition& position) {
        session.LogEcommerce.Log(DescribePosition(position) + " foi atualizado no ECOMMERCEESTOQUE.");
    };
    return push.SendEach(std::bind_front(AtualizaEstoqueValor, std::ref(session))).value_or(StockSent);
}

} // namespace LojaIntegrada
