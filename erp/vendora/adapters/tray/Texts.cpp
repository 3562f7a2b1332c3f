#include "erp/vendora/adapters/tray/Rules.h"

namespace Tray {
namespace {

using enum TOrderEvent;

const TOrderTexts AllForms{
    {Fetching, {"%s"}},
    {StatusWritten, {"executado comitado 1 "}},
};

const TOrderTexts SaleTexts{
    {Beginning, {"Iniciando importação de VENDA da matriz"}},
};

const TOrderTexts OrderTexts{
    {Beginning, {"Iniciando importação de PEDIDOS da matriz"}},
    {OrderIsNew, {"mSQLBuscaPed.IsEmpty"}},
    {BuyerUnknown, {"mSQLBuscaColaborador.IsEmpty", "Colaborador %s não encontrado, iniciando a importação"}},
    {BuyerFailed,
     {"Erro: %s", "Erro ao gravar colaborador: %s", "Preparando rollbackColaborador ",
      "Executado rollback Colaborador ", "antes raise Colaborador"}},
    {BeforeHead, {"Antes Pedido.GeraLancto(tmInsert)"}},
    {AfterHead, {"Depois Pedido.GeraLancto(tmInsert)"}},
    {BeforeDelivery, {"Antes PedidoEntrega.GeraLancto(tmInsert)"}},
    {AfterDelivery, {"Depois PedidoEntrega.GeraLancto(tmInsert)"}},
    {BeforeNewItem, {"not QryPesProduto.IsEmpty", "Antes PedidoItens.GeraLancto(tmInsert);"}},
    {AfterNewItem, {"Depois PedidoItens.GeraLancto(tmInsert);"}},
    {BeforeFurtherSize,
     {"not QryPesProduto.IsEmpty", "Atualizacao ITEM_PEDIDO. not QryPesPedidoItem.IsEmpty",
      "Antes PedidoItens.GeraLancto(tmUpdate);"}},
    {AfterFurtherSize, {"Depois PedidoItens.GeraLancto(tmUpdate);"}},
    {Committed, {"Preparando commit Pedido ", "Executado commit Pedido "}},
    {RolledBack, {"Preparando rollback Pedido ", "Executado rollback Pedido"}},
    {BeforeImportDate, {"Antes atualizarImportacaoUltimoPedido"}},
    {AfterImportDate, {"Depois atualizarImportacaoUltimoPedido"}},
};

const TOrderTexts BranchTexts{
    {Beginning, {"Iniciando importação de pedidos da filial"}},
    {BuyerUnknown, {"Cliente %s não encontrado, iniciando a importação"}},
    {BuyerFailed, {"Erro: %s", "Erro ao gravar Cliente: %s"}},
    {BuyerRegistered, {}},
};

const TOrderTexts NoFormTexts{
    {Beginning, {"The Ecommerce.TipoImportacao is Unknown!"}},
};

} // namespace

TOrderTexts TextsFor(const TVOEcommerce& settings)
{
    TOrderTexts texts = settings.TipoImportacao == TEnumTipoImportacao::Nenhum ? NoFormTexts
                        : settings.ImportsSales()                              ? SaleTexts
                        : settings.isMatriz()                                  ? OrderTexts
                                                                               : BranchTexts;
    texts.insert(AllForms.begin(), AllForms.end());
    return WithUsualTexts(texts);
}

} // namespace Tray
