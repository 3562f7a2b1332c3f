#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/store/Rules.h"
#include "erp/vendora/adapters/store/Session.h"
#include "erp/vendora/adapters/store/Store.h"
#include "erp/vendora/orders/Pedido.h"
#include "platform/rtl/Format.h"

namespace Store {
namespace {

struct TItensDTO {
    int produto = 0, cor = 0, tamanho = 0, quantidadeAtendida = 0;
    QString valorUnitarioMedio;

    JSON_MESSAGE(produto, cor, tamanho, quantidadeAtendida, valorUnitarioMedio)
};

struct TFiliaisItensDTO {
    int filial = 0;
    QList<TItensDTO> itens;

    JSON_MESSAGE(filial, itens)
};

struct TStorePedidoAgrupadoDTO {
    int codigoUltimaAtualizacao = 0;
    QList<TFiliaisItensDTO> filiaisItens;

    JSON_MESSAGE(codigoUltimaAtualizacao, filiaisItens)
};

const QString NothingToImport = "Não existem pedidos de pré-venda para serem importados.";

int UltimaImportacaoAgrupada(const TStoreSession& store)
{
    return store.FindInteger("select ECO_UIPA from ECOMMERCE where ECO_EMP = :EMP and ECO_COD = :ECO").value_or(0);
}

int CustomerOf(const TStoreSession& store, int filial)
{
    const int codigo =
        store.FindInteger("select FIL_CLI from FILIAL where FIL_EMP = :EMP and FIL_COD = :FIL", {{"FIL", filial}})
            .value_or(0);
    if (codigo == 0)
        throw Exception(Format("Filial %d não tem cliente respectivo, importação cancelada.", filial));
    return codigo;
}

/// The store's colour stands where another order has its item's code.
TFoundItems FindItems(const TStoreSession& store, const QList<TItensDTO>& itens)
{
    QList<TVOPedidoItem> items;
    for (const TItensDTO& item : itens) {
        items.append({.ProdutoComposto = Format("produto %d", item.produto),
                      .Integracao = item.cor,
                      .Quantidade = item.quantidadeAtendida,
                      .Valor = FormataValorStr(item.valorUnitarioMedio),
                      .ProdutoErp = item.produto,
                      .TamanhoErp = item.tamanho});
    }
    return TStoreRules().FindItems(store, items);
}

/// Answers which items were left out.
QString WriteOrder(const TStoreSession& store, const TFiliaisItensDTO& branch)
{
    const TFoundItems items = FindItems(store, branch.itens);
    TVOPedido pedido{.Emissao = store.Today(), .Observacao = items.Unknown.isEmpty() ? "" : items.DescribeUnknown()};
    for (const TOrderLine& line : items.Lines)
        pedido.Total += line.Valor * Currency::FromInteger(line.Quantidade);

    TPedido head(store.Erp);
    TDAOPedido::FillHead(head, store, pedido, CustomerOf(store, branch.filial));
    head.StatusEcommerce = seImportado;
    head.DataInclusao = store.Today();
    head.PreVenda = 1;
    head.Filial = 1;
    head.TipoPedido = tpPedidoFilial;
    head.FilialSolicitante = branch.filial;
    head.Situacao = spAprovado;
    head.AtualizaEstEcommerce = tcNao;
    // What a branch asks for has no price list, carrier or representative.
    head.Pauta = 0;
    head.Transportador = 0;
    head.Representante = 0;
    head.GeraLancto(tmInsert);

    TOrderItemRows rows(store, head);
    for (const TOrderLine& line : items.Lines)
        rows.Add(line, Format("%d-%d", line.Integracao, line.TamanhoErp));
    return pedido.Observacao;
}

/// All branches and the mark, or nothing: these orders have no number by which they could be told again.
QString ImportaPedidosAgrupadosMatriz(const TStoreSession& store, const TStorePedidoAgrupadoDTO& answer, int askedFrom)
{
    store.LogEcommerce.Log("Iniciando importação de pedidos agrupados da matriz");
    QStringList leftOut;
    store.RunLocked([&] {
        if (UltimaImportacaoAgrupada(store) != askedFrom || answer.codigoUltimaAtualizacao <= askedFrom)
            throw Exception("Os pedidos agrupados recebidos não são novos.");
        for (const TFiliaisItensDTO& branch : answer.filiaisItens) {
            if (const QString items = WriteOrder(store, branch); !items.isEmpty())
                leftOut << Format("Pedido agrupado da filial %d: %s", branch.filial, items);
        }
        store.ExecSQL("update ECOMMERCE set ECO_UIPA = :CODE where ECO_EMP = :EMP and ECO_COD = :ECO",
                      {{"CODE", answer.codigoUltimaAtualizacao}});
    });
    for (const QString& message : leftOut)
        store.Report(message);
    return "Importação pedidos agrupados para pré-venda realizada com sucesso!";
}

} // namespace

QString TStoreAtualizacao::EndpointPedidoAgrupado(TShopSession& session)
{
    TStoreSession& store = TStoreSession::LoggedIn(session);
    int last = 0;
    TStorePedidoAgrupadoDTO answer;
    try {
        last = UltimaImportacaoAgrupada(store);
        answer = ReadAnswer<TStorePedidoAgrupadoDTO>(store.Get(Format("/pedidos/ultima-atualizacao/%d", last)));
    } catch (const Exception& failure) {
        return DescribeFailure(store, failure, TRefusalLayout::Compact, ImportOperation);
    }
    store.LogEcommerce.Log(Format("Encontrados %d pedidos agrupados para importar", answer.filiaisItens.size()));
    try {
        return answer.filiaisItens.isEmpty() ? NothingToImport : ImportaPedidosAgrupadosMatriz(store, answer, last);
    } catch (const Exception& failure) {
        return failure.Message();
    }
}

} // namespace Store
