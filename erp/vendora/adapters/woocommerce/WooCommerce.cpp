#include "erp/vendora/adapters/woocommerce/WooCommerce.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/OnlineStock.h"
#include "erp/vendora/stock/Bundle.h"
#include "platform/rtl/Text.h"

namespace WooCommerce {
namespace {

const QString StockSent = "OK";
const TOrderSource Orders{.ListPage = ListagemPedido, .Fetch = Pedido, .ListsByCreation = true};

/// The token is the consumer key followed by the secret, which begins with "cs_".
TCredentials SplitToken(const QString& token)
{
    const qsizetype secret = std::max<qsizetype>(token.indexOf("cs_"), 0);
    return {token.first(secret), Trim(token.sliced(secret))};
}

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TShopSession session(row);
    session.Http.Headers = JsonClientHeaders("application/json;charset=UTF-8");
    const TCredentials credentials = SplitToken(session.Settings.Token);
    session.Http.BasicAuthentication = credentials;
    const QByteArray key = credentials.UserName.toUtf8();
    const QByteArray secret = credentials.Password.toUtf8();
    session.Secrets = {(key + ':' + secret).toBase64(), key, secret};
    runSteps(session);
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::WooCommerce,
    .Begin = "Inicio Importacao WooCommerce",
    .End = "Fim Importacao WooCommerce",
    .Garment = {StatusStep(TWooCommerceAtualizacao::AtualizaStatus, "WooCommerceAtualizacao", "WooCommerce"),
                ImportStep(TWooCommerceAtualizacao::ImportaPedidos, "WooCommerceAtualizacao", "WooCommerce"),
                StockStep(TWooCommerceAtualizacao::AtualizaEcommerce, "WooCommerceAtualizacao", StockSent,
                          "Erro na Atualizacao Estoque valor WooCommerce -> ")},
    .PointOfSale = {ReferenceStep(TWooCommerceAtualizacao::ImportaReferencias, "WooCommerce",
                                  "Inicio Importacao WooCommerce"),
                    {ManutencaoEcommerceAzure}},
    .Open = Open,
};

QString TWooCommerceAtualizacao::AtualizaStatus(TShopSession& session)
{
    return UpdateOrderStatus(session, Orders);
}

QString TWooCommerceAtualizacao::ImportaPedidos(TShopSession& session)
{
    return ImportOrders(session, Orders);
}

QString TWooCommerceAtualizacao::AtualizaEcommerce(TShopSession& session)
{
    ImportaEstoqueOnline(session);
    TStockPush push(session, {.Ids = TNeededIds::OfSizeAndProduct});
    return push.SendEach(std::bind_front(AtualizaEstoqueValor, std::ref(session))).value_or(StockSent);
}

QString TWooCommerceAtualizacao::ImportaReferencias(TShopSession& session)
{
    TSilenceRule silence(session);
    return ImportReferences(session, std::bind_front(ListagemProdutos, std::ref(session), std::ref(silence)));
}

} // namespace WooCommerce
