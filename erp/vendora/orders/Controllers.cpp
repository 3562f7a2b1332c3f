#include "erp/vendora/orders/Controllers.h"

#include "erp/vendora/orders/Venda.h"

namespace {

QString ImportedNumbersSql(const TIntegration& integration)
{
    // Sales from before MOV_INT2 was kept belong to whichever integration asks.
    if (integration.Settings.ImportsSales())
        return "select MOV_INT, MOV_ECS from MOVIMENTO where MOV_EMP = :EMP and MOV_FIL = :FIL and MOV_ORI = 20 "
               "and (MOV_INT2 = :ECO or MOV_INT2 is null) and MOV_INT between :LOWEST and :HIGHEST";
    if (integration.Settings.isMatriz())
        return "select PED_INT, PED_ECS from PEDIDO where PED_EMP = :EMP and PED_ECM = :ECO and PED_ORI = 20 "
               "and PED_INT between :LOWEST and :HIGHEST";
    // A branch has only the situation.
    return "select PED_IDE, iif(PED_SIT = 'I', 3, 0) from PEDIDO where PED_ECO = :ECO and PED_IDE between :LOWEST and "
           ":HIGHEST";
}

} // namespace

QDate TControllerEcommerce::buscarUltimaImportacao(const TIntegration& integration)
{
    const TFirebirdRows rows = integration.Open(
        "select coalesce(ECO_DUI, ECO_DII) from ECOMMERCE where ECO_COD = :ECO" + integration.AndCompany("ECO_EMP"));
    if (rows.IsEmpty())
        throw Exception("A integração não existe mais");
    return rows.Row(0).Field(0).AsDate();
}

void TControllerEcommerce::atualizarUltimaImportacao(const TIntegration& integration, QDate day)
{
    integration.RunLocked([&] {
        integration.ExecSQL("update ECOMMERCE set ECO_DUI = :DUI where ECO_COD = :ECO" +
                                integration.AndCompany("ECO_EMP"),
                            {{"DUI", day}});
    });
}

QHash<qint64, int> TControllerPedido::importados(const TIntegration& integration, qint64 lowest, qint64 highest)
{
    QHash<qint64, int> orders;
    for (const TFirebirdRow row :
         integration.Open(ImportedNumbersSql(integration),
                          {{"FIL", integration.Settings.FilialFaturamento}, {"LOWEST", lowest}, {"HIGHEST", highest}}))
        orders.insert(row.Field(0).AsInt64(), row.Field(1).AsInteger());
    return orders;
}

bool TControllerPedido::gravarUmaVez(const TIntegration& integration, qint64 numero, const std::function<void()>& write)
{
    bool isNew = false;
    try {
        integration.RunLocked([&] {
            isNew = importados(integration, numero, numero).isEmpty();
            if (!isNew)
                return;
            integration.Trace(TOrderEvent::OrderIsNew);
            write();
        });
    } catch (const Exception&) {
        integration.Trace(TOrderEvent::RolledBack);
        throw;
    }
    integration.Trace(TOrderEvent::Committed);
    return isNew;
}

TSavedOrder TControllerPedido::salvar(const TIntegration& integration, const TDAOPedidoStatus& statuses,
                                      TVOPedido pedido, const TOrderRules& rules)
{
    RequireImportKind(integration);
    const TVOEcommerce& settings = integration.Settings;
    statuses.Converter(pedido.Status);
    if (settings.ImportsSales() && pedido.Status.StatusORM == seErro)
        throw EOrderRefused(rules.DescribeUnmappedSale(pedido.Status));

    const auto write = settings.ImportsSales() ? TDAOVenda::Gerar
                       : settings.isMatriz()   ? TDAOPedido::Matriz
                                               : TDAOPedido::Filial;
    TSavedOrder saved;
    saved.IsNew = gravarUmaVez(integration, pedido.Integracao, [&] {
        rules.MapPayment(integration, pedido.Pagamento);
        const TFoundItems items = rules.FindItems(integration, pedido.Items);
        if (!items.Unknown.isEmpty()) {
            saved.LeftOut = items.DescribeUnknown();
            pedido.Observacao += (pedido.Observacao.isEmpty() ? "" : "\r") + saved.LeftOut;
        }
        write(integration, rules, pedido, items.Lines);
    });
    return saved;
}

QList<TVOPedido> TControllerPedido::status(const TIntegration& integration, const TOrderRules& rules)
{
    QList<TVOPedido> open;
    if (rules.UpdatesBothKinds() || integration.Settings.ImportsSales())
        open += TDAOVenda::Status(integration);
    if (rules.UpdatesBothKinds() || integration.Settings.TipoImportacao == TEnumTipoImportacao::Pedido)
        open += TDAOPedido::Status(integration);
    return open;
}

void TControllerPedido::atualizar(const TIntegration& integration, const TDAOPedidoStatus& statuses, TVOPedido pedido,
                                  const TOrderRules& rules)
{
    if (!rules.UpdatesBothKinds())
        RequireImportKind(integration);
    statuses.Converter(pedido.Status);
    if (pedido.Status.StatusORM == seErro)
        throw Exception(pedido.Status.DescribeUnmapped());
    const auto update = pedido.IsSale ? TDAOVenda::Atualizar : TDAOPedido::Atualizar;
    integration.RunLocked([&] { update(integration, rules, pedido); });
    integration.Trace(TOrderEvent::StatusWritten);
}

void TControllerPedido::RequireImportKind(const TIntegration& integration)
{
    if (integration.Settings.TipoImportacao == TEnumTipoImportacao::Nenhum)
        throw EStepEnded("Importação de pedidos ou vendas desabilitado.");
}
