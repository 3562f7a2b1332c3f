#include "platform/net/rest/RestServer.h"

#include "platform/net/HttpClient.h"
#include "tests/support/Testing.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

using enum TRestInput::TType;

/// It answers with its name and its inputs.
TRestMethod Echoing(const QString& name, const QList<TRestInput>& inputs)
{
    return {name, inputs, [name](TRestCall& call) {
                QStringList words{name};
                for (const QVariant& value : call.Inputs)
                    words << value.toString();
                call.Result.AddText(words.join('|'));
            }};
}

class RestServer : public testing::Test {
protected:
    RestServer() { Client.BasicAuthentication = {"app", "secret"}; }

    void Start(const QList<TRestMethod>& methods, std::chrono::milliseconds lifetime = 20min)
    {
        Server.emplace(
            TRestServer::TOptions{.ClassName = "TShop", .Login = {"app", "secret"}, .SessionLifetime = lifetime},
            methods);
    }

    THttpResponse Call(const QByteArray& verb, const QString& path, const QByteArray& body = {},
                       const THttpHeaders& headers = {})
    {
        return Client.Send(
            {verb, QString("http://127.0.0.1:%1/DataSnap/rest/tshop/").arg(Server->GetPort()) + path, headers, body});
    }

    std::optional<TRestServer> Server;
    THttpClient Client;
};

TEST_F(RestServer, VerbAddressAndBodyChooseTheMethodAndItsInputs)
{
    Start({Echoing("Find", {{"N"}, {"A", Text}, {"B", Text}}), Echoing("Flag", {{"F", Boolean}}),
           Echoing("Save", {{"N"}, {"List", JsonArray}}), Echoing("updateSave", {{"List", JsonArray}}),
           Echoing("cancelSave", {{"N"}})});
    const struct {
        QByteArray Verb;
        QString Path;
        QByteArray Body, Result;
    } cases[] = {
        {"GET", "find/7/12%2F03%2F2024/a+b%0A/?x=1", "", "Find|7|12/03/2024|a+b\\n"},
        {"GET", "Find/7//b", "", "Find|7||b"},
        {"GET", "Find/7//a//b/", "", "Find|7|a|b"},
        {"GET", "Find/7", "", "Find|7||"},
        {"GET", "Flag/TRUE", "", "Flag|true"},
        {"POST", "Save", "[1,2]", "updateSave|[1,2]"},
        {"POST", "%22Save%22/3/", "[1]", "Save|3|[1]"},
        {"POST", "\"Save\"/", R"({"_parameters":[3,[1]]})", "Save|3|[1]"},
        {"POST", "Find/7", R"({"_parameters":["a"]})", "Find|7|a|"},
        {"POST", "Find/7", R"("b")", "Find|7||b"},
        {"DELETE", "Save/4", "", "cancelSave|4"},
        // No method runs for these.
        {"GET", "Find", "", ""},
        {"GET", "Find/x", "", ""},
        {"GET", "Find/4294967297", "", ""},
        {"GET", "Find/1/a/b/c", "", ""},
        {"GET", "Flag/1", "", ""},
        {"GET", "Missing", "", ""},
        {"PUT", "Save", "[]", ""},
        {"POST", "Save", "[1,", ""},
        {"POST", "Save", "{}", ""},
    };
    for (const auto& [verb, path, body, result] : cases) {
        const THttpResponse reply = Call(verb, path, body);
        EXPECT_EQ(reply.Status, result.isEmpty() ? 500 : 200) << path;
        if (result.isEmpty())
            EXPECT_TRUE(reply.Body.startsWith(R"({"error":")")) << path;
        else
            EXPECT_EQ(reply.Body, QByteArray(R"({"result":[")" + result + R"("]})"));
    }
    for (const char* verb : {"PATCH", "OPTIONS", "TRACE"})
        EXPECT_EQ(Call(verb, "Find/1").Status, 405) << verb;
}

TEST_F(RestServer, ATableDescribesItsColumnsAndListsTheirValues)
{
    using TType = TRestColumn::TType;
    const QList<QList<std::optional<QString>>> values{{"100", "Ç", "39.90", "A"}, {std::nullopt, "", "60.00", ""}};
    Start(
        {{"Table", {}, [&](TRestCall& call) {
              call.Result.AddDateTime(QDateTime({2024, 3, 20}, {9, 5, 1, 20}));
              call.Result.AddTable(
                  {{{"I", TType::Integer}, {"V", TType::VarChar, 50}, {"D", TType::Decimal, 2}, {"C", TType::Char, 2}},
                   2,
                   [&](qint64 row, qsizetype column) { return values[row][column]; }});
          }}});

    EXPECT_EQ(Call("GET", "Table").Body,
              R"({"result":["2024-03-20 09:05:01.020",{"table":[["I",6,0,0,0,4,4,0,true,false,0,false,false],)"
              R"(["V",1,1,0,0,51,50,0,true,false,0,false,false],["D",8,2,0,65534,34,18,0,true,false,0,false,false],)"
              R"(["C",1,3,31,0,3,2,0,true,false,0,false,false]],)"
              R"("I":[100,null],"V":["Ç",""],"D":[39.9,60],"C":["A ","  "]}]})");
}

TEST_F(RestServer, ASessionStandsForTheLoginUntilItEnds)
{
    const TRestMethod seen{
        "Seen", {}, [](TRestCall& call) { call.Result.AddInteger(call.Session.Admitted.exchange(true)); }};
    Start({seen});
    const THttpHeaders session{{"Pragma", Call("GET", "Seen").Headers.Value("Pragma")}};
    EXPECT_THAT(session.Value("Pragma").toStdString(),
                testing::MatchesRegex("dssession=[0-9]+\\.[0-9]+\\.[0-9]+,dssessionexpires=1200000"));
    EXPECT_EQ(Call("GET", "Seen", {}, {{"Pragma", "dssession=1.2.3"}}).Body, R"({"result":[0]})");

    Client.BasicAuthentication = {"APP", "secret"};
    EXPECT_EQ(Call("GET", "Seen").Status, 401);
    Client.BasicAuthentication.reset();
    EXPECT_EQ(Call("GET", "Seen", {}, session).Body, R"({"result":[1]})");
    EXPECT_EQ(Call("GET", "Seen", {}, {{"Pragma", "dssession="}}).Status, 401);

    TRestSessions sessions(1ms);
    const QByteArray number = sessions.Open()->Number;
    std::this_thread::sleep_for(5ms);
    EXPECT_EQ(sessions.Find(number), nullptr);
}

TEST_F(RestServer, ABodyOverTheLimitOrOfAStrangerReachesNoMethod)
{
    Start({Echoing("updateSave", {{"A", Text}}), Echoing("cancelSave", {{"A", Text}})});
    const QByteArray large = '"' + QByteArray(16 * 1024 * 1024, 'x') + '"';

    EXPECT_EQ(Call("POST", "Save", large).Status, 413);
    EXPECT_EQ(Call("POST", "Save", large, {{"Transfer-Encoding", "chunked"}}).Status, 413);
    EXPECT_EQ(Call("DELETE", "Save", large).Status, 413);
    Client.BasicAuthentication.reset();
    EXPECT_EQ(Call("DELETE", "Save", large).Status, 401);
}

} // namespace
