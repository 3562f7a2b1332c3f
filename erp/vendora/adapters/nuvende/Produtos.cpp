#include "erp/vendora/adapters/nuvende/Produtos.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/nuvende/Nuvende.h"
#include "platform/rtl/Format.h"

namespace Nuvende {
namespace {

constexpr int SizeAttribute = 1;
enum TPersonType { Retail = 0, Wholesale = 1 };

qint64 InCents(Currency amount)
{
    return amount.ToString(2).remove('.').toLongLong();
}

TProduct_Advanced_PricesManDTO Promotion(TPersonType type, const TListPrice& price, QDate today)
{
    if (!price.HasPromotion())
        return {.target_person_type = type};
    return {.display_actual_price = true,
            .from = today.toString("dd/MM/yyyy"),
            .price = InCents(price.Promocao),
            .target_person_type = type,
            .to = today.addDays(PromotionDays).toString("dd/MM/yyyy")};
}

/// Nuvende replaces the whole product, so the body repeats what is to stay.
TNuvendeProdutoManDTO Unchanged(const TProdutoDataDTO& product)
{
    TNuvendeProdutoManDTO body{.allow_negative_stock = product.allow_negative_stock,
                               .business_value = product.business_value,
                               .can_have_additional_notes = product.can_have_additional_notes,
                               .code = product.code,
                               .description = product.description,
                               .ean = product.ean,
                               .gross_weight = product.gross_weight,
                               .height = product.height,
                               .is_active = product.is_active,
                               .is_featured = product.is_featured,
                               .is_online = product.is_online,
                               .length = product.length,
                               .name = product.name,
                               .net_weight = product.net_weight,
                               .sale_value = product.sale_value,
                               .sku = product.sku,
                               .store_product_brand_id = product.store_product_brand_id,
                               .width = product.width};
    for (const TProduct_CategoriesProDTO& category : product.product_categories)
        body.categories << category.id;
    return body;
}

std::optional<QString> SizeText(const TNuvendeProdutoListDataDTO& product, const TChildrenListDTO& child)
{
    std::optional<qint64> sizeAttribute;
    for (const auto& attribute : product.product_configuration_attributes) {
        if (attribute.store_product_configuration_attribute_default_id == SizeAttribute)
            sizeAttribute = attribute.id;
    }
    std::optional<QString> text;
    for (const auto& option : child.product_configuration_attribute_options) {
        if (option.store_product_configuration_attribute_id == sizeAttribute)
            text = option.value;
    }
    return text;
}

void AddChild(const TChildrenListDTO& child, const std::optional<QString>& size, TLinkPage& page)
{
    const QString subject = Format("Variação %d com o sku '%s' não vinculada: ", child.id.Value, child.sku);
    if (!size)
        return page.Skipped.append(subject + "não tem tamanho");
    const std::optional<int> produto = ReadProductCode(child.sku);
    const std::optional<int> tamanho = ReadSizePosition(*size);
    if (produto && tamanho && child.id > 0)
        page.Links.append({*produto, *tamanho, child.id});
    else
        page.Unreadable << subject + Format("não é um código de produto, ou '%s' não é uma posição de tamanho", *size);
}

std::optional<TProdutoItemsDTO> AskForProducts(TShopSession& session, int number)
{
    try {
        return AskForPage<TNuvendeProdutoListDTO>(session, Format("/products/search/?parent_id=0&page=%d", number),
                                                  TSubject::Products);
    } catch (const EHttpError& refusal) {
        throw Exception(DescribeRefusal(refusal, TRefusalLayout::OneLine));
    }
}

} // namespace

TLinkPage ListagemProdutos(TShopSession& session, int number)
{
    const std::optional<TProdutoItemsDTO> items = AskForProducts(session, number);
    if (!items)
        return {};
    const QList<TNuvendeProdutoListDataDTO>& products = Required(items->data, "data");
    TLinkPage page{.IsLast = products.isEmpty() || std::max(items->current_page, number) >= items->last_page};
    for (const TNuvendeProdutoListDataDTO& product : products) {
        for (const TChildrenListDTO& child : product.children)
            AddChild(child, SizeText(product, child), page);
    }
    return page;
}

TTaken AtualizaEstoqueValor(TShopSession& session, const TStockPosition& position)
{
    const QString goneWords = "Não encontrado";
    const QString url = session.Settings.URL + Format("/products/%d", position.Integracao);
    const auto answer = FromJson<TNuvendeProdutoDTO>(AskAboutPosition(session, {"GET", url}, goneWords).Body);
    if (!answer.data || answer.data->id != position.Integracao)
        throw EConvertError("A resposta da loja não é este produto");

    TNuvendeProdutoManDTO body = Unchanged(*answer.data);
    body.quantity = std::max<qint64>(position.Quantidade, 0);
    TListPrice retail, wholesale;
    if (session.Settings.SendsPrices() && PriceToSend(session, position)) {
        retail = *position.Price;
        wholesale = position.SecondPrice.value_or(TListPrice());
        body.sale_value = InCents(retail.Preco);
        body.business_value = InCents(wholesale.Preco);
    }
    body.product_advanced_prices = {Promotion(Retail, retail, session.Today()),
                                    Promotion(Wholesale, wholesale, session.Today())};
    AskAboutPosition(session, {.Method = "PUT", .Url = url, .Body = AsJson(body)}, goneWords);
    return TakesAll;
}

} // namespace Nuvende
