#include "erp/vendora/orders/Pedido.h"

#include "erp/vendora/orders/Cliente.h"
#include "platform/rtl/Format.h"

void TOrderItemRows::Add(const TOrderLine& line, const QString& identifier)
{
    const auto [entry, isNew] = FRows.try_emplace(line.Produto, FIntegration.Erp);
    TPedidoItens& row = entry->second;
    if (isNew)
        Begin(row, line);
    else if (row.ValorUnitario.Get() > Currency() && row.ValorUnitario.Get() != line.Valor)
        row.PrecoPorTamanho = "S";

    const int solicitada = line.Solicitada.value_or(line.Quantidade);
    if (line.Tamanho <= SizeCount) {
        row.Qtde[line.Tamanho] = row.Qtde[line.Tamanho] + line.Quantidade;
        row.Sol[line.Tamanho] = row.Sol[line.Tamanho] + solicitada;
        row.Valor[line.Tamanho] = line.Valor;
    }
    row.Quantidade = row.Quantidade.Get() + Currency::FromInteger(line.Quantidade);
    row.QuantidadeSolicitada = row.QuantidadeSolicitada.Get() + Currency::FromInteger(solicitada);
    row.ValorUnitario = line.Valor;
    row.IDEcommerce = isNew ? identifier : row.IDEcommerce.Get() + ',' + identifier;

    FIntegration.Trace(isNew ? TOrderEvent::BeforeNewItem : TOrderEvent::BeforeFurtherSize);
    row.GeraLancto(isNew ? tmInsert : tmUpdate);
    FIntegration.Trace(isNew ? TOrderEvent::AfterNewItem : TOrderEvent::AfterFurtherSize);
}

void TOrderItemRows::Begin(TPedidoItens& row, const TOrderLine& line) const
{
    row.Codigo = 0;
    row.Pedido = FHead.Codigo;
    row.Empresa = FHead.Empresa;
    row.Produto = line.Produto;
    if (line.Grade)
        row.Grade = *line.Grade;
    row.AtualizaEstEcommerce = FHead.AtualizaEstEcommerce == tcSim ? taeSim : taeNao;
    row.Usuario = 1;
    row.Where = " PEI_COD = :PEI_COD ";
}

void TDAOPedido::Matriz(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido,
                        const QList<TOrderLine>& lines)
{
    TPedido head(integration.Erp);
    FillHead(head, integration, pedido, rules.FindBuyer(integration, pedido.Cliente));
    rules.FillOrder(head, integration, pedido);
    integration.Trace(TOrderEvent::BeforeHead);
    head.GeraLancto(tmInsert);
    integration.Trace(TOrderEvent::AfterHead);
    if (rules.HasOrderDelivery(pedido.Cliente))
        GravaEntregaPedido(integration, head.Codigo, pedido.Cliente.Cut(rules.Widths.OrderDelivery));

    TOrderItemRows rows(integration, head);
    for (const TOrderLine& line : lines)
        rows.Add(line, rules.Identifier(line));
}

void TDAOPedido::FillHead(TPedido& head, const TIntegration& integration, const TVOPedido& pedido, int colaborador)
{
    const TVOEcommerce& settings = integration.Settings;
    head.Codigo = 0;
    head.Empresa = settings.Empresa;
    head.Sequencial = 0;
    head.Pauta = settings.Pauta;
    head.Transportador = settings.Transportador;
    head.Representante = settings.Representante;
    head.Ecommerce = settings.ID;

    head.Origem = TPedido::oriPedEcommerce;
    head.TipoPedido = tpPedidoCliente;
    head.Situacao = spAnalise;
    head.PreVenda = 0;
    head.Usuario = 1;
    head.AtualizaEstEcommerce = tcSim;

    head.Integracao = pedido.Integracao;
    head.Colaborador = colaborador;
    head.Emissao = pedido.Emissao;
    head.Obs = pedido.Observacao;
    head.TotalPedido = pedido.Total;
}

void TDAOPedido::Filial(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido,
                        const QList<TOrderLine>& lines)
{
    rules.FindBuyer(integration, pedido.Cliente);
    const TFirebirdParams shared{{"PED_DTE", pedido.Emissao},
                                 {"PED_IDE", pedido.Integracao},
                                 {"PED_NRO", QString::number(pedido.Integracao)},
                                 {"PED_INC", pedido.Cliente.Documento},
                                 {"PED_TOT", QVariant::fromValue(pedido.Total)},
                                 {"PED_OBS", pedido.Observacao}};
    const int codigo = InsertBranchHead(integration, shared + rules.BranchColumns(pedido));
    for (const TOrderLine& line : lines)
        InsertBranchItem(integration, codigo, line);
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
        "values (gen_id(GEN_PEI_COD, 1), :PED, :IDE, :PRO, :TAM, :QTS, :QTD, :PRU, 'S')",
        {{"PED", pedido},
         {"IDE", line.Integracao},
         {"PRO", line.Produto},
         {"TAM", line.Tamanho},
         {"QTS", line.Solicitada.value_or(line.Quantidade)},
         {"QTD", line.Quantidade},
         {"PRU", QVariant::fromValue(line.Valor)}});
}

QList<TVOPedido> TDAOPedido::Status(const TIntegration& integration)
{
    const QString sql = integration.Settings.isMatriz()
                            ? "select PED_COD, PED_INT from PEDIDO "
                              "where PED_EMP = :EMP and PED_ORI = 20 and PED_ECS < 2 and PED_ECM = :ECO"
                            : "select PED_COD, PED_IDE from PEDIDO where PED_SIT in ('N', 'D') and PED_ECO = :ECO";
    return OpenOrdersOf(integration.Open(sql), TEnumTipoImportacao::Pedido);
}

void TDAOPedido::Atualizar(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido)
{
    const TVOPedidoStatus& status = pedido.Status;
    if (integration.Settings.isMatriz()) {
        TPedido head(integration.Erp);
        head.StatusEcommerce = status.StatusORM;
        rules.FillOrderSituation(head, status);
        head.Where = Format(" PED_COD = %d and %s", pedido.Codigo, head.Diferente());
        return head.GeraLancto(tmUpdate);
    }
    if (status.SituacaoORM == spErro)
        throw Exception("Situacao Ecommerce não identificada, verifique!");
    integration.ExecSQL("update PEDIDO set PED_STS = :STS, PED_SIT = :SIT where PED_COD = :COD "
                        "and (PED_STS is distinct from :STS or PED_SIT is distinct from :SIT)",
                        {{"STS", status.Id}, {"SIT", status.GetSituacaoAsString()}, {"COD", pedido.Codigo}});
}

QList<TVOPedido> OpenOrdersOf(const TFirebirdRows& rows, TEnumTipoImportacao kind)
{
    QList<TVOPedido> orders;
    for (const TFirebirdRow row : rows)
        orders.append({.Integracao = row.Field(1).AsInteger(),
                       .Codigo = row.Field(0).AsInteger(),
                       .IsSale = kind == TEnumTipoImportacao::Venda});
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
