#include "lumbra/core/dataset/Expr.h"
#include "lumbra/core/dataset/Like.h"
#include "platform/rtl/Variants.h"
#include "tests/support/Testing.h"

namespace {

QVariant Evaluate(const QString& text)
{
    const QVariantHash record = {
        {"Qty", 20},
        {"Big", qint64(9007199254740993)},
        {"[Unit price]", 2.5},
        {"[it's \"x\"]", 1},
        {"\"a]\"\"b\"", 2},
        {"Name", "O''Neil"},
        {"Julian", VarFrom(TDateTime(2458879.9309027777 - 2415018.5))},
        {"Created", VarFrom(EncodeDate(2020, 1, 31) + EncodeTime(10, 20, 30, 500))},
    };
    TDLExpr expr;
    expr.OnGetIdentifier = [&](const QString& identifier, QVariant& value) { value = record.value(identifier); };
    expr.SetExpression(text);
    return expr.Execute();
}

} // namespace

TEST(FilterExpression, GivesTheValueOfItsText)
{
    const std::pair<QString, QVariant> cases[] = {
        {"", {}},
        {"(Qty > 5) AND (Qty < 10)", false},
        {"Qty > 50 AND Qty < 10", true}, // ((Qty > 50) AND Qty) < 10
        {"1 + 2 * 3 - 4 / 8", 6.5},
        {"-Qty + 1.5E1 + .5e+1", 0.0},
        {"Big = 9007199254740993", true},
        {"Big = 9007199254740992", false},
        {"[Unit price] >= 2.5", true},
        {"[it's \"x\"] + \"a]\"\"b\"", 3},
        {"Qty between 1 and 20", true},
        {"Qty IN 1, 20, 3", true},
        {"Qty IN 1", false},
        {"Created = '2020-01-31 10:20:30.500'", true},
        {"'2020-02-01' <= Created", false},
        {"Julian = '2020-01-31 10:20:30'", true},
        {"Name LIKE 'o''''n%'", true},
        {"Name NOT LIKE '_'", true},
        {"Missing LIKE '%'", false},
        {"Missing IS NULL", true},
        {"Missing IS NOT NULL", false},
        {"Missing = NULL", true},
        {"Missing < 5", {}},
        {"(Missing < 5) OR (Qty = 20)", true},
        {"NOT ((Missing < 5) AND FALSE)", true},
    };
    for (const auto& [text, value] : cases)
        EXPECT_EQ(Evaluate(text), value) << text;
}

TEST(FilterExpression, ThatDoesNotParseIsReportedInsteadOfEvaluated)
{
    const std::pair<QString, QString> cases[] = {
        {"Qty IN (1, 2)", "\")\" expected"},
        {"Qty = 1\tOR TRUE", "EOF expected"},
        {"Qty % 2", "EOF expected"},
        {"Name = 'open", "invalid Term"},
        {"Qty * NOT 1", "invalid Factor"},
        {"Name IS 1", "\"NULL\" expected"},
        {"Qty = 9223372036854775808", "Error: 201"},
        {QString(100'000, u'('), "Invalid filter"},
    };
    for (const auto& row : cases)
        EXPECT_TRUE(RaisedMessage<EDatabaseError>([&] { Evaluate(row.first); }).contains(row.second)) << row.second;
    EXPECT_THROW(Evaluate("Created > 'soon'"), EConvertError);
}

TEST(FilterExpression, OfAnyLengthNeedsNoStack)
{
    EXPECT_EQ(Evaluate("0" + QString(" + 1").repeated(20'000)), 20'000);
}

TEST(Like, MatchesAsSQLDoes)
{
    const std::tuple<QString, QString, bool> cases[] = {
        {"abc", "A%", true},
        {"abc", "_b_", true},
        {"ab", "a", false},
        {"", "%", true},
        {"", "_", false},
        {"É", "é", false},
        {"😀", "_", true},
        {"abcabd", "%ab_", true},
        {"abcab", "%ab_", false},
        {"50%", "50\\%", true},
        {"505", "50\\%", false},
        {"a", "a\\", false},
        {QString(5000, u'a'), QString("%a").repeated(50) + "%b", false},
    };
    for (const auto& [subject, pattern, matches] : cases)
        EXPECT_EQ(MatchLikePattern(subject, pattern, {.Escape = u'\\'}), matches) << pattern;
    EXPECT_TRUE(LikeMatch(u"it's", "it''s"));
}

TEST(FilterExpression, ReadsTimesWithTheSeparatorsThatAreSet)
{
    TDLExpr expr;
    expr.OnGetIdentifier = [](const QString&, QVariant& value) {
        value = VarFrom(EncodeDate(2020, 1, 31) + EncodeTime(10, 20, 30, 500));
    };
    expr.SetDateFormat("dd.mm.yyyy");
    expr.SetTimeFormat("hh.nn.ss");
    expr.SetDecimalSeparator(u',');
    expr.SetExpression("(Created = '31.01.2020 10.20.30,500') AND (Created > '31.01.2020')");
    EXPECT_EQ(expr.Execute(), QVariant(true));
}
