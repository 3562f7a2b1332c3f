#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"
#include "tests/support/Testing.h"

#include <QUuid>

#include <limits>

namespace {

constexpr qint64 Largest = std::numeric_limits<qint64>::max();

Currency Money(const QString& text)
{
    return Currency::TryParse(text).value();
}

} // namespace

TEST(Text, FindsAPartAtAnyPlaceInAnyCase)
{
    for (int padding = 0; padding < 9; ++padding) {
        const QString lead = QString("trigg4er").left(padding);
        EXPECT_TRUE(ContainsText(lead + "TriggeR", u"tRIGGER")) << lead;
        EXPECT_FALSE(ContainsText(lead + "trigge2", u"TRIGGER")) << lead;
    }
    EXPECT_FALSE(ContainsText(u"ä", u"Ä"));
    EXPECT_TRUE(ContainsText(u"", u""));
}

TEST(Format, FillsWidthsPrecisionsAndIndexes)
{
    EXPECT_EQ(Format("%5d|%-5d|%.3d|%.3d|%x", 42, 42, 7, -7, 255), "   42|42   |007|-007|FF");
    EXPECT_EQ(Format("%f %.1f %8.3f %g", 1234.5, 2, 0.5, 0.1), "1234.50 2.0    0.500 0.1");
    EXPECT_EQ(Format("%1:s %0:s %s, 100%% %.2s", "a", "%s", "xyz"), "%s a %s, 100% xy");
    EXPECT_EQ(Format("%d", -Largest - 1), "-9223372036854775808");
}

TEST(Format, RefusesFormatsThatDoNotFitTheirArguments)
{
    EXPECT_RAISES(Format("%s %s", "one"), EConvertError, "No argument for format '%s %s'");
    for (const char* format : {"%d", "%n", "%", "%99999999999:s"})
        EXPECT_THROW(Format(format, "text"), EConvertError) << format;
}

TEST(Localize, AnswersEnglishUntilItIsRedirectedOnce)
{
    EXPECT_EQ(Localize("%d rows", 3), "3 rows");
    LocalizeHook().Redirect([](const QString&) { return "%d Zeilen"; });
    EXPECT_EQ(Localize("%d rows", 3), "3 Zeilen");
    EXPECT_RAISES(LocalizeHook().Redirect({}), EAssertionFailed, "RedirectCode: Another hook is already installed");
    LocalizeHook().Restore();
}

TEST(Text, FoldsOnlyAsciiLetters)
{
    EXPECT_EQ(UpperCase(u"straße é"), "STRAßE é");
    EXPECT_TRUE(SameText("Main", "mAIN"));
    EXPECT_FALSE(SameText("é", "É"));
    EXPECT_LT(CompareText(u"ab", u"ABC"), 0);
    EXPECT_FALSE(EndsText(".sqlite", "ite"));
}

TEST(Text, NumbersReadBackExactlyAndNothingElseIsANumber)
{
    for (const double number : {0.1, -997148.13218108, 1e15, 100000.0, 5e-324, 1.7976931348623157e308})
        EXPECT_EQ(TryStrToFloat(FloatToStr(number)), number);
    EXPECT_EQ(FloatToStr(1000000), "1000000");
    for (const char* text : {"", "1,5", "1 2", "nan", "inf", "1e999", "+-1", "0x10"})
        EXPECT_FALSE(TryStrToFloat(QString(text))) << text;
    EXPECT_FALSE(TryStrToInt64(u"9223372036854775808"));
}

TEST(Currency, IsExactAndRoundsHalvesToEven)
{
    EXPECT_EQ(Money("922337203685477.5807").Scaled(), Largest);
    EXPECT_EQ((Money("0.1") + Money("0.2")).ToString(), "0.3");
    EXPECT_EQ((Money("10.01") / Money("2")).Rounded(2).ToString(2), "5.00");
    EXPECT_EQ((Money("-10.03") * Money(".5")).Rounded(2).ToString(2), "-5.02");
    EXPECT_EQ(Money("-0.005").ToString(2), "-0.01");
    EXPECT_EQ(Money("-0.004").ToString(2), "0.00");
    EXPECT_EQ(Money("1.5e2"), Currency::FromDouble(150));
    EXPECT_FALSE(Currency::TryParse(u"922337203685478"));
    EXPECT_THROW(Currency::FromScaled(Largest) + Money("1"), EConvertError);
    EXPECT_THROW(Money("1") / Currency(), EConvertError);
}

TEST(DateTime, IsOneContinuousCountThatFormatsWhateverItHolds)
{
    const std::pair<double, const char*> cases[] = {
        {0.5, "1899-12-30 12:00:00.000"},
        {-0.25, "1899-12-29 18:00:00.000"},
        {UnixDateDelta - 1e-10, "1970-01-01 00:00:00.000"},
        {1e300, "9999-12-31 23:59:59.999"},
        {-std::numeric_limits<double>::infinity(), "0001-01-01 00:00:00.000"},
        {std::numeric_limits<double>::quiet_NaN(), "1899-12-30 00:00:00.000"},
    };
    for (const auto& [value, text] : cases)
        EXPECT_EQ(FormatDateTime("yyyy-mm-dd hh:nn:ss.zzz", value), text);
    EXPECT_EQ(FormatDateTime("dd/MM/yy'T'hh:mm", EncodeDate(2020, 1, 5) + EncodeTime(7, 8)), "05/01/20T07:08");
}

TEST(DateTime, IsReadInTheOrderOfItsFormat)
{
    EXPECT_EQ(StrToDateTime(u"31/01/2020 10:20:30.5", "dd/mm/yyyy"),
              EncodeDate(2020, 1, 31) + EncodeTime(10, 20, 30, 500));
    EXPECT_EQ(StrToDateTime(u"06:00"), 0.25);
    for (const char* text : {"", "2021-02-29", "2020-01", "2020-01-01 25:00", "2020-01-01 10", "today"})
        EXPECT_FALSE(TryStrToDateTime(QString(text))) << text;
}

TEST(Variants, AreOrderedAcrossTypes)
{
    const std::pair<QVariant, QVariant> ascending[] = {
        {QVariant(), QString()},
        {true, false},
        {9, "10"},
        {"10", "9"},
        {"B", "a"},
        {9007199254740992.0, qint64(9007199254740993)},
        {VarFrom(Money("1.5")), 2},
        {VarFrom(EncodeDate(2020, 1, 31)), "2020-02-01"},
        {QByteArray("a\0a", 3), QByteArray("a\0b", 3)},
    };
    for (const auto& [smaller, larger] : ascending) {
        SCOPED_TRACE(testing::PrintToString(larger));
        EXPECT_TRUE(VarCompare(smaller, larger) < 0);
        EXPECT_TRUE(VarCompare(larger, smaller) > 0);
        EXPECT_TRUE(VarSameValue(smaller, smaller));
    }
    EXPECT_THROW(VarCompare(1, "one"), EVariantError);
    EXPECT_FALSE(VarSameValue(1, "one"));
}

TEST(Variants, ComputeInTheWiderType)
{
    const std::pair<QVariant, QString> cases[] = {
        {VarAdd("1", "2"), "12"},
        {VarAdd("1", 2), "3"},
        {VarAdd(true, 1), "0"},
        {VarMultiply(Largest, 2), "18446744073709552000"},
        {VarDivide(1, 4), "0.25"},
        {VarSubtract(VarFrom(Money("1.1")), 1), "0.1"},
        {VarAdd(VarFrom(EncodeDate(2020, 2, 28)), 1.5), "2020-02-29 12:00:00"},
        {VarSubtract(VarFrom(EncodeDate(2020, 3, 1)), "2020-02-28"), "2"},
        {VarAnd(true, 6), "6"},
        {VarOr(false, true), "True"},
        {VarNot(true), "False"},
        {VarNot(5), "-6"},
    };
    for (const auto& [result, text] : cases)
        EXPECT_EQ(VarToStr(result), text);
    EXPECT_TRUE(VarIsNull(VarAdd(1, {})));
    EXPECT_EQ(VarToInt64(2.5), 2);
    EXPECT_THROW(VarDivide(1, 0), EVariantError);
    EXPECT_THROW(VarToInt64(1e19), EVariantError);
}

TEST(Variants, AGuidReadsInCapitals)
{
    const QString text = "{A866EA1B-3556-4C6C-88EC-D117AC9A533B}";
    EXPECT_EQ(VarToStr(QUuid(text)), text);
}
