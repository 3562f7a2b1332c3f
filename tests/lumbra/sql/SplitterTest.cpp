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

QStringList Split(const QString& script)
{
    return SplitSQL(script).ToStringList();
}

/// A list from the cache shares its pieces with the one that was put there.
bool AreShared(const TStatementList& a, const TStatementList& b)
{
    return a.begin() == b.begin();
}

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
        EXPECT_EQ(FastSplitSQL(statements.join("")).ToStringList(), statements);
        EXPECT_EQ(SafeSplitSQL(statements.join("")).ToStringList(), statements);
    }
    EXPECT_THAT(Split(""), ElementsAre());
}

TEST(Splitter, KeepsTriggersWhole)
{
    for (const QString start : {"CREATE", "create temp", "CREATE/**/TEMPORARY", "explain create",
                                "explain query plan create temp", "oops create", "\uFEFFcreate\f"}) {
        const QString trigger = start + Trigger.sliced(QString("CREATE").size());
        EXPECT_THAT(Split(trigger + "\nselect 1;"), ElementsAre(trigger, "select 1;"));
    }
    EXPECT_THAT(Split(";" + Trigger), ElementsAre(";", Trigger));
    EXPECT_THAT(Split("create table a(trigger);begin;end;"), ElementsAre("create table a(trigger);", "begin;", "end;"));
    EXPECT_THAT(Split(Trigger.chopped(1)), ElementsAre(Trigger.section(" /* of", 0, 0), " /* of t */ "));
}

TEST(Splitter, KeepsWhatStandsBetweenStatementsOnlyWithoutTriggers)
{
    EXPECT_THAT(Split(" a; /*1*/ b /*2*/"), ElementsAre(" a;", " /*1*/ b /*2*/"));
    EXPECT_THAT(Split(" a; /*create*/ b /*trigger*/"), ElementsAre(" a;", "b", " /*trigger*/"));
}

TEST(Splitter, LosesNothingBehindANulCharacter)
{
    const QString script = QString("a;b") + QChar() + ";c;";
    EXPECT_EQ(FastSplitSQL(script).ToStringList().join(""), script);
    EXPECT_EQ(SafeSplitSQL(script).ToStringList().join(""), script);
}

TEST(Splitter, CopiesNoTextAndKeepsItAlive)
{
    for (const auto split : {FastSplitSQL, SafeSplitSQL}) {
        QString script = "select 1;select 2;";
        const QChar* buffer = script.constData();
        const TStatementList statements = split(script);
        script.fill(u'x');
        EXPECT_EQ(statements.begin()->data(), buffer);
        EXPECT_EQ(statements.value(1), "select 2;");
        EXPECT_EQ(statements.value(2), "");
    }
}

TEST(SplitCache, AnswersOnlyTheVerySameText)
{
    for (const QString script : {"select 'é';", "select 'e\u0301';", "SELECT 'é';"})
        EXPECT_THAT(Split(script), ElementsAre(script));
}

TEST(SplitCache, DropsTheOldestAndKeepsALargeTextOnlyWhileItIsTheNewest)
{
    const TStatementList first = SplitSQL("select 'first';");
    for (int i = 1; i < 64; ++i)
        SplitSQL("select " + QString::number(i));
    EXPECT_TRUE(AreShared(SplitSQL("select 'first';"), first));

    const QString large(2'000'000, u'x');
    EXPECT_TRUE(AreShared(SplitSQL(large), SplitSQL(large)));
    EXPECT_FALSE(AreShared(SplitSQL("select 'first';"), first));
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
