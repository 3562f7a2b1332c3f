#include "erp/vendora/adapters/mkommerce/Produtos.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/mkommerce/MKommerce.h"
#include "platform/rtl/Format.h"

namespace MKommerce {
namespace {

/// A refusal is raised as a plain failure, whose text names the model.
template <class TMessage>
TMessage Post(TShopSession& session, const QString& operation, const QList<TFormField>& fields = {})
{
    const THttpResponse response = session.Send(FormRequest(session.Settings, operation, fields));
    if (!IsAccepted(response))
        throw Exception(EHttpError(response).Message() + ' ' + response.Body);
    return FromJson<TMessage>(response.Body, {.Keys = TJsonKeyCase::Any});
}

/// These refusals come with status 200, so the session has struck no secret out of them.
void RequireNoErrors(const TShopSession& session, int count, const QList<TErrosClass>& errors)
{
    if (count == 0 && errors.isEmpty())
        return;
    QStringList messages;
    for (const TErrosClass& error : errors)
        messages << error.message;
    throw Exception("A loja recusou: " + session.WithoutSecrets(messages.join("; ")));
}

TValoresProdutoEtqVlrClass Valor(int list, const TListPrice& price)
{
    return {list, price.HasPromotion() ? std::optional(price.Promocao) : std::nullopt, price.Preco};
}

} // namespace

TListCodes BuscaTabelasPreco(TShopSession& session)
{
    const QString standard = QString::number(session.Row["ECO_PAT"].AsInteger());
    const QString auxiliary = QString::number(session.Settings.PautaAuxiliar);
    TListCodes codes;
    try {
        const auto answer = Post<TMKommerceTabelasPreco>(session, "pegarTabelasPreco");
        RequireNoErrors(session, answer.errosContador, answer.erros);
        for (const TTabelasTabelasPrecoClass& list : answer.tabelas) {
            if (list.cdErp == standard)
                codes.Standard = list.cdValor;
            else if (list.cdErp == auxiliary)
                codes.Auxiliary = list.cdValor;
        }
    } catch (const Exception& failure) {
        session.Log("Tabelas de preço não lidas -> " + failure.Message());
        session.LogEcommerce.Log(failure.Message());
    }
    return codes;
}

TTaken AtualizaEstoqueValor(TShopSession& session, TListCodes lists, const TStockPosition& position)
{
    TSkusProdutoEtqVlrClass sku{.cdCorErp = QString::number(position.Cor),
                                .cdSku = position.Integracao,
                                .cdTamanhoErp = Format("%d-%d", position.Grade, position.Tamanho),
                                .saldos = {{.qtEstoque = position.Quantidade}},
                                .valores = {}};
    if (PriceToSend(session, position))
        sku.valores << Valor(lists.Standard, *position.Price);
    if (session.Settings.PautaAuxiliar > 0 && position.SecondPrice && position.SecondPrice->Preco > Currency())
        sku.valores << Valor(lists.Auxiliary, *position.SecondPrice);

    const QByteArray data = BodyOf(TMKommerceProdutoEtqVlr{position.IntegracaoProduto, {sku}});
    const auto answer = Post<TMKommerceProdutosRet>(session, "editarProduto", {{"data", data}});
    RequireNoErrors(session, Required(answer.errosContador, "errosContador"), answer.erros);
    return TakesAll;
}

} // namespace MKommerce
