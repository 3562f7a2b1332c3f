#include "erp/vendora/orders/Pedido.h"

#include "erp/vendora/orders/Cliente.h"
#include "platform/rtl/Format.h"

QList<TOrderLine> RequireLines(const TIntegration& integration, const TVOPedido& pedido)
{
    if (pedido.Pagamento.ORMForma < 1)
        throw EOrderRefused("Forma de pagamento não cadastrada! " + pedido.Pagamento.GetDescricao());
    const TFoundItems items = TDAOEcommerceEstoque::BuscarItens(integration, pedido.Items);
    if (!items.Unknown.isEmpty())
        throw EOrderRefused(items.DescribeUnknown());
    if (items.Lines.isEmpty())
        throw EOrderRefused("Pedido sem itens");
    return items.Lines;
}

void TOrderItemRows::Add(const TOrderLine& line, const QString& identifier)
{
    const bool isNew = !Has(line.Produto);
    TPedidoItens& row = FRows.try_emplace(line.Produto, FErp).first->second;
    if (isNew) {
        row.Codigo = 0;
        row.Pedido = FPedido;
        row.Empresa = FEmpresa;
        row.Produto = line.Produto;
        row.Grade = line.Grade;
        row.AtualizaEstEcommerce = taeSim;
        row.Usuario = 1;
        row.Where = " PEI_COD = :PEI_COD ";
    } else if (row.ValorUnitario.Get() > Currency() && row.ValorUnitario.Get() != line.Valor) {
        row.PrecoPorTamanho = "S";
    }
    row.Qtde[line.Tamanho] = row.Qtde[line.Tamanho] + line.Quantidade;
    row.Sol[line.Tamanho] = row.Qtde[line.Tamanho];
    row.Quantidade = row.Quantidade.Get() + Currency::FromInteger(line.Quantidade);
    row.QuantidadeSolicitada = row.Quantidade;
    row.Valor[line.Tamanho] = line.Valor;
    row.ValorUnitario = line.Valor;
    row.IDEcommerce = isNew ? identifier : row.IDEcommerce.Get() + ',' + identifier;
    row.GeraLancto(isNew ? tmInsert : tmUpdate);
}

void TDAOPedido::Matriz(const TIntegration& integration, const TVOPedido& pedido)
{
    const QList<TOrderLine> lines = RequireLines(integration, pedido);
    const TVOCliente cliente = pedido.Cliente.Cut({});

    TPedido head(integration.Erp);
    FillHead(head, integration, pedido, TDAOCliente::Cadastrar(integration, cliente));
    head.GeraLancto(tmInsert);
    GravaEntregaPedido(integration, head.Codigo, cliente);

    TOrderItemRows rows(integration, head);
    for (const TOrderLine& line : lines)
        rows.Add(line, Format("%d-%d", line.Tamanho, line.Integracao));
}

void TDAOPedido::FillHead(TPedido& head, const TIntegration& integration, const TVOPedido& pedido, int colaborador)
{
    const TVOEcommerce& settings = integration.Settings;
    head.Codigo = 0;
    head.Empresa = settings.Empresa;
    head.Sequencial = 0;
    head.Filial = settings.Filial;
    head.FilialSolicitante = settings.FilialFaturamento;
    head.Pauta = settings.Pauta;
    head.Transportador = settings.Transportador;
    head.Representante = settings.Representante;
    head.Ecommerce = settings.ID;
    head.StatusEcommerce = pedido.Status.StatusORM;

    head.Origem = TPedido::oriPedEcommerce;
    head.TipoPedido = tpPedidoCliente;
    head.Situacao = spAnalise;
    head.PreVenda = 0;
    head.Usuario = 1;
    head.AtualizaEstEcommerce = tcSim;
    head.DataInclusao = integration.Now();

    head.Integracao = pedido.Integracao;
    head.Colaborador = colaborador;
    head.Emissao = pedido.Emissao;
    head.Obs = pedido.Observacao;
    head.TotalPedido = pedido.Total;
    head.Desconto = pedido.Desconto;
    head.PercDesconto = pedido.PercentualDesconto;
    head.PercAcrescimo = pedido.PercentualAcrescimo;
    head.ValorFrete = pedido.Frete;
    head.SituacaoFrete = pedido.Frete > Currency() ? sftPago : sftAPagar;
    head.FormaPagto = pedido.Pagamento.ORMForma;
    head.CondicaoPagto = pedido.Pagamento.ORMCondicao;
    head.ObsFinanceira = pedido.Pagamento.GetObservacao();
}

void TDAOPedido::Filial(const TIntegration& integration, const TVOPedido& pedido)
{
    const TVOCliente cliente = pedido.Cliente.Cut({});
    TDAOCliente::Cadastrar(integration, cliente);
    const int codigo = InsertBranchHead(integration, BranchColumns(pedido, cliente));

    const TFoundItems items = TDAOEcommerceEstoque::BuscarItens(integration, pedido.Items);
    for (const TOrderLine& line : items.Lines)
        InsertBranchItem(integration, codigo, line);
    if (!items.Unknown.isEmpty())
        integration.Log(Format("Pedido %d: %s", pedido.Integracao, items.DescribeUnknown()));
}

TFirebirdParams TDAOPedido::BranchColumns(const TVOPedido& pedido, const TVOCliente& cliente)
{
    return {{"PED_DTE", pedido.Emissao},
            {"PED_IDE", pedido.Integracao},
            {"PED_NRO", QString::number(pedido.Integracao)},
            {"PED_IDF", pedido.Integracao},
            {"PED_STS", pedido.Status.Id},
            {"PED_TPC", cliente.GetTipoDocumento()},
            {"PED_INC", cliente.Documento},
            {"PED_NOM", cliente.Nome},
            {"PED_FUN", {}},
            {"PED_EFPD", pedido.Pagamento.GetDescricao()},
            {"PED_EQTP", pedido.Pagamento.GetQuantidadeParcela()},
            {"PED_TOT", QVariant::fromValue(pedido.Total)},
            {"PED_ACR", QVariant::fromValue(pedido.Acrescimo)},
            {"PED_DES", QVariant::fromValue(pedido.Desconto)},
            {"PED_VFR", QVariant::fromValue(pedido.Frete)},
            {"PED_OBS", pedido.Observacao}};
}

int TDAOPedido::InsertBranchHead(const TIntegration& integration, const TFirebirdParams& columns)
{
    QStringList names;
    for (const auto& [name, value] : columns)
        names << name;
    const int codigo = TDAOProvider::GeraCodigo(integration, "GEN_PED_COD");
    integration.ExecSQL(Format("insert into PEDIDO (PED_COD, PED_ECO, %s) values (:COD, :ECO, :%s)", names.join(", "),
                               names.join(", :")),
                        columns + TFirebirdParams{{"COD", codigo}});
    return codigo;
}

void TDAOPedido::InsertBranchItem(const TIntegration& integration, int pedido, const TOrderLine& line)
{
    integration.ExecSQL(
        "insert into PEDIDOITENS (PEI_COD, PEI_PED, PEI_IDE, PEI_PRO, PEI_TAM, PEI_QTS, PEI_QTD, PEI_PRU, PEI_EST) "
        "values (gen_id(GEN_PEI_COD, 1), :PED, :IDE, :PRO, :TAM, :QTD, :QTD, :PRU, 'S')",
        {{"PED", pedido},
         {"IDE", line.Integracao},
         {"PRO", line.Produto},
         {"TAM", line.Tamanho},
         {"QTD", line.Quantidade},
         {"PRU", QVariant::fromValue(line.Valor)}});
}

QList<TVOPedido> TDAOPedido::Status(const TIntegration& integration)
{
    return OpenOrdersOf(
        integration.Open(integration.Settings.isMatriz()
                             ? "select PED_COD, PED_INT from PEDIDO where PED_EMP = :EMP and PED_ORI = 20 and PED_ECS "
                               "< 2 and PED_ECM = :ECO"
                             : "select PED_COD, PED_IDE from PEDIDO where PED_SIT in ('N', 'D') and PED_ECO = :ECO"));
}

void TDAOPedido::Atualizar(const TIntegration& integration, const TVOPedido& pedido)
{
    const TVOPedidoStatus& status = pedido.Status;
    if (integration.Settings.isMatriz()) {
        TPedido head(integration.Erp);
        head.StatusEcommerce = status.StatusORM;
        head.Situacao = status.SituacaoORM == spErro ? spDigitacao : status.SituacaoORM;
        head.Where = Format(" PED_COD = %d", pedido.Codigo);
        return head.GeraLancto(tmUpdate);
    }
    if (status.SituacaoORM == spErro)
        throw Exception("Situacao Ecommerce não identificada, verifique!");
    integration.ExecSQL("update PEDIDO set PED_STS = :STS, PED_SIT = :SIT where PED_COD = :COD",
                        {{"STS", status.Id}, {"SIT", status.GetSituacaoAsString()}, {"COD", pedido.Codigo}});
}

QList<TVOPedido> OpenOrdersOf(const TFirebirdRows& rows)
{
    QList<TVOPedido> orders;
    for (const TFirebirdRow row : rows)
        orders.append({.Integracao = row.Field(1).AsInteger(), .Codigo = row.Field(0).AsInteger()});
    return orders;
}

int TDAOProvider::GeraCodigo(const TIntegration& integration, const QString& generator)
{
    try {
        return integration.Open("select Gen_ID(" + generator + ",1) from RDB$DATABASE").Row(0).Field(0).AsInteger();
    } catch (const EFirebirdError& failure) {
        throw Exception("Erro ao gerar o generators -> " + failure.Message(), std::current_exception());
    }
}
