#include "lumbra/core/values/DateTimeConversion.h"

#include "tests/support/Testing.h"

#include <QLocale>

#include <ctime>

namespace {

/// In a zone with summer time, and a locale that writes 1,5 and 10.20.30.
class DateTimeConversion : public testing::Test {
protected:
    void SetUp() override
    {
        qputenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3");
        tzset();
        QLocale::setDefault(QLocale(QLocale::Finnish));
    }
    void TearDown() override
    {
        qunsetenv("TZ");
        tzset();
        QLocale::setDefault(QLocale::system());
    }

    static QString Read(const QString& text, TNumTimeType kind = ntJulianDay)
    {
        return DateTimeToISOStr(ISO8601ToDateTime(text, kind));
    }
};

TEST_F(DateTimeConversion, ReadsTheFormsThatDatabasesHold)
{
    const std::pair<QString, QString> cases[] = {
        {" 2020-01-31 10:20:30.456 ", "2020-01-31 10:20:30.456"},
        {"2020-01-31", "2020-01-31 00:00:00.000"},
        {"10:20", "1899-12-30 10:20:00.000"},
        {"1800-06-15 18:00", "1800-06-15 18:00:00.000"},
        {"2020-01-31 10:20:30.5", "2020-01-31 10:20:30.500"},
        {"2020-01-31T10:20:30.123456", "2020-01-31 10:20:30.123"},
        {"20200131 10:20:30456", "2020-01-31 10:20:30.456"},
        {"20200131T102030", "2020-01-31 10:20:30.000"},
        {"20200131T10:20:30", "2020-01-31 10:20:30.000"},
        {"2020-W05-5T10", "2020-01-31 10:00:00.000"},
        {"2020-366T10:20", "2020-12-31 10:20:00.000"},
        // Without an offset nothing moves, in either season or inside the hour that the clocks skip.
        {"2020-07-31T10:20:30", "2020-07-31 10:20:30.000"},
        {"2020-03-29T02:30:00", "2020-03-29 02:30:00.000"},
        {"2020-01-31T10:20:30Z", "2020-01-31 10:20:30.000"},
        {"2020-01-31T10:20:30+00:00", "2020-01-31 11:20:30.000"},
        {"2020-07-31T10:20:30+0000", "2020-07-31 12:20:30.000"},
        {"2020-01-31 10:20:30-05:00", "2020-01-31 16:20:30.000"},
        {"2020-01-31 10:20:30.25 +05:30", "2020-01-31 05:50:30.250"},
        {"2459000.5", "2020-05-31 00:00:00.000"},
        {"2459000,75", "2020-05-31 06:00:00.000"},
    };
    for (const auto& [text, expected] : cases)
        EXPECT_EQ(Read(text), expected) << text;
}

TEST_F(DateTimeConversion, WhatCannotBeReadIsZero)
{
    for (const QString text :
         {"", "Z", "T", "soon", "nan", "2020-02-30 00:00", "2020-01", "2020-1-31", "24:00", "1:20", "10:20:61",
          "10:20:30+01:00", "2021-366T00", "2020-W54-1T00", "2020-01-31T10:20+25", "2020-01-025", "26", "1700000000"}) {
        EXPECT_EQ(TryISO8601ToDateTime(text, ntJulianDay), std::nullopt) << text;
        EXPECT_EQ(ISO8601ToDateTime(text, ntJulianDay).Value, 0) << text;
    }
}

TEST_F(DateTimeConversion, NumbersMeanWhatTheirKindSays)
{
    EXPECT_EQ(Read("86400", ntUnixTimeSec), "1970-01-02 00:00:00.000");
    EXPECT_EQ(Read("0.5", ntBorland), "1899-12-30 12:00:00.000");
    EXPECT_EQ(TimeToISOStr(FloatToDateTimeByKind(ntUnixTimeMilliSec, 2500)), "00:00:02.000");
    EXPECT_EQ(TimeToISOStr(Int64ToDateTimeByKind(ntUnixTimeMilliSec, 2500)), "00:00:02.500");
    EXPECT_EQ(DateTimeToISOStr(Int64ToDateTimeByKind(ntUnixTimeMicroSec, -1'250'000)), "1969-12-31 23:59:58.750");
    EXPECT_EQ(DateToISOStr(Int64ToDateTimeByKind(ntJulianDay, 2459001)), "2020-05-31");
}

TEST_F(DateTimeConversion, InstantsUseTheZoneRulesOfTheirOwnDay)
{
    EXPECT_EQ(TryISO8601ToUnixMs(u"1970-01-01T00:00:01,5Z"), 1500);
    EXPECT_EQ(TryISO8601ToUnixMs(u"2020-01-31T01:00"), TryISO8601ToUnixMs(u"20200131T00Z"));
    EXPECT_EQ(TryISO8601ToUnixMs(u"2020-07-31T02:00"), TryISO8601ToUnixMs(u"2020213T00Z"));
    EXPECT_EQ(DateToISOStr(ISO8601ToLocalDateTime(u"2020W011")), "2019-12-30");
    EXPECT_EQ(DateTimeToISOStr(ISO8601ToLocalDateTime(u"T1020")), "1970-01-01 10:20:00.000");
    EXPECT_THAT(GetLocalTimeBias(), testing::AnyOf(-60, -120));
}

} // namespace
