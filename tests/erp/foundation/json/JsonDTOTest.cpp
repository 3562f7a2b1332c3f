#include "erp/foundation/json/JsonDTO.h"

#include "tests/support/Testing.h"

namespace {

struct TLine {
    int id = 0;
    Currency price = {};

    JSON_MESSAGE(id, price)
};

struct TSale {
    qint64 GUID = 0;
    QString name;
    double weight = 0;
    bool paid = false;
    QDateTime date;
    std::optional<TLine> gift;
    TListProperty<TLine, "Items"> items;

    JSON_MESSAGE(GUID, name, weight, paid, date, gift, items)
};

TEST(JsonDTO, AMessageIsWrittenWithAllItsKeysAndItsListPropertyTwice)
{
    TSale sale;
    sale.GUID = -9'007'199'254'740'993;
    sale.name = "Zé \"/\r";
    sale.weight = 60;
    sale.items = {{1, Currency::FromDouble(59.9)}};
    const QByteArray json = AsJson(sale);
    EXPECT_EQ(json, R"({"GUID":-9007199254740993,"name":"Zé \"/\r","weight":60,"paid":false,)"
                    R"("date":"1899-12-30T00:00:00.000Z","Items":[],"items":[{"id":1,"price":59.9}]})");
    EXPECT_EQ(AsJson(FromJson<TSale>(json)), json);

    sale.date = QDateTime({2024, 3, 20}, {22, 30}, Qt::OffsetFromUTC, -3 * 3600);
    EXPECT_TRUE(AsJson(sale).contains("2024-03-20T22:30:00.000Z"));
}

TEST(JsonDTO, KindsAreTakenLooselyButANumberMustBeReadable)
{
    const auto sale = FromJson<TSale>(R"({"GUID":"7","name":12,"weight":null,"paid":1,"date":"0000-00-00","gift":[],)"
                                      R"("items":[{"id":"2.00","price":"130.05"},{"id":"","price":0.1}]})");
    EXPECT_EQ(AsJson(sale), R"({"GUID":7,"name":"12","weight":0,"paid":true,"date":"1899-12-30T00:00:00.000Z",)"
                            R"("Items":[],"items":[{"id":2,"price":130.05},{"id":0,"price":0.1}]})");
    EXPECT_EQ(FromJson<TSale>(R"({"name":{"a":1}})").name, "");

    for (const char* line :
         {R"({"id":"x"})", R"({"id":1.5})", R"({"id":3000000000})", R"({"id":{}})", R"({"price":"1,5"})"})
        EXPECT_THROW(FromJson<TLine>(line), EConvertError) << line;
    EXPECT_RAISES(FromJson<TSale>(R"({"items":[{"price":"x"}]})"), EConvertError,
                  R"(items: price: "x" is not an amount)");
    EXPECT_EQ(FromJson<QList<TLenient<int>>>(R"(["x",3])").first(), 0);
}

TEST(JsonDTO, OnlyJsonOfTheRightKindFillsAMessage)
{
    EXPECT_EQ(FromJson<TSale>("[{},{},{}]").items.size(), 3);
    for (const char* text : {"", "null", "<html>", "[]", R"({"id":1,})"}) {
        TLine line{.id = 5};
        EXPECT_FALSE(SetAsJson(line, text)) << text;
        EXPECT_EQ(line.id, 5);
        EXPECT_THROW(FromJson<TLine>(text), EConvertError);
    }
    EXPECT_THROW(FromJson<QList<TLine>>("{}"), EConvertError);
    EXPECT_RAISES(FromJson<TLine>("42"), EConvertError, "The input value is not a valid Object");

    EXPECT_EQ(FromJson<TLine>(R"({"ID":1})").id, 0);
    EXPECT_EQ(FromJson<TLine>(R"({"id":2,"ID":1,})", {TJsonKeyCase::Any, TJSONSyntax::TrailingCommas}).id, 1);
}

TEST(JsonDTO, ATimeWithAZoneIsConvertedToUtcAndOneWithoutIsTakenAsWritten)
{
    const std::pair<QString, QString> cases[] = {{"2024-03-20T23:30:00-03:00", "2024-03-21T02:30:00Z"},
                                                 {"2024-03-20T22:30:00.123456", "2024-03-20T22:30:00Z"},
                                                 {"2024-03-20 22:30:00", "2024-03-20T22:30:00Z"},
                                                 {"2024-03-20T22:30:00.000000Z", "2024-03-20T22:30:00Z"},
                                                 {"2024-03-20", "2024-03-20T00:00:00Z"},
                                                 {"20/03/2024", ""}};
    for (const auto& [text, moment] : cases)
        EXPECT_EQ(ReadISO8601(text).toString(Qt::ISODate), moment) << text;
}

} // namespace
