#include "erp/vendora/stock/Marks.h"

#include "erp/foundation/models/Properties.h"
#include "platform/rtl/Format.h"

TChanges<TFirebirdRows> ReadMarkedChanges(const TIntegration& integration, const QString& highestSql,
                                          const QString& selectSql, const TFirebirdParams& params)
{
    TChanges<TFirebirdRows> changes =
        ReadChanges(integration.Erp, highestSql, selectSql, integration.WithKey(params), integration.Options.Patience);
    if (!changes.Complete)
        integration.Log("Há uma transação aberta no banco: os dados serão enviados de novo.");
    return changes;
}

void MoveMark(const TIntegration& integration, const QString& column, qint64 stamp)
{
    integration.ExecSQL(
        Format("update ECOMMERCE set %0:s = :STAMP where ECO_COD = :ECO and coalesce(%0:s, 0) < :STAMP", column) +
            integration.AndCompany("ECO_EMP"),
        {{"STAMP", stamp}});
}

QString BySize(const QString& prefix, const QString& otherwise)
{
    QString expression = "case ECE_TAM";
    for (int position = 1; position <= SizeCount; ++position)
        expression += Format(" when %d then %s", position, SizeColumn(prefix, position));
    return expression + " else " + otherwise + " end";
}
