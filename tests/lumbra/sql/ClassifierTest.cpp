#include "lumbra/sql/Classifier.h"
#include "tests/support/Testing.h"

using namespace Classifier;
using enum TSQLTokenType;

TEST(StatementClassifier, GivesEachTokenItsRole)
{
    const struct {
        QString Text;
        TSQLTokenType Command;
        QList<TSQLTokenType> Kinds;
    } cases[] = {
        {"", stUnknown, {}},
        {"select t.a from orders t",
         stSelect,
         {stSelect, stTableName, stDot, stFieldName, stFrom, stTableName, stTableAlias}},
        {"select db.t.a", stSelect, {stSelect, stDatabaseName, stDot, stTableName, stDot, stFieldName}},
        {"select a + b, [from] = 1",
         stSelect,
         {stSelect, stExpression, stOperator, stExpression, stComma, stFieldName, stPredicate, stNumber}},
        {"CREATE temp TABLE if not exists plan (key int, primary key (key))",
         stCreateTable,
         {stCreateTable, stIfNotExists, stTableName, stOpenParen, stFieldName, stFieldType, stComma, stPrimaryKey,
          stOpenParen, stPrimaryKeyFieldName, stCloseParen, stCloseParen}},
        {"attach 'a.db' as other", stAttach, {stAttach, stFileName, stAs, stDatabaseName}},
        {"insert into main.t (a",
         stInsert,
         {stInsert, stInto, stDatabaseName, stDot, stTableName, stOpenParen, stFieldName}},
        {"drop view v", stDropView, {stDropView, stViewName}},
        {"create temp", stUnknown, {stCreate, stTemporary}},
    };
    TSQLParser parser;
    for (const auto& [text, command, kinds] : cases) {
        parser.SetText(text);
        QList<TSQLTokenType> actual;
        for (const TSQLToken& token : parser.Tokens())
            actual.append(token.SQLToken);
        EXPECT_EQ(actual, kinds) << text;
        EXPECT_EQ(parser.GetSQLCommand(), command) << text;
    }
}

TEST(StatementClassifier, MergesKeywordsAcrossComments)
{
    const TSQLParser parser("select 1 Order /* it */ by 1");
    ASSERT_EQ(parser.GetTokenCount(), 4);
    const TSQLToken& merged = parser.GetTokens(2);
    EXPECT_EQ(merged.Value, "Order by");
    EXPECT_EQ(parser.GetText().mid(merged.StartPos - 1, merged.Size), "Order /* it */ by");
    EXPECT_EQ(parser.GetTokens(3).Section, stOrderBy);
    EXPECT_THROW(parser.GetTokens(4), EListError);
}

TEST(StatementClassifier, OpensNoSectionInsideParenthesesOrForDelete)
{
    EXPECT_EQ(TSQLParser("select 1 where a in (select b from c) and d").Tokens().last().Section, stWhere);
    EXPECT_EQ(TSQLParser("delete x").Tokens().last().Section, stUnknown);
}
