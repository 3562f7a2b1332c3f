#include "lumbra/core/Identifiers.h"

#include "tests/lumbra/core/MemoryDatabase.h"
#include "tests/support/Testing.h"

using testing::ElementsAre;

namespace {

class Identifiers : public testing::Test {
protected:
    void TearDown() override { SetIdentifierQuoteChars("[]"); }
};

const QStringList HostileNames = {"x",
                                  "[x]",
                                  "\"x\"",
                                  "`x`",
                                  "'x'",
                                  "[x]; drop table keep; --]",
                                  "\"; drop table keep; --\"",
                                  "a]b",
                                  "a\"b",
                                  "a.b",
                                  "a;b",
                                  "*",
                                  "order",
                                  " x ",
                                  "",
                                  "it's",
                                  "[",
                                  "\"",
                                  "größe"};

TEST_F(Identifiers, EveryNameReachesItsOwnTableInSQLite)
{
    for (const char* pair : {"[]", "\"\""}) {
        SetIdentifierQuoteChars(pair);
        TMemoryDatabase database;
        database.Execute("create table keep(a)");
        for (const QString& name : HostileNames)
            database.Execute("create table " + QuoteName("main", name) + "(a)");
        EXPECT_EQ(database.Execute("select name from sqlite_master"), QStringList("keep") + HostileNames);
    }
}

TEST_F(Identifiers, NamesSurviveEveryRoutineThatUnquotesAndQuotesAgain)
{
    for (const QString& name : HostileNames) {
        const QString written = QuoteName("MAIN", name);
        SCOPED_TRACE(written);
        for (const auto routine : {RequoteQualifiedName, NormalizeQualifiedName, QualifyWithMainSchema})
            EXPECT_EQ(SplitQualifiedName(routine(written)), (TQualifiedName{"MAIN", name}));
        EXPECT_EQ(UnquoteIdentifier(RemoveMainSchema(written)), name);
        EXPECT_EQ(UnquoteIdentifier(QuoteIdentifierIfNeeded(QuoteName(name))), name);
    }
    EXPECT_EQ(SplitIdentifierList(JoinQuotedNames(HostileNames, u';'), u';'), HostileNames);
}

TEST_F(Identifiers, OnlyOneWholeTokenCountsAsQuoted)
{
    const std::pair<QString, QString> cases[] = {
        {"Order", "[Order]"},
        {"", "[]"},
        {" * ", " * "},
        {"[a b]", "[a b]"},
        {"[a[b]", "[a[b]"},
        {R"("a""b")", R"("a""b")"},
        {"`a`", "`a`"},
        {"a]", R"("a]")"},
        {"[x]; drop table keep; --]", R"("[x]; drop table keep; --]")"},
        {R"("a"."b")", R"(["a"."b"])"},
        {R"("a"")", R"(["a""])"},
        {"'", "[']"},
    };
    for (const auto& [typed, quoted] : cases)
        EXPECT_EQ(QuoteIdentifier(typed), quoted);
}

TEST_F(Identifiers, QuotePairMustHaveTwoCharacters)
{
    EXPECT_THROW(SetIdentifierQuoteChars(""), Exception);
    EXPECT_THROW(SetIdentifierQuoteChars("[[]"), Exception);
    EXPECT_EQ(QuoteName("a"), "[a]");
}

TEST_F(Identifiers, DisplayFormsQuoteOnlyWhatIsNotPlain)
{
    EXPECT_THAT(QuoteIdentifierListIfNeeded({"select", "[a_1]", "größe", "1a", "a b", "", "*", "'*'"}),
                ElementsAre("select", "a_1", "größe", "[1a]", "[a b]", "[]", "*", "[*]"));
    EXPECT_EQ(QuoteOptionalIdentifierIfNeeded("[]"), "");
    EXPECT_EQ(JoinIdentifierList({"a", "b c"}, TQuoting::IfNeeded, u','), "a, [b c]");
    EXPECT_EQ(JoinIdentifierList({"a", "[b]"}, TQuoting::Always, u';'), "[a];[b]");
}

TEST_F(Identifiers, QualifiedNamesSplitAtDotsOutsideQuotes)
{
    EXPECT_EQ(SplitQualifiedName(""), TQualifiedName{});
    EXPECT_EQ(SplitQualifiedName("t"), (TQualifiedName{"", "t"}));
    EXPECT_EQ(SplitQualifiedName(R"([a.b]."c"".d")"), (TQualifiedName{"a.b", "c\".d"}));
    EXPECT_EQ(SplitQualifiedName("a.b.c"), (TQualifiedName{"a", "b"}));
    EXPECT_EQ(SplitQualifiedName3("a.b"), (TQualifiedName3{"", "a", "b"}));
    EXPECT_EQ(SplitQualifiedName3("a.b.c"), (TQualifiedName3{"a", "b", "c"}));
    EXPECT_FALSE(IsQualifiedName("[a.b]"));
    EXPECT_EQ(QuoteQualifiedName("[]", "t"), "[t]");
    EXPECT_EQ(QuoteQualifiedName3("p", "s", "t"), "[p].[s].[t]");
    EXPECT_EQ(RequoteQualifiedName("t.*"), "[t].*");
    EXPECT_EQ(QualifyWithMainSchema("[t]"), "main.t");
    EXPECT_EQ(RemoveMainSchema("temp.[t]"), "temp.[t]");
}

TEST_F(Identifiers, ComparisonsIgnoreQuotesAndOnlyASCIICase)
{
    EXPECT_TRUE(ContainsIdentifier({"b", "[NAME]"}, "\"name\""));
    EXPECT_FALSE(SameIdentifier("Ä", "ä"));
    EXPECT_FALSE(SameIdentifier("\"[x]\"", "x"));
    EXPECT_TRUE(ContainsQualifiedName({"MAIN.\"t\""}, "[main].T"));
    EXPECT_TRUE(SameQualifiedName("s.\"t\"", "[s].t", Qt::CaseSensitive));
    EXPECT_FALSE(SameQualifiedName("s.T", "s.t", Qt::CaseSensitive));
    EXPECT_LT(CompareUnquotedText("[a]", "B"), 0);
}

TEST_F(Identifiers, ListsSkipWholeQuotedTokens)
{
    const std::pair<QString, QStringList> cases[] = {
        {"", {}},
        {"a; b ;", {"a", "b"}},
        {";a", {"", "a"}},
        {R"("a]b";[c])", {"a]b", "c"}},
        {R"([a"b];"c;d";`e;f`)", {"a\"b", "c;d", "e;f"}},
        {"O'Brien;b", {"O'Brien", "b"}},
        {"it's;that's", {"it's", "that's"}},
    };
    for (const auto& [text, items] : cases)
        EXPECT_EQ(SplitIdentifierList(text, u';'), items) << text;
}

} // namespace
