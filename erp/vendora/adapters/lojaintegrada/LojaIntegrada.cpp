#include "erp/vendora/adapters/lojaintegrada/LojaIntegrada.h"

#include "erp/vendora/adapters/Endpoint.h"

namespace LojaIntegrada {
namespace {

const TOrderSource Orders{.ListPage = ListagemPedido, .Fetch = Pedido};

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TShopSession session(row);
    session.Http.Headers = JsonClientHeaders();
    session.Http.Headers.Add("Authorization", session.Settings.Token.toUtf8());
    runSteps(session);
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::LojaIntegrada,
    .Begin = "Inicio Importacao Loja Integrada",
    .End = "Fim Importacao Loja Integrada",
    .Garment = {StatusStep(TLjIntegradaAtualizacao::AtualizaStatus, "LjIntegradaAtualizacao", "Loja Integrada"),
                ImportStep(TLjIntegradaAtualizacao::ImportaPedidos, "LjIntegradaAtualizacao", "Loja Integrada")},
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

} // namespace LojaIntegrada
