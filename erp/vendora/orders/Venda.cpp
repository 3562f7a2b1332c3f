#include "erp/vendora/orders/Venda.h"

#include "erp/vendora/orders/Cliente.h"
#include "platform/rtl/Format.h"

namespace {

constexpr int MovimentoVenda = 4;
constexpr int FormaBoleto = 4;

/// What the head is for every shop.
void FillHead(TMovimento& head, const TIntegration& integration, const TVOPedido& pedido, int colaborador)
{
    const TVOEcommerce& settings = integration.Settings;
    head.Codigo = 0;
    head.Empresa = settings.Empresa;
    head.Filial = settings.FilialFaturamento;
    head.Integracao2 = settings.ID;
    head.OperacaoComercial = settings.OperacaoComercial;
    head.Representante = settings.Representante;
    head.Transportador = settings.Transportador;
    head.EmpresaPauta = settings.Pauta;

    head.Origem = TMovimento::oriEcommerce;
    head.TipoMovimento = MovimentoVenda;
    head.TipoColaborador = tcCliente;
    head.LocalDeposito = 1;
    head.Usuario = 1;
    head.CategoriaFiscal = "A";
    head.TipoItemNF = tinfCategoriaValor;
    head.ComEntrada = tcNao;
    head.FreteTransporte = Currency();

    head.Integracao = pedido.Integracao;
    head.Colaborador = colaborador;
    head.StatusEcommerce = pedido.Status.StatusORM;
    head.Situacao = pedido.Status.StatusORM == seCancelado ? tsmCancelado : tsmSaida;
    head.Emissao = pedido.Emissao;
    head.Observacao = pedido.Observacao;
    head.Desconto = pedido.Desconto;
    head.DescontoAdicional = pedido.DescontoAdicional;
    head.Acrescimo = pedido.Acrescimo;
    head.FreteReal = pedido.Frete;
    head.SituacaoFrete = pedido.GetSituacaoFrete();
    head.FormaPagto = pedido.Pagamento.ORMForma;
    head.CondicaoPagto = pedido.Pagamento.ORMCondicao;
}

TSaleSums GravaItens(const TIntegration& integration, const TMovimento& head, const QList<TOrderLine>& lines)
{
    TSaleSums sums;
    for (const TOrderLine& line : lines) {
        TMovimentoItens item(integration.Erp);
        item.Codigo = 0;
        item.Movimento = head.Codigo;
        item.Empresa = head.Empresa;
        item.Filial = head.Filial;
        item.LocalDeposito = head.LocalDeposito;
        item.Emissao = head.Situacao == tsmCancelado ? QDateTime() : head.Emissao.Get();
        item.Produto = line.Produto;
        item.Grade = line.Grade.value_or(0);
        if (line.Tamanho <= SizeCount)
            item.Qtde[line.Tamanho] = line.Quantidade;
        item.Quantidade = line.Quantidade;
        item.Situacao = tsmSaida;
        item.TipoEstoque = teProprio;
        item.ValorUnitario = line.Valor;
        item.PrecoNFItem = line.Valor;
        item.GeraLancto(tmInsert);

        sums.UnitPrices += line.Valor;
        sums.Goods += line.Valor * Currency::FromInteger(line.Quantidade);
    }
    return sums;
}

/// In whole cents; the first instalment takes what does not divide.
void GravaParcelas(const TIntegration& integration, const TMovimento& head, Currency total)
{
    const int parcelas = head.NumeroParcelas;
    constexpr qint64 Cent = Currency::Scale / 100;
    const Currency common = Currency::FromScaled(total.Scaled() / parcelas / Cent * Cent);
    const QDate today = integration.Today();
    for (int number = 1; number <= parcelas; ++number) {
        TMovimentoParcelas parcela(integration.Erp);
        parcela.Movimento = head.Codigo;
        parcela.Parcela = number;
        parcela.Emissao = head.Emissao;
        parcela.Vencimento =
            head.FormaPagto == FormaBoleto ? ProximoDiaUtil(today.addMonths(number - 1).addDays(31)) : today;
        parcela.Valor = number == 1 ? total - common * Currency::FromInteger(parcelas - 1) : common;
        parcela.TipoDocumento = tdNFS;
        parcela.FormaPagto = head.FormaPagto;
        parcela.GeraLancto(tmInsert);
    }
}

void GravaTotais(const TIntegration& integration, const TOrderRules& rules, int movimento, const TVOPedido& pedido,
                 const TSaleSums& sums)
{
    TMovimento head(integration.Erp);
    head.Total = sums.Goods + pedido.Frete + pedido.Acrescimo;
    head.TotalProdutosAdicional = sums.Goods;
    head.PercDesconto = PercentualComercial(pedido.Desconto, sums.UnitPrices);
    head.PercDescontoAdicional = PercentualComercial(pedido.DescontoAdicional, sums.UnitPrices);
    head.Desconto = pedido.Desconto;
    head.DescontoAdicional = pedido.DescontoAdicional;
    head.Acrescimo = pedido.Acrescimo;
    rules.FillSaleTotals(head, pedido, sums);
    head.Where = Format(" MOV_COD = %d", movimento);
    head.GeraLancto(tmUpdate);
}

} // namespace

void TDAOVenda::Gerar(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido,
                      const QList<TOrderLine>& lines)
{
    TMovimento head(integration.Erp);
    FillHead(head, integration, pedido, rules.FindBuyer(integration, pedido.Cliente));
    rules.FillSale(head, integration, pedido);
    head.GeraLancto(tmInsert);
    const TSaleSums sums = GravaItens(integration, head, lines);

    if (!pedido.Cliente.Entrega.Rua.isEmpty())
        GravaEntregaVenda(integration, head.Codigo, pedido.Cliente.Cut(rules.Widths.SaleDelivery));
    if (rules.HasInstalments(pedido, sums))
        GravaParcelas(integration, head, pedido.Frete + sums.Goods - pedido.Desconto - pedido.DescontoAdicional);
    GravaTotais(integration, rules, head.Codigo, pedido, sums);
}

QList<TVOPedido> TDAOVenda::Status(const TIntegration& integration)
{
    if (!integration.Settings.isMatriz())
        return {};
    return OpenOrdersOf(integration.Open("select MOV_COD, MOV_INT from MOVIMENTO "
                                         "where MOV_EMP = :EMP and MOV_ORI = 20 and MOV_ECS < 2 and MOV_INT2 = :ECO"),
                        TEnumTipoImportacao::Venda);
}

void TDAOVenda::Atualizar(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido)
{
    if (!integration.Settings.isMatriz())
        return;
    TMovimento head(integration.Erp);
    head.StatusEcommerce = pedido.Status.StatusORM;
    rules.FillSaleSituation(head, pedido.Status);
    if (pedido.Status.StatusORM == seCancelado) {
        TMovimentoItens items(integration.Erp);
        items.Emissao = QDate();
        items.Where = Format(" MOI_MOV = %d and %s", pedido.Codigo, items.Diferente());
        items.GeraLancto(tmUpdate);
    }
    head.Where = Format(" MOV_COD = %d and %s", pedido.Codigo, head.Diferente());
    head.GeraLancto(tmUpdate);
}

QDate ProximoDiaUtil(QDate day)
{
    return day.dayOfWeek() >= Qt::Saturday ? day.addDays(Qt::Sunday + 1 - day.dayOfWeek()) : day;
}
