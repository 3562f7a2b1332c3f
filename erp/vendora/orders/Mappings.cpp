#include "erp/vendora/orders/Mappings.h"

#include "erp/foundation/Lookup.h"
#include "platform/rtl/Text.h"

namespace {

const TCodeTable<TStatusEcommerce> StatusLetters{{{sePendente, "P"}, {seAprovado, "A"}, {seCancelado, "C"}}, seErro};

QString LinksWithProducts(const TIntegration& integration)
{
    return " from ECOMMERCEESTOQUE join PRODUTO on PRO_COD = ECE_PRO" + integration.AndCompany("PRO_EMP") +
           " where ECE_ECO = :ECO" + integration.AndCompany("ECE_EMP");
}

} // namespace

TDAOPedidoStatus::TDAOPedidoStatus(const TIntegration& integration)
{
    for (const TFirebirdRow row : integration.Open(
             "select ECS_STM, ECS_DSM, ECS_STE, ECS_STP, ECS_INT from ECOMMERCESTATUS where ECS_ECO = :ECO" +
             integration.AndCompany("ECS_EMP"))) {
        const TVOPedidoStatus status{.Id = row["ECS_STM"].AsString(),
                                     .Descricao = row["ECS_DSM"].AsString(),
                                     .StatusORM = StatusLetters.ValueOf(row["ECS_STE"].AsString()),
                                     .SituacaoORM =
                                         SituacaoPedidoCodes.Find(row["ECS_STP"].AsString()).value_or(spErro)};
        FMappings.append({status, row["ECS_INT"].AsString() == "S"});
    }
}

QString TDAOPedidoStatus::ControlarImportacao() const
{
    QString ids = "|";
    for (const TMapping& mapping : FMappings) {
        if (mapping.Imported)
            ids += mapping.Status.Id + '|';
    }
    return ids;
}

void TDAOPedidoStatus::Converter(TVOPedidoStatus& status) const
{
    status.StatusORM = ConverterParaORM(status.Id);
    status.SituacaoORM = ConverterParaSituacao(status.Id);
}

QString TDAOPedidoStatus::BuscarCodigoPorPlataforma(const QString& descricao) const
{
    for (const TMapping& mapping : FMappings) {
        if (mapping.Status.Descricao.compare(descricao, Qt::CaseInsensitive) == 0)
            return mapping.Status.Id;
    }
    return {};
}

const TDAOPedidoStatus::TMapping& TDAOPedidoStatus::Find(const QString& id) const
{
    static const TMapping Missing{.Status = {.Descricao = "Não encontrado"}, .HasRow = false};
    const auto found = std::find_if(FMappings.begin(), FMappings.end(),
                                    [&](const TMapping& mapping) { return mapping.Status.Id == id; });
    return found == FMappings.end() ? Missing : *found;
}

int TDAOPagamento::ConverterFormaParaORM(const TIntegration& integration, const TVOPagamento& pagamento)
{
    if (!integration.Settings.isMatriz())
        return 0;
    const QString sql =
        "select ECF_FPA from ECOMMERCEFORMA where ECF_EMP = :EMP and ECF_ECO = :ECO and upper(ECF_DFM) = " +
        AnyWidth("DFM");
    return integration.FindInteger(sql, {{"DFM", LookupText(pagamento.GetDescricaoORM())}}).value_or(0);
}

int TDAOPagamento::ConverterCondicaoParaORM(const TIntegration& integration, const TVOPagamento& pagamento)
{
    const int parcelas = pagamento.GetQuantidadeParcela();
    return parcelas == 1 ? CondicaoAVista(integration) : CondicaoParcelada(integration, parcelas);
}

int TDAOPagamento::CondicaoAVista(const TIntegration& integration)
{
    return integration.FindInteger("select CDP_COD from CONDICAOPAGTO where CDP_TIP = 'F' and CDP_C01 = 0").value_or(1);
}

int TDAOPagamento::CondicaoParcelada(const TIntegration& integration, int parcelas)
{
    const QString sql = "select CDP_COD from CONDICAOPAGTO where CDP_TIP = 'M' and CDP_NRP = :NRP";
    return integration.FindInteger(sql, {{"NRP", parcelas}}).value_or(1);
}

QString TFoundItems::DescribeUnknown() const
{
    if (Unknown.isEmpty())
        return "Pedido sem itens";
    QStringList names;
    for (const TVOPedidoItem& item : Unknown)
        names << item.Describe();
    return "Item sem produto no ERP: " + names.join(", ");
}

std::optional<int> PositionInGrid(const TFirebirdRow& grid, const QString& nome)
{
    for (int position = 1; position <= SizeCount; ++position) {
        const TFirebirdField size = grid[SizeColumn("GRD_G", position)];
        if (!size.IsNull() && TrimRight(size.AsString()) == Trim(nome))
            return position;
    }
    return std::nullopt;
}

TFoundItems TDAOEcommerceEstoque::BuscarItens(const TIntegration& integration, const QList<TVOPedidoItem>& items)
{
    const QString sql =
        "select PRO_COD, PRO_GRD, ECE_TAM" + LinksWithProducts(integration) + " and ECE_IDI = :IDI and ECE_IDI <> 0";
    TFoundItems found;
    for (const TVOPedidoItem& item : items) {
        const TFirebirdRows links = integration.Open(sql, {{"IDI", item.Integracao}});
        if (links.IsEmpty()) {
            found.Unknown << item;
            continue;
        }
        const TFirebirdRow link = links.Row(0);
        // A product without sizes has position 0, and keeps its quantities in the first size.
        found.Lines.append(
            {item, link["PRO_COD"].AsInteger(), link["PRO_GRD"].AsInteger(), std::max(link["ECE_TAM"].AsInteger(), 1)});
    }
    return found;
}

qint64 TDAOEcommerceEstoque::buscarIntegracaoPorCodigoCompostoEPosicaoGrade(const TIntegration& integration,
                                                                            const QString& codigo)
{
    const std::optional<qint64> position = codigo.size() > 2 ? TryStrToInt64(codigo.last(2)) : std::nullopt;
    if (!position)
        return 0;
    const TFirebirdRows links = integration.Open("select ECE_IDI" + LinksWithProducts(integration) +
                                                     " and ECE_TAM = :TAM and PRO_CCP = " + AnyWidth("CCP"),
                                                 {{"TAM", *position}, {"CCP", LookupText(codigo.chopped(2))}});
    return links.IsEmpty() ? 0 : links.Row(0).Field(0).AsInt64();
}

std::optional<int> TDAOEcommerceEstoque::BuscarPosicaoTamanho(const TIntegration& integration, int produto,
                                                              const QString& nome)
{
    const TFirebirdRows grids =
        integration.Open("select GRADE.* from PRODUTO join GRADE on GRD_COD = PRO_GRD where PRO_COD = :PRO" +
                             integration.AndCompany("PRO_EMP"),
                         {{"PRO", produto}});
    return grids.IsEmpty() ? std::nullopt : PositionInGrid(grids.Row(0), nome);
}

qint64 TDAOEcommerceEstoque::UltimaInclusaoReferencia(const TIntegration& integration)
{
    const QString sql =
        "select max(ECE_IDI) from ECOMMERCEESTOQUE where ECE_ECO = :ECO" + integration.AndCompany("ECE_EMP");
    return integration.Open(sql).Row(0).Field(0).AsInt64();
}
