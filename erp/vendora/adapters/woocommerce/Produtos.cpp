#include "erp/foundation/Lookup.h"
#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/woocommerce/WooCommerce.h"
#include "platform/rtl/Format.h"

namespace WooCommerce {
namespace {

struct TItemProdutoDTO {
    qint64 id = 0;
    QList<TLenient<qint64>> variations;

    JSON_MESSAGE(id, variations)
};

struct TItemVariacaoDTO {
    TLenient<qint64> id;
    QString sku;

    JSON_MESSAGE(id, sku)
};

template <class TItem>
struct TListing {
    QList<TItem> Items;
    bool IsLast;
};

template <class TItem>
TListing<TItem> AskForPage(TShopSession& session, const QString& path, int number)
{
    const THttpResponse response =
        AskShop(session, {"GET", session.Settings.URL + Format("%s?page=%d", path, number)}, TSubject::Products);
    const auto items = FromJson<QList<TItem>>(response.Body);
    return {items, items.isEmpty() || number >= TotalPages(response)};
}

/// A "sku" is the product's composed code followed by two digits for the size.
void AddVariation(const TShopSession& session, const TItemVariacaoDTO& variation, TLinkPage& page)
{
    const QString subject = Format("Variação %d com o sku '%s' não vinculada: ", variation.id.Value, variation.sku);
    const std::optional<int> tamanho =
        variation.sku.size() > 2 ? ReadSizePosition(variation.sku.last(2)) : std::nullopt;
    if (!tamanho || variation.id <= 0)
        return page.Unreadable.append(subject + "não é um código de produto com tamanho");

    const std::optional<int> produto =
        session.FindInteger("select PRO_COD from PRODUTO where PRO_CCP = " + AnyWidth("CCP"),
                            {{"CCP", LookupText(variation.sku.chopped(2))}});
    if (produto)
        page.Links.append({*produto, *tamanho, variation.id});
    else
        page.Skipped.append(subject + "o produto não existe no ERP");
}

void AddVariations(TShopSession& session, qint64 product, TLinkPage& page)
{
    for (int number = 1;; ++number) {
        const auto listing = AskForPage<TItemVariacaoDTO>(session, Format("products/%d/variations", product), number);
        for (const TItemVariacaoDTO& variation : listing.Items)
            AddVariation(session, variation, page);
        if (listing.IsLast)
            return;
    }
}

QByteArray StockBody(const TShopSession& session, const TStockPosition& position)
{
    QStringList members;
    if (position.State.IsStockPending() && session.Settings.SendsStock())
        members << Format(R"("stock_quantity":%d)", position.Quantidade);
    if (position.State.IsPricePending() && session.Settings.SendsPrices() && PriceToSend(session, position)) {
        const TListPrice& price = *position.Price;
        members << Format(R"("regular_price":"%s","sale_price":"%s")", price.Preco.ToString(2),
                          (price.HasPromotion() ? price.Promocao : price.Preco).ToString(2));
    }
    return '{' + members.join(',').toUtf8() + '}';
}

} // namespace

TLinkPage ListagemProdutos(TShopSession& session, TSilenceRule& silence, int number)
{
    const auto listing = AskForPage<TItemProdutoDTO>(session, "products", number);
    TLinkPage page{.IsLast = listing.IsLast};
    for (const TItemProdutoDTO& product : listing.Items) {
        if (product.variations.isEmpty())
            continue;
        try {
            silence.Ask([&] { AddVariations(session, product.id, page); });
        } catch (const Exception& failure) {
            page.Unreadable << Format("Variações do produto %d não lidas -> %s", product.id, failure.Message());
            if (!IsSilence(failure))
                continue;
            // What was read until now is linked all the same.
            page.IsLast = true;
            break;
        }
    }
    return page;
}

TTaken AtualizaEstoqueValor(TShopSession& session, const TStockPosition& position)
{
    const QString path = Format("products/%d/variations/%d", position.IntegracaoProduto, position.Integracao);
    const QByteArray body = StockBody(session, position);
    try {
        AskAboutPosition(session, {.Method = "PUT", .Url = session.Settings.URL + path, .Body = body}, InvalidIdWords);
    } catch (const EHttpError& refusal) {
        throw EPositionRefused(DescribeRefusal(refusal, TRefusalLayout::Aligned) + "\rJson Envio = " + body);
    }
    return TakesAll;
}

} // namespace WooCommerce
