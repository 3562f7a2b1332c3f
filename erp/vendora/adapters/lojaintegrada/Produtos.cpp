#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/lojaintegrada/LojaIntegrada.h"
#include "platform/rtl/Format.h"

namespace LojaIntegrada {

TTaken AtualizaEstoqueValor(TShopSession& session, const TStockPosition& position)
{
    const auto put = [&](const QString& resource, const QString& first, const QString& second) {
        AskAboutPosition(session,
                         {.Method = "PUT",
                          .Url = session.Settings.URL + Format("%s/%d", resource, position.Integracao),
                          .Body = BodyOfLines({"{", first + ',', second, "}"})},
                         InvalidIdWords);
    };
    const TTaken taken{.Stock = position.State.IsStockPending() && session.Settings.SendsStock(),
                       .Price = position.State.IsPricePending() && session.Settings.SendsPrices()};
    if (taken.Stock)
        put("produto_estoque", R"("gerenciado": true)", Format(R"("quantidade":%d)", position.Quantidade));
    if (taken.Price && PriceToSend(session, position)) {
        put("produto_preco", R"("cheio":)" + position.Price->Preco.ToString(2),
            R"("promocional":)" + position.Price->Promocao.ToString(2));
    }
    return taken;
}

} // namespace LojaIntegrada
