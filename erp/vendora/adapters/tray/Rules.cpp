#include "erp/vendora/adapters/tray/Rules.h"

#include "erp/foundation/Lookup.h"
#include "erp/foundation/models/Movimento.h"
#include "platform/rtl/Format.h"

namespace Tray {
namespace {

constexpr int FormaPadrao = 1;

int BuscaCondicaoPauta(const TIntegration& integration, int forma)
{
    const QString sql = "select first 1 EPC_CDP from EMPRESAPAUTACONDICAO "
                        "where EPC_EMP = :EMP and EPC_PAT = :PAT and EPC_FPA = :FPA order by EPC_CDP";
    return integration.FindInteger(sql, {{"PAT", integration.Settings.Pauta}, {"FPA", forma}}).value_or(1);
}

/// Unlike at other shops, one instalment is not cash.
int BuscaCondicaoPagto(const TIntegration& integration, int parcelas)
{
    return parcelas <= 0 ? TDAOPagamento::CondicaoAVista(integration)
                         : TDAOPagamento::CondicaoParcelada(integration, parcelas);
}

/// The integration's representative stands in for a nickname that nobody has.
int BuscaColaboradorPorApelido(const TIntegration& integration, const QString& apelido)
{
    const QString wanted = CorrigeAcentoUpper(apelido);
    const int fallback = integration.Settings.Representante;
    if (wanted.isEmpty())
        return fallback;
    const QString sql = "select first 1 COL_COD from COLABORADOR where COL_APE = " + AnyWidth("APE");
    return integration.FindInteger(sql, {{"APE", LookupText(wanted)}}).value_or(fallback);
}

} // namespace

TTrayRules::TTrayRules()
    : TOrderRules({.Person = ColumnWidths,
                   .Customer = {.Telefone = 10},
                   .OrderDelivery = {.Telefone = 10, .Rua = 40},
                   .SaleDelivery = {.Telefone = 10, .Rua = 59}})
{}

void TTrayRules::MapPayment(const TIntegration& integration, TVOPagamento& pagamento) const
{
    if (!integration.Settings.isMatriz())
        return;
    pagamento.ORMForma = pagamento.Id == 0 ? FormaPadrao : TDAOPagamento::ConverterFormaParaORM(integration, pagamento);
    if (pagamento.ORMForma < 1)
        throw EOrderRefused("Forma de pagamento " + pagamento.Descricao + " não cadastrada!");
    pagamento.ORMCondicao = integration.Settings.ImportsSales()
                                ? BuscaCondicaoPauta(integration, pagamento.ORMForma)
                                : BuscaCondicaoPagto(integration, pagamento.QuantidadeParcela);
}

TFoundItems TTrayRules::FindItems(const TIntegration& integration, const QList<TVOPedidoItem>& items) const
{
    const TFoundItems found = TDAOEcommerceEstoque::BuscarItens(integration, items);
    if (integration.Settings.ImportsSales() && found.Lines.isEmpty())
        throw EOrderRefused(found.DescribeUnknown());
    return found;
}

QString TTrayRules::DescribeUnmappedSale(const TVOPedidoStatus& status) const
{
    return "Status Ecommerce " + status.Id + " não cadastrado, verifique!";
}

std::optional<TVOEndereco> TTrayRules::CustomerAddress(const TVOCliente& cliente) const
{
    return cliente.EntregaHabitual;
}

void TTrayRules::FillOrder(TPedido& head, const TIntegration& integration, const TVOPedido& pedido) const
{
    TOrderRules::FillOrder(head, integration, pedido);
    head.Filial = integration.Settings.FilialFaturamento;
    head.DataInclusao = integration.Today();
    head.Representante = BuscaColaboradorPorApelido(integration, pedido.Vendedor.Apelido);
    head.DescontoAdicional = pedido.DescontoAdicional;
    head.PercDescontoAdicional = pedido.PercentualDescontoAdicional;
}

QString TTrayRules::Identifier(const TOrderLine& line) const
{
    return Format("%s-%d", line.ProdutoCodigo, line.Integracao);
}

void TTrayRules::FillSale(TMovimento& head, const TIntegration& integration, const TVOPedido& pedido) const
{
    head.Representante = BuscaColaboradorPorApelido(integration, pedido.Vendedor.Apelido);
    head.NumeroParcelas = pedido.Pagamento.QuantidadeParcela;
}

bool TTrayRules::HasInstalments(const TVOPedido& pedido, const TSaleSums& sums) const
{
    const bool isOpen = pedido.Status.StatusORM == sePendente || pedido.Status.StatusORM == seAprovado;
    const Currency due = sums.Goods + pedido.Frete + pedido.Acrescimo - pedido.Desconto - pedido.DescontoAdicional;
    return isOpen && due > Currency() && pedido.Pagamento.QuantidadeParcela >= 1;
}

void TTrayRules::FillSaleTotals(TMovimento& head, const TVOPedido& pedido, const TSaleSums& sums) const
{
    head.TotalProdutos = sums.UnitPrices - pedido.Desconto - pedido.DescontoAdicional - pedido.Acrescimo;
}

TFirebirdParams TTrayRules::BranchColumns(const TVOPedido& pedido) const
{
    TFirebirdParams columns = TOrderRules::BranchColumns(pedido);
    // A count of 0 stays 0.
    for (auto& [name, value] : columns) {
        if (name == "PED_EQTP")
            value = pedido.Pagamento.QuantidadeParcela;
    }
    return columns;
}

void TTrayRules::FillOrderSituation(TPedido& head, const TVOPedidoStatus& status) const
{
    if (status.SituacaoORM != spErro)
        head.Situacao = status.SituacaoORM;
}

void TTrayRules::FillSaleSituation(TMovimento& head, const TVOPedidoStatus& status) const
{
    head.Situacao = status.StatusORM == seCancelado ? tsmCancelado : tsmSaida;
}

} // namespace Tray
