#include "erp/foundation/Textos.h"
#include "erp/vendora/adapters/Push.h"
#include "erp/vendora/adapters/References.h"
#include "erp/vendora/adapters/store/Session.h"
#include "erp/vendora/adapters/store/Store.h"
#include "platform/rtl/Format.h"

namespace Store {
namespace {

struct TStoreProdutosAtualizarEstoqueItens {
    int cor = 0;
    qint64 estoque = 0;
    int estoqueTotal = 0, filial = 0, produto = 0, tamanhoPosicao = 0;

    JSON_MESSAGE(cor, estoque, estoqueTotal, filial, produto, tamanhoPosicao)
};

struct TStoreProdutosAtualizarEstoque {
    QList<TStoreProdutosAtualizarEstoqueItens> produtosAtualizarEstoque;

    JSON_MESSAGE(produtosAtualizarEstoque)
};

struct TStoreProdutosAtualizarValorItens {
    int cor = 0, filial = 0, produto = 0, tamanhoPosicao = 0;
    QString valor, valorPromocional;

    JSON_MESSAGE(cor, filial, produto, tamanhoPosicao, valor, valorPromocional)
};

struct TStoreProdutosAtualizarValor {
    QList<TStoreProdutosAtualizarValorItens> produtosAtualizarValor;

    JSON_MESSAGE(produtosAtualizarValor)
};

struct TProdutosVariacaoFiliaisItens {
    int produtoCodigoLantix = 0, tamanhoPosicao = 0;
    qint64 codigoControleIntegracao = 0;

    JSON_MESSAGE(produtoCodigoLantix, tamanhoPosicao, codigoControleIntegracao)
};

struct TStoreProdutosVariacaoFiliais {
    QList<TProdutosVariacaoFiliaisItens> produtosVariacaoFiliais;

    JSON_MESSAGE(produtosVariacaoFiliais)
};

void SendPositions(TStoreSession& store, const QList<TStockPosition>& positions)
{
    const TSettings& settings = store.Row.Frame.GetSettings();
    TStoreProdutosAtualizarEstoque stock;
    TStoreProdutosAtualizarValor prices;
    for (const TStockPosition& each : positions) {
        stock.produtosAtualizarEstoque.append({.cor = each.Cor,
                                               .estoque = std::max<qint64>(each.Quantidade, 0),
                                               .filial = each.Propriedade,
                                               .produto = each.Modelo,
                                               .tamanhoPosicao = each.Tamanho});
        if (!PriceToSend(store, each))
            continue;
        prices.produtosAtualizarValor.append({.cor = each.Cor,
                                              .filial = each.Propriedade,
                                              .produto = each.Modelo,
                                              .tamanhoPosicao = each.Tamanho,
                                              .valor = FormataValor(settings, each.Price->Preco),
                                              .valorPromocional = FormataValor(settings, each.Price->Promocao)});
    }
    store.Put(URLEncode(store.Url.url + "/produtos/estoque"), BodyOf(stock));
    if (!prices.produtosAtualizarValor.isEmpty())
        store.Put(URLEncode(store.Url.url + "/produtos/valor"), BodyOf(prices));
}

/// The store takes all positions at once; `markSent` runs when it has them.
QString AtualizaEstoqueValor(TShopSession& session, const QList<TStockPosition>& positions,
                             const std::function<void()>& markSent)
{
    TStoreSession& store = TStoreSession::LoggedIn(session);
    try {
        SendPositions(store, positions);
        markSent();
    } catch (const Exception& failure) {
        return DescribeFailure(store, failure, TRefusalLayout::Aligned, "Erro na atualização das produtos!\r");
    }
    return "Atualizacao estoque/valor concluida!";
}

} // namespace

QString TStoreAtualizacao::AtualizaEstoqueStoreMatrizN(TShopSession& session)
{
    const TPendingPositions pending(session, {.Ids = TNeededIds::None, .PricesPerSize = true, .Unlimited = true});
    const QList<TStockPosition> positions = pending.Select();
    if (positions.isEmpty())
        return {};
    return AtualizaEstoqueValor(session, positions, [&] {
        for (const TStockPosition& position : positions) {
            if (session.Stopping())
                throw EStepEnded(ServiceIsEnding);
            pending.MarkSent(position);
        }
    });
}

QString TStoreAtualizacao::AtualizaEstoquePDV(TShopSession& session)
{
    return AtualizaEstoqueLote(session, [](TShopSession& store, const TStockBatch& batch) {
        return AtualizaEstoqueValor(store, batch.Rows, [&] { ConfirmBatch(store, batch); });
    });
}

QString TStoreAtualizacao::ImportaReferenciasStore(TShopSession& session, TReferences wanted)
{
    TStoreSession& store = TStoreSession::LoggedIn(session);
    try {
        const THttpResponse response = store.Get(
            Format("/produtos/filial/%d/codigointegracao/%d", store.Settings.Filial, ReferencesAbove(store, wanted)));
        QList<TLink> links;
        for (const auto& each : ReadAnswer<TStoreProdutosVariacaoFiliais>(response).produtosVariacaoFiliais)
            links.append({each.produtoCodigoLantix, each.tamanhoPosicao, each.codigoControleIntegracao});
        WriteLinksAtOnce(store, links);
    } catch (const Exception& failure) {
        return "Erro: " + failure.Message();
    }
    return ReferenciasImportadas;
}

} // namespace Store
