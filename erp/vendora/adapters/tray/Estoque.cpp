#include "erp/vendora/adapters/Push.h"
#include "erp/vendora/adapters/tray/Connection.h"
#include "erp/vendora/adapters/tray/Tray.h"
#include "platform/rtl/Format.h"

#include <QSet>

namespace Tray {
namespace {

struct TProductClass {
    qint64 id = 0;

    JSON_MESSAGE(id)
};

struct TProductsClass {
    TProductClass product;

    JSON_MESSAGE(product)
};

struct TTrayProdutos {
    QList<TProductsClass> products;

    JSON_MESSAGE(products)
};

/// By hand, because amounts are numbers with exactly two decimals.
QString PriceMembers(const TListPrice& price, QDate today)
{
    const auto day = [&](QDate stored, QDate otherwise) {
        return price.HasPromotion() ? (stored.isValid() ? stored : otherwise).toString(Qt::ISODate) : QString();
    };
    return Format(R"("price":%s,"promotional_price":%s,"start_promotion":"%s","end_promotion":"%s")",
                  price.Preco.ToString(2), price.Promocao.ToString(2), day(price.PromoInicio, today),
                  day(price.PromoFim, today.addDays(PromotionDays)));
}

/// Sends the positions of one push, and remembers which products have got their price in it.
class TProductSender {
public:
    explicit TProductSender(TShopSession& session) : FSession(session) {}

    TTaken AtualizaProduto(const TStockPosition& position)
    {
        QStringList members;
        if (FSession.Settings.SendsStock())
            members << Format(R"("stock":%d)", std::max<qint64>(position.Quantidade, 0));
        if (FSession.Settings.SendsPrices() && PriceToSend(FSession, position)) {
            members << PriceMembers(*position.Price, FSession.Today());
            SendProductPrice(position.Referencia, members.last());
        }
        if (!members.isEmpty())
            SendVariant(position.Integracao, members.join(','));
        return TakesAll;
    }

private:
    void SendProductPrice(const QString& reference, const QString& members)
    {
        // For an empty reference the shop would name all its products.
        if (reference.isEmpty() || FPriced.contains(reference))
            return;
        const QString search = FSession.Settings.URL + "/products/?reference=" + reference.toUtf8().toPercentEncoding();
        const auto found = ReadAnswer<TTrayProdutos>(AskAboutPosition(FSession, {"GET", search}, InvalidIdWords));
        if (!found.products.isEmpty()) {
            const qint64 id = found.products.first().product.id;
            // Tray would call id 0 invalid, which costs the variant its link.
            if (id <= 0)
                throw EConvertError("A loja respondeu com um produto sem id");
            Put(Format("/products/%d", id), "Product", members);
        }
        FPriced << reference;
    }

    void SendVariant(qint64 id, const QString& members)
    {
        try {
            Put(Format("/products/variants/%d", id), "Variant", members);
        } catch (const EHttpError& refusal) {
            if (refusal.Response().IsError())
                throw;
            const QString cause = Format("%d, na integração do produto : %d", refusal.Status(), id);
            FSession.LogEcommerce.Log("Erro " + cause);
            throw EPositionRefused("Erro  " + cause);
        }
    }

    void Put(const QString& path, const QString& object, const QString& members)
    {
        const QByteArray body = Format(R"({"%s":{%s}})", object, members).toUtf8();
        AskAboutPosition(FSession, {.Method = "PUT", .Url = WithToken(FSession, path), .Body = body}, InvalidIdWords);
    }

    TShopSession& FSession;
    QSet<QString> FPriced;
};

} // namespace

QString TTrayAtualizacao::AtualizaEcommerce(TShopSession& session)
{
    TStockPush push(session, {.FallbackList = true, .PromotionDates = true});
    if (push.IsEmpty())
        return StockSent;
    LogInAsPartner(session);
    TProductSender sender(session);
    return push.SendEach(std::bind_front(&TProductSender::AtualizaProduto, &sender)).value_or(StockSent);
}

} // namespace Tray
