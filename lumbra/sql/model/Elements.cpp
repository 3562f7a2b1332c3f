#include "lumbra/sql/model/Elements.h"

#include "lumbra/sql/SQLBuilder.h"

QString TSQLBase::GetText() const
{
    return TSQLBuilder().Append(*this).ToString();
}

QString TSQLStmtList::GetText() const
{
    TSQLBuilder sql;
    for (const auto& statement : *this)
        sql.Append(statement).Append(";").NewLine();
    return sql.ToString();
}
