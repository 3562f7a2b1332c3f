#include "lumbra/ui/highlighters/SqlHighlighter.h"

#include "platform/rtl/Rtti.h"
#include "tests/support/Testing.h"

namespace {

/// The tokens of a text as "Attribute(token)", without the blanks between them.
QString Tokens(TSynCustomHighlighter& highlighter, const QString& text)
{
    QStringList tokens;
    highlighter.ResetRange();
    for (const QString& line : text.split('\n')) {
        for (highlighter.SetLine(line); !highlighter.GetEol(); highlighter.Next()) {
            const QString attribute = highlighter.GetTokenAttribute()->GetName();
            if (attribute != "Space")
                tokens << attribute + "(" + highlighter.GetToken().toString() + ")";
        }
    }
    return tokens.join(' ');
}

TEST(SqlHighlighter, CutsEachDialectIntoItsTokens)
{
    const struct {
        TSQLDialect Dialect;
        const char* Text;
        const char* Expected;
    } cases[] = {
        {sqlSQLite, "select [my t].x,`t` \"a\"\"b\"",
         "ReservedWord(select) DelimitedIdentifier([my t]) Symbol(.) Identifier(x) Symbol(,) "
         "DelimitedIdentifier(`t`) DelimitedIdentifier(\"a\"\"b\")"},
        {sqlSQLite, "@v :p ?", "Variable(@v) Symbol(:) Identifier(p) Symbol(?)"},
        {sqlSQLite, "abs ABS integer rowid", "Function(abs) Function(ABS) DataType(integer) Identifier(rowid)"},
        {sqlSQLite, "señor größe", "Identifier(señor) Identifier(größe)"},
        {sqlSQLite, "2024-01-31 1..5", "Number(2024-01-31) Number(1) Symbol(.) Symbol(.) Number(5)"},
        {sqlSQLite, "1--it's\nend", "Number(1) Comment(--it's) ReservedWord(end)"},
        {sqlSQLite, "a/*/ b\n\nc */ d", "Identifier(a) Comment(/*/ b) Comment(c */) Identifier(d)"},
        {sqlSQLite, "'a''b\n' or '\nx", "String('a') String('b) String(') ReservedWord(or) String(') String(x)"},
        {sqlSQLite, "\"open\nx", "DelimitedIdentifier(\"open) Identifier(x)"},
        {sqlSQLite, "<<= <> => || //", "Symbol(<<=) Symbol(<) Symbol(>) Symbol(=>) Symbol(||) Symbol(/) Symbol(/)"},
        {sqlStandard, "a-b--c", "Identifier(a-b) Comment(--c)"},
        {sqlStandard, "[a]", "Symbol([) Identifier(a) Symbol(])"},
        {sqlMySQL, "'a\\'b' /*! x */ # y", "String('a\\'b') ConditionalComment(/*! x */) Comment(# y)"},
        {sqlOracle, ":v a$b rem it's", "Variable(:v) Identifier(a$b) Comment(rem it's)"},
        {sqlMSSQL2K, "@@x @y", "Identifier(@@x) Variable(@y)"},
        {sqlNexus, "a // b", "Identifier(a) Comment(// b)"},
    };
    TZentSynSQLSyn highlighter;
    for (const auto& row : cases) {
        highlighter.SetSQLDialect(row.Dialect);
        EXPECT_EQ(Tokens(highlighter, row.Text), row.Expected) << row.Text;
    }
}

TEST(SqlHighlighter, ANulCharacterDoesNotEndTheLine)
{
    TZentSynSQLiteSyn highlighter;
    EXPECT_EQ(Tokens(highlighter, QString("a") + QChar(0) + "or"), "Identifier(a) ReservedWord(or)");
}

TEST(SqlHighlighter, OwnNamesDoNotOverrideTheDialectsWords)
{
    TZentSynSQLiteSyn highlighter;
    highlighter.GetTableNames()->AddStrings({"Planets", "order"});
    highlighter.GetFunctionNames()->AddStrings({"planets", "mass"});
    EXPECT_EQ(Tokens(highlighter, "PLANETS order mass"), "TableName(PLANETS) ReservedWord(order) Function(mass)");
    EXPECT_TRUE(highlighter.IsKeyword(u"Mass"));
    EXPECT_FALSE(highlighter.IsKeyword(u"planets"));
}

TEST(SqlHighlighter, AssignCopiesEverythingWithOneNotice)
{
    TZentSynSQLiteSyn source;
    for (int i = 0; i < source.GetAttrCount(); ++i)
        source.GetAttribute(i)->SetForeground(clRed);

    TZentSynSQLSyn copy;
    std::vector<THighlighterChange> notices;
    copy.HookAttrChangeEvent([&](THighlighterChange change) { notices.push_back(change); });
    copy.Assign(source);
    EXPECT_EQ(copy.GetSQLDialect(), sqlSQLite);
    EXPECT_EQ(copy.GetVariableAttri()->GetForeground(), clRed);

    copy.Assign(source);
    source.GetKeyAttri()->SetStyle(fsItalic);
    TClass::Of<TZentSynSQLSyn>().GetProperty("KeyAttri").SetObject(&copy, source.GetKeyAttri());
    EXPECT_EQ(copy.GetKeyAttri()->GetStyle(), fsItalic);
    EXPECT_THAT(notices, testing::ElementsAre(THighlighterChange::Syntax, THighlighterChange::Looks));
}

} // namespace
