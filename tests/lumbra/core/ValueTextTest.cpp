#include "lumbra/core/SQLLiterals.h"
#include "lumbra/core/values/DataCompare.h"
#include "lumbra/core/values/DataConversion.h"
#include "lumbra/core/values/GUIDVariant.h"
#include "lumbra/core/values/GroupedNumbers.h"
#include "lumbra/core/values/StringBuilder.h"
#include "platform/rtl/Variants.h"
#include "tests/lumbra/core/MemoryDatabase.h"
#include "tests/support/Testing.h"

#include <QLocale>
#include <QScopeGuard>

#include <cmath>
#include <random>

namespace {

const QUuid SampleGUID("{01020304-0506-0708-090A-0B0C0D0E0F10}");

TEST(SQLLiterals, FloatsAreShortWhereSQLiteAllowsIt)
{
    const std::pair<double, QString> cases[] = {
        {1234.5, "1234.5"},  {0.1, "0.1"},          {0, "0"},      {0.1 + 0.2, "0.30000000000000004"},
        {INFINITY, "9e999"}, {-INFINITY, "-9e999"}, {NAN, "null"}, {-997148.13218108, "-997148.13218107994"}};
    for (const auto& [value, literal] : cases)
        EXPECT_EQ(FloatToSQLLiteral(value), literal);
}

TEST(SQLLiterals, SQLiteReadsFloatsBackUnchanged)
{
    TMemoryDatabase database;
    std::mt19937_64 random(1);
    std::uniform_real_distribution<double> mantissa(-10, 10);
    for (int i = 0; i < 60'000; ++i) {
        const int exponent = i % 2 == 0 ? i % 30 - 12 : i % 560 - 280;
        const double value = mantissa(random) * std::pow(10.0, exponent);
        ASSERT_EQ(database.ReadDouble(FloatToSQLLiteral(value)), value) << FloatToSQLLiteral(value);
    }
}

TEST(SQLLiterals, BlobsGoToTextAndBack)
{
    EXPECT_EQ(BytesToBlobLiteral("\x0A\xFF"), "x'0AFF'");
    EXPECT_EQ(BytesToBlobLiteral({}), "''");
    EXPECT_EQ(GUIDToBlobLiteral(SampleGUID), "x'0403020106050807090A0B0C0D0E0F10'");
    const std::pair<QString, QByteArray> cases[] = {
        {"X'0aFF'", "\x0A\xFF"}, {"x''", ""}, {"'it''s'", "it''s"}, {"'", "'"}, {"x'", "x'"}, {"é", "é"}};
    for (const auto& [text, bytes] : cases)
        EXPECT_EQ(BlobLiteralToBytes(text), bytes);
    EXPECT_RAISES(BlobLiteralToBytes(u"x'0AF'"), EConvertError, "Conversion error hex to string");
    EXPECT_RAISES(BlobLiteralToBytes(u"x'0G'"), EConvertError, "Conversion error hex to string");
}

TEST(GroupedNumbers, GroupsMustHaveThreeDigits)
{
    const TFormatSettings english;
    const TFormatSettings german{u',', u'.'};
    EXPECT_EQ(TryStrToInt64Grouped(u"-1,234,567", english), -1234567);
    EXPECT_EQ(TryStrToInt64Grouped(u"+12,345", english), 12345);
    for (const QString wrong : {"1,23", "1,2345", "1,23,456", "1234,567", "0,125", ",125", "1,-23", "1,", "", "a"})
        EXPECT_EQ(TryStrToInt64Grouped(wrong, english), std::nullopt) << wrong;
    EXPECT_EQ(TryStrToFloatGrouped(u" 1,234.5 ", english), 1234.5);
    EXPECT_EQ(TryStrToFloatGrouped(u"1.234,5", german), 1234.5);
    EXPECT_EQ(TryStrToFloatGrouped(u"1.234", german), 1234);
    for (const QString wrong : {"1.5", "1,250.75", "1234.567", "1.234,567.8"})
        EXPECT_EQ(TryStrToFloatGrouped(wrong, german), std::nullopt) << wrong;

    const TFormatSettings french{u',', QChar(0x202F)};
    EXPECT_EQ(TryStrToInt64Grouped(u" 1 234 ", french), 1234);
    EXPECT_EQ(TryStrToFloatGrouped(u"1 234,5", french), 1234.5);
    EXPECT_EQ(TryStrToInt64Grouped(u"1 23", french), std::nullopt);
}

TEST(GroupedNumbers, GroupsOfTwoAreReadOnlyWhereTheUserWritesThem)
{
    const auto restore = qScopeGuard([] { QLocale::setDefault(QLocale::c()); });
    QLocale::setDefault(QLocale("en_IN"));
    const TFormatSettings indian = TFormatSettings::OfUser();
    EXPECT_EQ(TryStrToInt64Grouped(u"9,87,654", indian), 987654);
    EXPECT_EQ(TryStrToFloatGrouped(u"-12,34,567.50", indian), -1234567.5);
    EXPECT_EQ(TryStrToInt64Grouped(u"1,234,567", indian), 1234567);
    for (const QString wrong : {"1,2,345", "123,45,678", "0,12,345", "12.34.567", "1,23", "12,34,56", "1,234,56,789"})
        EXPECT_EQ(TryStrToFloatGrouped(wrong, indian), std::nullopt) << wrong;
    EXPECT_EQ(TryStrToInt64Grouped(u"12.34.567", {u',', u'.'}), std::nullopt);
    for (const QString locale : {"en_US", "de_DE", "fr_FR", "pt_BR"}) {
        QLocale::setDefault(QLocale(locale));
        EXPECT_EQ(TryStrToInt64Grouped(u"1,23,456", {}), std::nullopt) << locale;
    }
}

TEST(DataConversion, WrongLengthsReadAsZero)
{
    EXPECT_EQ(BytesToInt64("\x01\x02\x03"), 197121);
    EXPECT_EQ(BytesToInt64("123456789"), 0);
    EXPECT_EQ(BytesToInteger(IntegerToBytes(-5)), -5);
    EXPECT_EQ(BytesToDouble("1234"), 0);
    EXPECT_EQ(BytesToCurrency(CurrencyToBytes(Currency::FromScaled(-15))).Scaled(), -15);
    EXPECT_EQ(BytesToGUID(GUIDToBytes(SampleGUID)), SampleGUID);
    EXPECT_TRUE(BytesToGUID("short").isNull());
    EXPECT_EQ(BytesToString(StringToBytes(u"a😀") + 'b'), "a😀b");
}

TEST(DataCompare, BytesAreUnsignedAndEmptyOnesSortLast)
{
    EXPECT_EQ(CompareBytes("", "a"), 1);
    EXPECT_EQ(CompareBytes("a", ""), -1);
    EXPECT_EQ(CompareBytes("", ""), 0);
    EXPECT_GT(CompareBytes("\xFF", "ab"), 0);
    EXPECT_LT(CompareBytes("a", "ab"), 0);
}

TEST(GUIDVariant, IsCastFromTextInBracesAndComparedByStoredBytes)
{
    EXPECT_EQ(GUIDToString(VarToGUID("{01020304-0506-0708-090a-0b0c0d0e0f10}")),
              "{01020304-0506-0708-090A-0B0C0D0E0F10}");
    EXPECT_TRUE(VarToGUID("{00000000-0000-0000-0000-000000000000}").isNull());
    EXPECT_THROW(VarToGUID("01020304-0506-0708-090A-0B0C0D0E0F10"), EConvertError);
    EXPECT_LT(CompareGUIDVariants(QUuid("{FF000010-0000-0000-0000-000000000000}"),
                                  QUuid("{00000020-0000-0000-0000-000000000000}")),
              0);
    EXPECT_THROW(CompareGUIDVariants(SampleGUID, "text"), EVariantError);
}

TEST(StringBuilder, EditsInPlace)
{
    TStringBuilder builder("aaa");
    builder.Replace("a", "aa", 1, 2).Append(true).Append(-12).Append(u'x', 2).AppendFormat("<%d>", 3).AppendLine();
    EXPECT_EQ(builder.ToString(), "aaaaaTrue-12xx<3>\r\n");
    EXPECT_EQ(builder.Remove(0, 5).Insert(4, 1.5).Insert(0, "abc", 1, 1).ToString(0, 8), "bTrue1.5");
}

TEST(StringBuilder, CapacityDoublesUpToItsLimit)
{
    EXPECT_EQ(TStringBuilder().Append(u'x', 17).GetCapacity(), 32);
    EXPECT_EQ(TStringBuilder().Append(u'x', 100).GetCapacity(), 200);
    EXPECT_EQ(TStringBuilder().Append(u'x', 100).Remove(0, 50).GetCapacity(), 100);
    TStringBuilder limited(2, 5);
    EXPECT_EQ(limited.Append("abcde").GetCapacity(), 5);
    EXPECT_RAISES(limited.Append("f"), ERangeError, "List capacity out of bounds (6)");
    EXPECT_EQ(limited.ToString(), "abcde");
}

TEST(StringBuilder, RangesAreChecked)
{
    TStringBuilder builder("abc");
    EXPECT_RAISES(builder.Insert(4, "x"), ERangeError, "List index out of bounds (4)");
    EXPECT_RAISES(builder.GetChars(3), ERangeError, "List index out of bounds (3)");
    EXPECT_RAISES(builder.Remove(0, -1), ERangeError, "Parameter RemLength cannot be a negative value");
    std::array<QChar, 2> destination;
    EXPECT_RAISES(builder.CopyTo(0, destination, 1, 2), ERangeError,
                  "Input buffer exceeded for DestinationIndex = 1, Count = 2");
    EXPECT_EQ(builder.Remove(99, 0).ToString(), "abc");
}

} // namespace
