#include "lumbra/sql/Splitter.h"
#include "lumbra/sql/Tokenizer.h"
#include "tests/support/Testing.h"

using enum TTokenType;
using testing::ElementsAre;

namespace {

const QString Trigger = "CREATE TRIGGER t AFTER UPDATE ON a BEGIN\n"
                        "  UPDATE b SET x = CASE WHEN y THEN 1 END;\n"
                        "  SELECT 1+CASE 1 WHEN 1 THEN 2 END, end FROM b ORDER BY end;\n"
                        "  SELECT ';END;'; -- done\n"
                        "End /* of t */ ;";

} // namespace

TEST(Splitter, CutsOnlyAtSemicolonsOutsideQuotesAndComments)
{
    const QStringList scripts[] = {
        {"select 1;", "select 2"},
        {"select 'a;''b', \"c;\", [d;'], `e;'`;", "select 2;", "\n"},
        {"select 1 -- one; it's\n- 2 /* two; ' */;", "select 4/2;"},
        {"select 1;", "select 'open; select 2; select 3; "},
        {"select [open; select 2;"},
        {" /* only; */ -- comments;"},
        {";", ";"},
    };
    for (const QStringList& statements : scripts) {
        EXPECT_EQ(FastSplitSQL(statements.join("")), statements);
        EXPECT_EQ(SafeSplitSQL(statements.join("")), statements);
    }
    EXPECT_THAT(SplitSQL(""), ElementsAre());
}

TEST(Splitter, KeepsTriggersWhole)
{
    for (const QString start : {"CREATE", "create temp", "CREATE/**/TEMPORARY", "explain create", "\uFEFFcreate\f"}) {
        const QString trigger = start + Trigger.sliced(QString("CREATE").size());
        EXPECT_THAT(SplitSQL(trigger + "\nselect 1;"), ElementsAre(trigger, "select 1;"));
    }
    EXPECT_THAT(SplitSQL("create table a(trigger);begin;end;"),
                ElementsAre("create table a(trigger);", "begin;", "end;"));
    EXPECT_THAT(SplitSQL(Trigger.chopped(1)), ElementsAre(Trigger.section(" /* of", 0, 0), " /* of t */ "));
}

TEST(Splitter, KeepsWhatStandsBetweenStatementsOnlyWithoutTriggers)
{
    EXPECT_THAT(SplitSQL(" a; /*1*/ b /*2*/"), ElementsAre(" a;", " /*1*/ b /*2*/"));
    EXPECT_THAT(SplitSQL(" a; /*create*/ b /*trigger*/"), ElementsAre(" a;", "b", " /*trigger*/"));
}

TEST(Splitter, LosesNothingBehindANulCharacter)
{
    const QString script = QString("a;b") + QChar() + ";c;";
    EXPECT_EQ(FastSplitSQL(script).join(""), script);
    EXPECT_EQ(SafeSplitSQL(script).join(""), script);
}

TEST(SplitCache, AnswersOnlyTheVerySameText)
{
    for (const QString script : {"select 'é';", "select 'e\u0301';", "SELECT 'é';"})
        EXPECT_THAT(SplitSQL(script), ElementsAre(script));
}

TEST(SplitCache, DropsTheOldestAndKeepsALargeTextOnlyWhileItIsTheNewest)
{
    const QStringList first = SplitSQL("select 'first';");
    for (int i = 1; i < 64; ++i)
        SplitSQL("select " + QString::number(i));
    EXPECT_TRUE(SplitSQL("select 'first';").isSharedWith(first));

    const QString large(2'000'000, u'x');
    EXPECT_TRUE(SplitSQL(large).isSharedWith(SplitSQL(large)));
    EXPECT_FALSE(SplitSQL("select 'first';").isSharedWith(first));
    EXPECT_TRUE(large.isDetached());
}

TEST(Tokenizer, GivesEachTokenItsTextAndKind)
{
    using TTokens = QList<std::pair<QString, TTokenType>>;
    const std::pair<QString, TTokens> cases[] = {
        {".set :a = 'x''y'",
         {{".", ttDot}, {"set", ttUnknown}, {":a", ttParam}, {"=", ttPredicate}, {"'x''y'", ttLiteral}}},
        {"a!=-5||b+c",
         {{"a!", ttUnknown}, {"=", ttPredicate}, {"-5", ttUnknown}, {"||", ttPredicate}, {"b+c", ttUnknown}}},
        {".5 0x1F 1.2.3 1e-3+4 t1",
         {{".5", ttNumber},
          {"0x1F", ttNumber},
          {"1.2.3", ttNumber},
          {"1e-3", ttNumber},
          {"+4", ttUnknown},
          {"t1", ttUnknown}}},
        {"a/*c*//b--d", {{"a", ttUnknown}, {"/", ttPredicate}, {"b", ttUnknown}}},
        {"x'0A' 'open [too", {{"x", ttUnknown}, {"'0A'", ttLiteral}, {"'open", ttUnknown}, {"[too", ttUnknown}}},
    };
    for (const auto& [text, expected] : cases) {
        TTokens actual;
        for (const TToken& token : Tokenize(text)) {
            actual.append({token.Value, token.TokenType});
            EXPECT_EQ(text.mid(token.StartPos - 1, token.Size), token.Value);
        }
        EXPECT_EQ(actual, expected) << text;
    }
}

TEST(Tokenizer, RebuildsTextWithoutCommentsInLinesOfTwentyOne)
{
    EXPECT_EQ(RebuildSQLFromTokens(" select a . b, -- note\n c"), "select a.b , c");
    EXPECT_EQ(RebuildSQLFromTokens(QString("x ").repeated(23)), QString("x ").repeated(20) + "x\r\nx x");
}
