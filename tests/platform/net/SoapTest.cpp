#include "platform/net/SoapClient.h"

#include "tests/support/Testing.h"
#include "tests/support/http/RecordingServer.h"

#include <cmath>

namespace {

struct TItem {
    qint64 id = 0;
    TXSDecimal price = {};

    SOAP_RECORD(item, id, price)
};

struct TOrder {
    std::optional<QString> note = {};
    QDate day = {};
    QList<TItem> items = {};

    SOAP_RECORD(order, note, day, items)
};

QByteArray Envelope(const QByteArray& body)
{
    return R"(<e:Envelope xmlns:e="http://schemas.xmlsoap.org/soap/envelope/" xmlns:n="shop" )"
           R"(xmlns:i="http://www.w3.org/2001/XMLSchema-instance"><e:Body>)" +
           body + "</e:Body></e:Envelope>";
}

class SoapRpc : public testing::Test {
protected:
    TRecordingServer Server;
    TSoapClient Client{{TSoapStyle::RpcEncoded, "shop", "https://shop.example/soap/%operationName%", Server.Url()}, {}};
    TSoapOperation<QList<TOrder>(QString, TOrder)> Place{Client, "place", "key", "order"};
};

template <class T>
T RoundTrip(const T& value)
{
    TSoapWriter writer(TSoapStyle::DocumentLiteral, "n", "call");
    writer.Write("value", value);
    const TSoapReader reader(writer.Finish());
    T read{};
    reader.Read(reader.Content().Find("value"), read);
    return read;
}

} // namespace

TEST_F(SoapRpc, EveryValueAndArrayNamesItsType)
{
    Server.SetReply({200, Envelope("<n:placeResponse/>")});

    EXPECT_TRUE(Place("k", {.day = {2024, 1, 31}, .items = {{5'000'000'000, {"10.10"}}}}).isEmpty());

    const TServerRequest request = Server.Requests().at(0);
    EXPECT_EQ(request.Headers.Value("SOAPAction"), "\"https://shop.example/soap/place\"");
    EXPECT_EQ(QString(request.Body).section("<soap:Body>", 1),
              R"(<tns:place xmlns:enc="http://schemas.xmlsoap.org/soap/encoding/")"
              R"( soap:encodingStyle="http://schemas.xmlsoap.org/soap/encoding/" xmlns:tns="shop">)"
              R"(<key xsi:type="xsd:string">k</key><order xsi:type="tns:order">)"
              R"(<day xsi:type="xsd:date">2024-01-31</day><items xsi:type="enc:Array" enc:arrayType="tns:item[1]">)"
              R"(<item xsi:type="tns:item"><id xsi:type="xsd:long">5000000000</id>)"
              R"(<price xsi:type="xsd:decimal">10.10</price></item></items></order></tns:place>)"
              "</soap:Body></soap:Envelope>");
}

TEST_F(SoapRpc, ReferencesAreFollowed)
{
    Server.SetReply({200, Envelope(R"(<n:placeResponse><return href="#all"/></n:placeResponse>
        <multiRef id="all">
          <item><items><item id="ref1"><price>1.50</price><id>7</id><new>x</new></item></items><note/></item>
          <item><note i:nil="true"/><day>2024-02-29-03:00</day><items><item href="#ref1"/></items></item>
        </multiRef>)")});

    const QList<TOrder> orders = Place("k", {});

    ASSERT_EQ(orders.size(), 2);
    EXPECT_EQ(orders[0].note, "");
    EXPECT_FALSE(orders[1].note);
    EXPECT_EQ(orders[1].day, QDate(2024, 2, 29));
    EXPECT_EQ(orders[1].items.at(0).id, 7);
    EXPECT_EQ(orders[1].items.at(0).price.DecimalString, "1.50");
}

TEST_F(SoapRpc, NoFailurePassesForAnEmptyResult)
{
    const QByteArray fault = Envelope("<e:Fault><faultcode>e:Server</faultcode><faultstring>Chave inválida"
                                      "</faultstring></e:Fault>");
    const auto result = [](const QByteArray& content) { return Envelope("<r><return>" + content + "</return></r>"); };
    const std::pair<THttpResponse, QString> cases[] = {
        {{500, fault}, "Chave inválida"},
        {{200, fault}, "Chave inválida"},
        {{502, "<html>Bad gateway"}, "HTTP/1.1 502 Bad Gateway"},
        {{200, "<html><Body><a/></Body></html>"}, "The reply is not the expected \"Envelope\""},
        {{200, Envelope("")}, "The reply is not a SOAP message"},
        {{200, ""}, "The reply is not valid XML"},
        {{200, result("<item/>").chopped(5)}, "The reply is not valid XML"},
        {{200, "<!DOCTYPE a [<!ENTITY b 'c'>]>" + result("")}, "The reply is not valid XML: A DTD"},
        {{200, result(QByteArray("<a>").repeated(5000))}, "The reply is not valid XML: Elements are nested"},
        {{200, result("<item href='#gone'/>")}, "The element \"item\" refers to the missing #gone"},
        {{200, result("<item><day>soon</day></item>")}, "The element \"day\" holds no valid date"},
    };
    for (const auto& [reply, expected] : cases) {
        Server.SetReply(reply);
        EXPECT_EQ(RaisedMessage<ENetError>([&] { Place("k", {}); }).left(expected.size()), expected);
    }
}

TEST(SoapValues, SurviveTheWire)
{
    EXPECT_EQ(RoundTrip<QString>(" <a> & \"ç😀\"]]>\r\n\t"), " <a> & \"ç😀\"]]>\r\n\t");
    EXPECT_EQ(RoundTrip<QString>("bell\a"), "bell?");
    for (const double number : {0.1, -1e-7, 123456789.123, 1e22, double(INFINITY)})
        EXPECT_EQ(RoundTrip(number), number);
    EXPECT_EQ(RoundTrip(QByteArray("\0\xff", 2)), QByteArray("\0\xff", 2));
    const QDateTime now = QDateTime::currentDateTime();
    EXPECT_EQ(RoundTrip(now), now);
    EXPECT_FALSE(RoundTrip(QDateTime()).isValid());
}

TEST(SoapValues, AreReadAsOtherPeersWriteThem)
{
    EXPECT_EQ(TXmlScalar<QDateTime>::Read("2024-01-31T08:00:00.1230000-03:00"),
              QDateTime({2024, 1, 31}, {11, 0, 0, 123}, Qt::UTC));
    EXPECT_EQ(TXmlScalar<bool>::Read(" 1 "), true);
    EXPECT_EQ(TXmlScalar<QByteArray>::Read("YW\r\nJj"), "abc");
    EXPECT_FALSE(TXmlScalar<qint16>::Read("32768"));
    EXPECT_FALSE(TXmlScalar<double>::Read("1,5"));
}
