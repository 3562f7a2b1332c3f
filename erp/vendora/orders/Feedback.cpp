#include "erp/vendora/orders/Feedback.h"

#include "erp/foundation/models/Properties.h"
#include "erp/vendora/stock/Marks.h"
#include "platform/rtl/Text.h"

namespace {

const QString SinceTheMark =
    " and PED_UAT > coalesce(ECO_UAP, 0) and PED_UAT <= :UPTO order by PED_UAT, PED_COD, PEI_COD";

TChanges<TFirebirdRows> ReadBranchRows(const TIntegration& integration)
{
    return ReadMarkedChanges(integration, "select max(PED_UAT) from PEDIDO where PED_ECO = :ECO",
                             "select PED_COD, PED_UAT, PED_IDE as NUMERO, PED_STS as STATUS, PEI_IDE, PEI_QTD "
                             "from PEDIDO left join ECOMMERCE on ECO_COD = PED_ECO "
                             "left join PEDIDOITENS on PEI_PED = PED_COD and PEI_UAT > coalesce(ECO_UAP, 0) "
                             "where PED_ECO = :ECO" +
                                 SinceTheMark);
}

/// Grouped orders have no number in the shop.
TChanges<TFirebirdRows> ReadHeadOfficeRows(const TIntegration& integration)
{
    QString quantities;
    for (int position = 1; position <= SizeCount; ++position)
        quantities += ", " + SizeColumn("PEI_Q", position);
    return ReadMarkedChanges(integration, "select max(PED_UAT) from PEDIDO where PED_EMP = :EMP and PED_ECM = :ECO",
                             "select PED_COD, PED_UAT, PED_INT as NUMERO, PED_ECS as STATUS, PEI_IDE" + quantities +
                                 " from PEDIDO left join ECOMMERCE on ECO_EMP = PED_EMP and ECO_COD = PED_ECM "
                                 "left join PEDIDOITENS on PEI_PED = PED_COD "
                                 "where PED_EMP = :EMP and PED_ECM = :ECO and PED_INT <> 0" +
                                 SinceTheMark);
}

QList<TItemChange> BranchItems(const TFirebirdRow& row)
{
    if (row["PEI_IDE"].IsNull())
        return {};
    return {{row["PEI_IDE"].AsInt64(), row["PEI_QTD"].AsInt64()}};
}

/// A row holds all sizes of a product, and names the shop's items as "size-code,size-code".
QList<TItemChange> HeadOfficeItems(const TFirebirdRow& row)
{
    QList<TItemChange> items;
    for (const QString& identifier : row["PEI_IDE"].AsString().split(',')) {
        const std::optional<qint64> size = TryStrToInt64(identifier.section('-', 0, 0));
        const std::optional<qint64> code = TryStrToInt64(identifier.section('-', 1));
        if (code && size && *size <= SizeCount)
            items.append({*code, row[SizeColumn("PEI_Q", std::max(int(*size), 1))].AsInt64()});
    }
    return items;
}

} // namespace

TOrderChanges ReadOrderChanges(const TIntegration& integration)
{
    const bool atHeadOffice = integration.Settings.isMatriz();
    const TChanges<TFirebirdRows> read = atHeadOffice ? ReadHeadOfficeRows(integration) : ReadBranchRows(integration);

    TOrderChanges changes{.UpTo = read.UpTo, .Complete = read.Complete};
    std::optional<int> codigo;
    for (const TFirebirdRow row : read.Rows) {
        if (std::exchange(codigo, row["PED_COD"].AsInteger()) != row["PED_COD"].AsInteger())
            changes.Rows.append({row["PED_UAT"].AsInt64(), row["NUMERO"].AsInt64(), row["STATUS"].AsInt64()});
        changes.Rows.last().Items += atHeadOffice ? HeadOfficeItems(row) : BranchItems(row);
    }
    return changes;
}

void ConfirmOrderChanges(const TIntegration& integration, const TOrderChanges& changes, const TOrderChange& last)
{
    if (changes.Complete)
        integration.RunLocked([&] { MoveMark(integration, "ECO_UAP", last.Stamp); });
}
