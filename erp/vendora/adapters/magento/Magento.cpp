#include "erp/vendora/adapters/magento/Magento.h"

#include "erp/vendora/orders/Mappings.h"
#include "erp/vendora/stock/Bundle.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Variants.h"

namespace Magento {
namespace {

void Open(const TIntegrationRow& row, const TRunSteps& runSteps)
{
    TShopSession session(row);
    runSteps(session);
}

void LinkUnlessKnown(const TShopSession& session, const EcommerceProdutoEstoque& reference)
{
    const int tamanho = TDAOEcommerceEstoque::BuscarPosicaoTamanho(session, reference.codigoProduto,
                                                                   reference.tamanhoProduto.value_or(QString()))
                            .value_or(1);
    const TFirebirdParams link{{"PRO", reference.codigoProduto}, {"TAM", tamanho}, {"IDI", reference.codigoInclusao}};
    if (session.FindInteger("select 1 from ECOMMERCEESTOQUE where ECE_ECO = :ECO and ECE_PRO = :PRO and ECE_TAM = :TAM",
                            link))
        return;
    const auto insert = [&] {
        session.ExecSQL("insert into ECOMMERCEESTOQUE (ECE_ECO, ECE_PRO, ECE_TAM, ECE_IDI, ECE_UAT) "
                        "values (:ECO, :PRO, :TAM, :IDI, 0)",
                        link);
    };
    session.Row.Frame.GetLog().Attempt(insert, Format("Referência %d não gravada -> ", reference.codigoInclusao));
}

QString GeraReferenciasMagento(TShopSession& session)
{
    QList<EcommerceProdutoEstoque> references = AskCentralService(session, [&](servicowebSoap& central) {
        return central.GetListaEcommerceProduto(session.Row.Frame.GetSettings().Get(Setting::WebServiceToken),
                                                session.Row.Estacao.Contrato, session.Settings.ID,
                                                VarToInt(TDAOEcommerceEstoque::UltimaInclusaoReferencia(session)));
    });
    // In this order, wherever the step ends, the next pass asks for exactly the rest.
    std::ranges::stable_sort(references, {}, &EcommerceProdutoEstoque::codigoInclusao);
    for (const EcommerceProdutoEstoque& reference : references) {
        if (session.Stopping())
            break;
        LinkUnlessKnown(session, reference);
    }
    return {};
}

} // namespace

const TShop Shop{
    .Platform = TEnumPlataforma::Magento,
    .PointOfSale = {{.Run = GeraReferenciasMagento,
                     .LogError = "Erro na importacao do e-commerce AZure.",
                     .MailError = "Erro na importacao do e-commerce Azure -> "},
                    {ManutencaoEcommerceAzure}},
    .Open = Open,
};

} // namespace Magento
