#include "erp/vendora/orders/Controllers.h"

#include "erp/vendora/orders/Venda.h"

namespace {

bool ImportsSales(const TIntegration& integration)
{
    return integration.Settings.TipoImportacao == TEnumTipoImportacao::Venda;
}

QString ImportedNumbersSql(const TIntegration& integration)
{
    // Sales from before MOV_INT2 was kept belong to whichever integration asks.
    if (ImportsSales(integration))
        return "select MOV_INT from MOVIMENTO where MOV_EMP = :EMP and MOV_FIL = :FIL and MOV_ORI = 20 "
               "and (MOV_INT2 = :ECO or MOV_INT2 is null) and MOV_INT between :LOWEST and :HIGHEST";
    if (integration.Settings.isMatriz())
        return "select PED_INT from PEDIDO where PED_EMP = :EMP and PED_ECM = :ECO and PED_ORI = 20 "
               "and PED_INT between :LOWEST and :HIGHEST";
    return "select PED_IDE from PEDIDO where PED_ECO = :ECO and PED_IDE between :LOWEST and :HIGHEST";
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

QSet<qint64> TControllerPedido::importados(const TIntegration& integration, qint64 lowest, qint64 highest)
{
    QSet<qint64> numbers;
    for (const TFirebirdRow row :
         integration.Open(ImportedNumbersSql(integration),
                          {{"FIL", integration.Settings.FilialFaturamento}, {"LOWEST", lowest}, {"HIGHEST", highest}}))
        numbers << row.Field(0).AsInt64();
    return numbers;
}

bool TControllerPedido::gravarUmaVez(const TIntegration& integration, qint64 numero, const std::function<void()>& write)
{
    bool isNew = false;
    integration.RunLocked([&] {
        isNew = importados(integration, numero, numero).isEmpty();
        if (isNew)
            write();
    });
    return isNew;
}

bool TControllerPedido::salvar(const TIntegration& integration, const TDAOPedidoStatus& statuses, TVOPedido pedido)
{
    RequireImportKind(integration);
    statuses.Converter(pedido.Status);
    if (ImportsSales(integration) && pedido.Status.StatusORM == seErro)
        return false;

    const auto write = ImportsSales(integration)         ? TDAOVenda::Gerar
                       : integration.Settings.isMatriz() ? TDAOPedido::Matriz
                                                         : TDAOPedido::Filial;
    gravarUmaVez(integration, pedido.Integracao, [&] {
        pedido.Pagamento.ORMForma = TDAOPagamento::ConverterFormaParaORM(integration, pedido.Pagamento);
        pedido.Pagamento.ORMCondicao = TDAOPagamento::ConverterCondicaoParaORM(integration, pedido.Pagamento);
        write(integration, pedido);
    });
    return true;
}

QList<TVOPedido> TControllerPedido::status(const TIntegration& integration)
{
    if (integration.Settings.TipoImportacao == TEnumTipoImportacao::Nenhum)
        return {};
    return ImportsSales(integration) ? TDAOVenda::Status(integration) : TDAOPedido::Status(integration);
}

void TControllerPedido::atualizar(const TIntegration& integration, const TDAOPedidoStatus& statuses, TVOPedido pedido)
{
    RequireImportKind(integration);
    statuses.Converter(pedido.Status);
    if (pedido.Status.StatusORM == seErro)
        throw Exception("Status Ecommerce '" + pedido.Status.Id + "' não cadastrado, verifique!");
    const auto update = ImportsSales(integration) ? TDAOVenda::Atualizar : TDAOPedido::Atualizar;
    integration.RunLocked([&] { update(integration, pedido); });
}

void TControllerPedido::RequireImportKind(const TIntegration& integration)
{
    if (integration.Settings.TipoImportacao == TEnumTipoImportacao::Nenhum)
        throw EStepEnded("Importação de pedidos ou vendas desabilitado.");
}
