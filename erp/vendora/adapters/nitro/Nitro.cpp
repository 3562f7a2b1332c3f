#include "erp/vendora/adapters/nitro/Nitro.h"

#include "erp/vendora/adapters/Push.h"
#include "erp/vendora/adapters/References.h"
#include "erp/vendora/adapters/nitro/Feed.h"
#include "erp/vendora/orders/Mappings.h"
#include "erp/vendora/stock/Batch.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Variants.h"

#include <set>

namespace Nitro {
namespace {

/// Nitro takes its time over a large batch: five minutes, where other shops get one.
constexpr int TimeoutFactor = 5;

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TNitroSession session(row);
    row.Log("Conectado em -> " + row.Url());
    runSteps(session);
}

/// Once a reference has failed, those behind it are read again in every pass. One for the same position that came
/// later must stand, or the two would be written in turn, and the position sent each time.
bool IsReplaced(const TShopSession& session, const TLink& link)
{
    return session
        .FindInteger("select 1 from ECOMMERCEESTOQUE where ECE_ECO = :ECO and ECE_PRO = :PRO and ECE_TAM = :TAM "
                     "and ECE_IDI > :IDI",
                     {{"PRO", link.Produto}, {"TAM", link.Tamanho}, {"IDI", link.Integracao}})
        .has_value();
}

QString ImportaReferenciasNitro(TShopSession& session)
{
    TNitroSession& nitro = TNitroSession::Of(session);
    TNumberedFeed feed(session, "NitroReferencia", TDAOEcommerceEstoque::UltimaInclusaoReferencia(session));
    const GetReferencias answer = nitro.Port.get_referencia(session.Settings.Token, nitro.Company, feed.GetAfter());
    const auto name = [](const referencia& each) { return Format("Referência %d não vinculada", each.id_inclusao); };
    feed.Write<referencia>(answer.referencias.referencia, &referencia::id_inclusao, name, [&](const referencia& each) {
        const std::optional<int> produto = nitro.FindProduct(each.id_produto, each.id_cor);
        const TLink link{produto ? *produto : VarToInt(each.ref_sku), VarToInt(each.tam_posicao), each.id_inclusao};
        if (!IsReplaced(session, link) && !session.RunUnlessBusy([&] { WriteLink(session, link); }))
            throw Exception("A posição está sendo alterada no ERP");
    });
    return {};
}

setestoque StockMessage(const TNitroSession& nitro, const TStockBatch& batch)
{
    const TSettings& settings = nitro.Row.Frame.GetSettings();
    setestoque message{.idEmpresa = nitro.Company, .idFilial = nitro.Settings.Filial};
    for (const TStockPosition& position : batch.Rows) {
        // Nitro takes no stock without a price. Sent as sold out, the position cannot be bought for nothing.
        if (!position.Price)
            nitro.Log(DescribePosition(position) + " não tem preço na pauta: é enviado como esgotado.");
        const TListPrice price = position.Price.value_or(TListPrice());
        message.produto.append({.idProduto = position.Modelo,
                                .idCor = position.Cor,
                                .tamPosicao = position.Tamanho,
                                .estQuant = position.Price ? std::max<qint64>(position.Quantidade, 0) : 0,
                                .preco = FormataValor(settings, price.Preco),
                                .promocao = FormataValor(settings, price.Promocao)});
    }
    return message;
}

/// Nitro names a refused position as it was sent, which may be by the product's code or by its model's.
QList<TStockPosition> RefusedPositions(const TShopSession& session, const TStockBatch& batch, const GetErros& answer)
{
    std::set<std::tuple<qint64, qint64, qint64>> named;
    for (const erro& refusal : answer.erros.erro) {
        if (!refusal.Unreadable.isEmpty())
            session.Log("Recusa ilegível da loja -> " + refusal.Unreadable);
        named.emplace(refusal.produto, refusal.cor, refusal.tamanho);
    }
    QList<TStockPosition> refused = batch.Rows;
    refused.removeIf([&](const TStockPosition& sent) {
        return !named.contains({sent.Modelo, sent.Cor, sent.Tamanho});
    });
    return refused;
}

QString EnviaEstoqueLote(TShopSession& session, const TStockBatch& batch)
{
    TNitroSession& nitro = TNitroSession::Of(session);
    GetErros answer;
    try {
        answer = nitro.Port.set_estoque(session.Settings.Token, {{StockMessage(nitro, batch)}});
    } catch (const ENetError&) {
        session.Log(
            Format("mSetEstoque.idEmpresa --> %d mSetEstoque.idFilial --> %d", nitro.Company, nitro.Settings.Filial));
        throw;
    }
    ConfirmBatch(session, batch, RefusedPositions(session, batch, answer));
    session.Log("Atualizacao estoque concluida!");
    return "Atualizacao estoque/valor concluida!";
}

TShopStep OrderStep(QString (*run)(TShopSession&))
{
    return {.Run = run, .LogError = "Erro na importacao do pedido ->", .MailError = "Erro na importacao do pedido -> "};
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::NitroStore,
    .PointOfSale = {{.Run = ImportaReferenciasNitro,
                     .LogStart = "Iniciando leitura da importacao referencias.",
                     .LogError = "Erro na importacao do e-commerce estoque.",
                     .MailError = "Erro na importacao do e-commerce estoque -> "},
                    OrderStep(AjustaNumeroPedidoNitro),
                    OrderStep(ImportaPedidosNitro),
                    {.Run = AtualizaPedidosNitro,
                     .LogStart = "Iniciando leitura da atualizacao do status.",
                     .LogError = "Erro na atualizacao do status. ",
                     .MailError = "Erro na atualizacao do status -> "},
                    BatchStep([](TShopSession& session) { return AtualizaEstoqueLote(session, EnviaEstoqueLote); })},
    .Open = Open,
    .OneSilenceEndsRun = true,
};

TNitroSession::TNitroSession(const TIntegrationRow& row)
    : TShopSession(row),
      Port({.Host = row.Frame.GetSettings().Get(Setting::NitroHost), .Url = row.Url()},
           {.Timeout = TimeoutFactor * Options.ShopTimeout, .IsCancelled = Http.Options.IsCancelled}),
      Company(row["ECO_CEP"].AsInt64())
{
    Secrets << Settings.Token.toUtf8();
}

std::optional<int> TNitroSession::FindProduct(qint64 modelo, qint64 cor) const
{
    return FindInteger(
        "select PRO_COD from PRODUTO where PRO_MDL = cast(:MDL as bigint) and PRO_COR = cast(:COR as bigint)",
        {{"MDL", modelo}, {"COR", cor}});
}

} // namespace Nitro
