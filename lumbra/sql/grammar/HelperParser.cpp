#include "lumbra/sql/grammar/HelperParser.h"

#include "lumbra/sql/grammar/BaseParser.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"

std::unique_ptr<TSQLStmt> ParseSingleStatement(const QString& sql)
{
    TSQLiteBaseParser parser(sql);
    std::unique_ptr<TSQLStmt> statement = parser.TakeSingleStatement();
    if (!statement)
        FailParsing(parser.GetFriendlyErrorMessage());
    return statement;
}

void FailParsing(const QString& details)
{
    throw Exception(Localize("Parsing unsuccessful: ") + details);
}
