#include "erp/vendora/orders/Rules.h"

#include "erp/vendora/orders/Cliente.h"
#include "platform/rtl/Format.h"

void TOrderRules::MapPayment(const TIntegration& integration, TVOPagamento& pagamento) const
{
    if (!integration.Settings.isMatriz())
        return;
    pagamento.ORMForma = TDAOPagamento::ConverterFormaParaORM(integration, pagamento);
    if (pagamento.ORMForma < 1)
        throw EOrderRefused("Forma de pagamento não cadastrada! " + pagamento.GetDescricao());
    pagamento.ORMCondicao = TDAOPagamento::ConverterCondicaoParaORM(integration, pagamento);
}

TFoundItems TOrderRules::FindItems(const TIntegration& integration, const QList<TVOPedidoItem>& items) const
{
    const TFoundItems found = TDAOEcommerceEstoque::BuscarItens(integration, items);
    if (integration.Settings.isMatriz() && (found.Lines.isEmpty() || !found.Unknown.isEmpty()))
        throw EOrderRefused(found.DescribeUnknown());
    return found;
}

int TOrderRules::FindBuyer(const TIntegration& integration, const TVOCliente& cliente) const
{
    return TDAOCliente::Cadastrar(integration, *this, cliente);
}

std::optional<TVOEndereco> TOrderRules::CustomerAddress(const TVOCliente& cliente) const
{
    return cliente.Entrega.Rua.isEmpty() ? std::nullopt : std::optional(cliente.Entrega);
}

void TOrderRules::FillOrder(TPedido& head, const TIntegration& integration, const TVOPedido& pedido) const
{
    head.Filial = integration.Settings.Filial;
    head.FilialSolicitante = integration.Settings.FilialFaturamento;
    head.DataInclusao = integration.Now();
    head.StatusEcommerce = pedido.Status.StatusORM;
    head.Desconto = pedido.Desconto;
    head.PercDesconto = pedido.PercentualDesconto;
    head.PercAcrescimo = pedido.PercentualAcrescimo;
    head.ValorFrete = pedido.Frete;
    head.SituacaoFrete = pedido.GetSituacaoFrete();
    head.FormaPagto = pedido.Pagamento.ORMForma;
    head.CondicaoPagto = pedido.Pagamento.ORMCondicao;
    head.ObsFinanceira = pedido.Pagamento.GetObservacao();
}

QString TOrderRules::Identifier(const TOrderLine& line) const
{
    return Format("%d-%d", line.Tamanho, line.Integracao);
}

void TOrderRules::FillSale(TMovimento& head, const TIntegration&, const TVOPedido& pedido) const
{
    head.PercAcrescimo = pedido.PercentualAcrescimo;
    head.NumeroParcelas = pedido.Pagamento.GetQuantidadeParcela();
}

bool TOrderRules::HasInstalments(const TVOPedido& pedido, const TSaleSums&) const
{
    return pedido.Status.StatusORM == seAprovado;
}

void TOrderRules::FillSaleTotals(TMovimento& head, const TVOPedido& pedido, const TSaleSums& sums) const
{
    head.TotalProdutos = sums.UnitPrices;
    head.PercAcrescimo = Percentual(pedido.Acrescimo, sums.Goods);
}

TFirebirdParams TOrderRules::BranchColumns(const TVOPedido& pedido) const
{
    return {{"PED_IDF", pedido.Integracao},
            {"PED_STS", pedido.Status.Id},
            {"PED_TPC", pedido.Cliente.GetTipoDocumento()},
            {"PED_NOM", pedido.Cliente.Nome.left(Widths.Person.Nome)},
            {"PED_FUN", {}},
            {"PED_EFPD", pedido.Pagamento.GetDescricao()},
            {"PED_EQTP", pedido.Pagamento.GetQuantidadeParcela()},
            {"PED_ACR", QVariant::fromValue(pedido.Acrescimo)},
            {"PED_DES", QVariant::fromValue(pedido.Desconto + pedido.DescontoAdicional)},
            {"PED_VFR", QVariant::fromValue(pedido.Frete)}};
}

void TOrderRules::FillOrderSituation(TPedido& head, const TVOPedidoStatus& status) const
{
    head.Situacao = status.SituacaoORM == spErro ? spDigitacao : status.SituacaoORM;
}

void TOrderRules::FillSaleSituation(TMovimento& head, const TVOPedidoStatus& status) const
{
    if (status.StatusORM == seCancelado)
        head.Situacao = tsmCancelado;
}
