#include "erp/vendora/adapters/nuvende/Nuvende.h"

#include "erp/vendora/adapters/OnlineStock.h"
#include "erp/vendora/adapters/nuvende/Token.h"
#include "erp/vendora/stock/Bundle.h"

namespace Nuvende {
namespace {

const QString StockSent = "Atualização de Estoque e Valor concluída com sucesso.";
const TOrderSource Orders{.ListPage = ListagemPedido, .Fetch = Pedido};

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TShopSession session(row);
    session.Http.Headers = JsonClientHeaders();
    // Without a token the shop refuses, but the steps that don't ask it still run.
    QString token;
    row.Frame.GetLog().Attempt([&] { token = TArqIni::GetToken(); });
    session.Http.Headers.Add("Authorization", token.toUtf8());
    session.Secrets << token.toUtf8();
    runSteps(session);
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::Nuvende,
    .Begin = "Inicio Importacao Nuvende",
    .End = "Fim Importacao Loja Nuvende",
    .Garment = {StatusStep(TNuvendeAtualizacao::AtualizaStatus, " NuvendeAtualizacao", "Nuvende"),
                ImportStep(TNuvendeAtualizacao::ImportaPedidos, "NuvendeAtualizacao", "Nuvende"),
                StockStep(TNuvendeAtualizacao::AtualizaEcommerce, "NuvendeAtualizacao", StockSent,
                          "Erro na atualizacao estoque valor Nuvende -> ")},
    .PointOfSale = {ReferenceStep(TNuvendeAtualizacao::ImportaReferencias, "NuvendeAtualizacao",
                                  "Inicio Importacao Referencias Nuvende"),
                    {ManutencaoEcommerceAzure}},
    .Open = Open,
};

QString TNuvendeAtualizacao::AtualizaStatus(TShopSession& session)
{
    return UpdateOrderStatus(session, Orders);
}

QString TNuvendeAtualizacao::ImportaPedidos(TShopSession& session)
{
    return ImportOrders(session, Orders);
}

QString TNuvendeAtualizacao::AtualizaEcommerce(TShopSession& session)
{
    ImportaEstoqueOnline(session);
    TStockPush push(session, {.SecondList = true});
    if (push.IsEmpty())
        return StockSent;
    const QString result = push.SendEach(std::bind_front(AtualizaEstoqueValor, std::ref(session))).value_or(StockSent);
    session.LogEcommerce.Log(result);
    return result;
}

QString TNuvendeAtualizacao::ImportaReferencias(TShopSession& session)
{
    return ImportReferences(session, std::bind_front(ListagemProdutos, std::ref(session)));
}

} // namespace Nuvende
