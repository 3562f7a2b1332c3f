#include "platform/net/HttpClient.h"

#include "tests/support/files/TestFiles.h"
#include "tests/support/http/RawServer.h"
#include "tests/support/http/RecordingServer.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using TConnection = TRawServer::TConnection;

TEST(HttpClient, EveryMethodCarriesItsBodyHeadersAndLogin)
{
    TRecordingServer server;
    server.SetReply({201, "made", {{"X-Answer", "42"}}});
    THttpClient client;
    client.Headers = {{"X-Client", "all"}, {"X-Both", "client"}};
    client.BasicAuthentication = {"ana", "p:w"};
    const QByteArray body("a\0b", 3);

    for (const QByteArray method : {"POST", "PUT", "PATCH", "DELETE"}) {
        server.ForgetRequests();
        const THttpResponse response = client.Execute({method, server.Url("/a%20b?q=1"), {{"x-both", "own"}}, body});

        EXPECT_EQ(response.Body, "made");
        EXPECT_EQ(response.Headers.Value("x-answer"), "42");
        ASSERT_EQ(server.Requests().size(), 1);
        const TServerRequest seen = server.Requests()[0];
        EXPECT_EQ(seen.Method, method);
        EXPECT_EQ(seen.Target, "/a%20b?q=1");
        EXPECT_EQ(seen.Body, body);
        EXPECT_EQ(seen.Headers.Value("X-Client") + seen.Headers.Value("X-Both"), "allown");
        EXPECT_EQ(seen.Headers.Value("Authorization"), "Basic " + QByteArray("ana:p:w").toBase64());
        EXPECT_FALSE(seen.Headers.Contains("Content-Type"));
    }
    client.Execute({"GET", server.Url()});
    EXPECT_EQ(server.Requests().last().Body, "");
}

TEST(HttpClient, AFormKeepsItsOrderAndItsOwnContentType)
{
    TRecordingServer server;
    THttpClient client;
    client.Headers.Set("Content-Type", "application/json");
    const QByteArray picture = RandomBytes(5000);

    client.Execute({.Method = "POST",
                    .Url = server.Url(),
                    .Form = {{"z", "last letter"}, {"a", ""}, {"z", picture, "photo.jpg", "image/jpeg"}}});

    const QList<TFormField> form = server.Requests().at(0).Form;
    ASSERT_EQ(form.size(), 3);
    EXPECT_EQ(form[0].Name + form[1].Name + form[2].Name, "zaz");
    EXPECT_EQ(form[0].Value, "last letter");
    EXPECT_TRUE(form[2].Value == picture);
    EXPECT_EQ(form[2].FileName + form[2].ContentType, "photo.jpgimage/jpeg");
}

TEST(HttpClient, AnErrorStatusRaisesOrIsReturned)
{
    TRecordingServer server;
    server.SetReply({404, "no such order"});
    THttpClient client;

    EXPECT_EQ(client.Send({"GET", server.Url()}).Status, 404);
    try {
        client.Execute({"GET", server.Url()});
        FAIL();
    } catch (const EHttpError& error) {
        EXPECT_EQ(error.Message(), "HTTP/1.1 404 Not Found");
        EXPECT_EQ(error.Body(), "no such order");
    }
}

TEST(HttpClient, ARedirectKeepsMethodAndBodyButNotTheLogin)
{
    TRecordingServer target;
    TRecordingServer first;
    THttpClient client;
    client.BasicAuthentication = {"ana", "secret"};

    for (const int status : {301, 302, 303, 307}) {
        first.SetReply({status, "moved", {{"Location", target.Url("/new").toUtf8()}}});
        const THttpResponse response = client.Execute({"PUT", first.Url(), {}, "order"});

        EXPECT_EQ(response.Body, "");
        EXPECT_FALSE(response.Headers.Contains("Location"));
        const TServerRequest seen = target.Requests().last();
        EXPECT_EQ(seen.Method + ' ' + seen.Body, "PUT order") << status;
        EXPECT_FALSE(seen.Headers.Contains("Authorization"));
    }
    first.SetReply({302, "", {{"Location", "file:///etc/passwd"}}});
    EXPECT_THROW(client.Execute({"GET", first.Url()}), ENetError);
}

TEST(HttpClient, NeitherSecretsNorInjectedHeadersGetOut)
{
    THttpClient client;
    const QString message = RaisedMessage<ENetError>([&] {
        client.Send({"GET", UnreachableUrl + "/SECRET?t=SECRET"});
    });
    EXPECT_TRUE(message.startsWith("Request to " + UnreachableUrl + " failed: ")) << message;
    EXPECT_FALSE(message.contains("SECRET"));

    EXPECT_RAISES(client.Send({"GET", UnreachableUrl, {{"X", "1\r\nEvil: 2"}}}), ENetError,
                  "The header \"X\" contains a line break");
}

TEST(HttpClient, TheTimeOutCountsOnlySilence)
{
    THttpClient client({.Timeout = 1500ms});
    const TRawServer slow([](TConnection& peer) {
        peer.ReadLinesUntil("");
        peer.Send("HTTP/1.1 200 OK\r\nContent-Length: 25\r\n\r\n");
        for (int sent = 0; sent < 25; ++sent) {
            std::this_thread::sleep_for(100ms);
            peer.Send("x");
        }
    });
    EXPECT_EQ(client.Execute({"GET", slow.Url()}).Body.size(), 25);

    client.Options.Timeout = 200ms;
    const TRawServer silent([](TConnection& peer) { peer.ReadLinesUntil("never"); });
    EXPECT_TRUE(RaisedMessage<ENetError>([&] { client.Send({"GET", silent.Url()}); }).contains("timed out"));
}

TEST(HttpClient, AWaitingRequestCanBeCancelled)
{
    std::atomic<bool> arrived = false;
    const TRawServer silent([&](TConnection& peer) {
        arrived = !peer.ReadLine().isEmpty();
        peer.ReadLinesUntil("never");
    });
    THttpClient client({.Timeout = 0ms, .IsCancelled = [&] { return arrived.load(); }});

    EXPECT_TRUE(RaisedMessage<ENetError>([&] { client.Send({"GET", silent.Url()}); }).endsWith("cancelled"));
}

TEST(HttpClient, OnlyACompleteDownloadReplacesTheFile)
{
    const TTempFolder folder;
    const QString file = folder.Write("setup.deb", "old");
    const QByteArray content = RandomBytes(600'000);
    TRecordingServer server;
    TTransferProgress last;
    THttpClient client({.OnProgress = [&](const TTransferProgress& progress) { last = progress; }});

    const TRawServer breaksOff([](TConnection& peer) {
        peer.ReadLinesUntil("");
        peer.Send("HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nonly this");
    });
    EXPECT_THROW(client.Download({"GET", breaksOff.Url()}, file), ENetError);
    server.SetReply({404, "an error page"});
    EXPECT_THROW(client.Download({"GET", server.Url()}, file), EHttpError);
    server.SetReply({200, content});
    {
        const TFullDisk full(1000);
        EXPECT_THROW(client.Download({"GET", server.Url()}, file), EStreamError);
    }
    EXPECT_EQ(folder.Read("setup.deb"), "old");
    EXPECT_THAT(FilesBelow(folder.Path()), ElementsAre("setup.deb"));

    client.Download({"GET", server.Url()}, file);
    EXPECT_TRUE(folder.Read("setup.deb") == content);
    EXPECT_EQ(last.Received, content.size());
    EXPECT_EQ(last.TotalToReceive, content.size());
}

TEST(HttpClient, CertificatesAreChecked)
{
    const auto answer = [](TConnection& peer) {
        if (peer.StartTls() && !peer.ReadLinesUntil("").isEmpty())
            peer.Send("HTTP/1.1 200 OK\r\nContent-Length: 2\r\n\r\nok");
    };
    const TRawServer unknown(answer);
    EXPECT_TRUE(RaisedMessage<ENetError>([&] {
                    THttpClient().Send({"GET", unknown.Url("https")});
                }).contains("certificate"));

    const TRawServer trusted(answer);
    THttpClient client({.CertificateAuthorityFile = trusted.CertificateFile()});
    EXPECT_EQ(client.Execute({"GET", trusted.Url("https")}).Body, "ok");
}

TEST(HttpServer, OnlyTheRightLoginReachesTheHandler)
{
    const THttpServer server({.BasicAuthentication = TCredentials{"app", "Secret"}}, [](const TServerRequest&) {
        return THttpResponse{200, "data"};
    });
    const auto status = [&](const std::optional<TCredentials>& login) {
        THttpClient client;
        client.BasicAuthentication = login;
        return client.Send({"POST", QString("http://127.0.0.1:%1/x").arg(server.GetPort()), {}, "order"}).Status;
    };

    EXPECT_EQ(status(TCredentials{"app", "Secret"}), 200);
    EXPECT_EQ(status(TCredentials{"app", "secret"}), 401);
    EXPECT_EQ(status(TCredentials{"App", "Secret"}), 401);
    EXPECT_EQ(status(std::nullopt), 401);
}

TEST(HttpServer, NoHeaderMultipliesAReplyOrABody)
{
    const QByteArray data(100'000, 'x');
    const THttpServer server({.MaxBodyBytes = data.size()}, [&](const TServerRequest& request) {
        return THttpResponse{200, request.Method == "GET" ? data : request.Body};
    });
    const auto send = [&](const QByteArray& method, const THttpHeaders& headers, const QByteArray& body = {}) {
        return THttpClient().Send({method, QString("http://127.0.0.1:%1/").arg(server.GetPort()), headers, body});
    };
    const auto sendPacked = [&](const QByteArray& body) {
        constexpr int LengthBefore = 4;
        return send("POST", {{"Content-Encoding", "deflate"}}, qCompress(body).sliced(LengthBefore));
    };

    const THttpResponse ranges = send("GET", {{"Range", "bytes=0-" + QByteArray(",0-").repeated(2000)}});
    EXPECT_EQ(ranges.Status, 200);
    EXPECT_EQ(ranges.Body.size(), data.size());
    EXPECT_TRUE(sendPacked(data).Body == data);
    EXPECT_EQ(sendPacked(data + 'x').Status, 413);
    EXPECT_EQ(send("POST", {{"Content-Encoding", "gzip"}}, "not packed").Status, 400);
}

TEST(HttpServer, AnEndlessHeadIsCutOff)
{
    std::atomic<int> served = 0;
    const THttpServer server({}, [&](const TServerRequest&) {
        ++served;
        return THttpResponse();
    });
    const auto isAccepted = [&](int kilobytes) {
        THttpRequest request{"GET", QString("http://127.0.0.1:%1/").arg(server.GetPort())};
        for (int count = 0; count < kilobytes; ++count)
            request.Headers.Add("X-" + QByteArray::number(count), QByteArray(1000, 'x'));
        try {
            return THttpClient().Send(request).IsSuccess();
        } catch (const ENetError&) {
            // The connection may break before the refusal is read.
            return false;
        }
    };
    EXPECT_TRUE(isAccepted(50));
    EXPECT_FALSE(isAccepted(100));
    EXPECT_EQ(served, 1);
}

TEST(HttpServer, AFailingHandlerIsReportedHereAndNotToTheClient)
{
    QString reported;
    THttpResponse response;
    {
        const THttpServer server({.OnError = [&](const QString& message) { reported = message; }},
                                 [](const TServerRequest&) -> THttpResponse { throw Exception("inner detail"); });
        response = THttpClient().Send({"GET", QString("http://127.0.0.1:%1/").arg(server.GetPort())});
        EXPECT_THROW(THttpServer({.Port = server.GetPort()}, {}), ENetError);
    }
    EXPECT_EQ(response.Status, 500);
    EXPECT_EQ(response.Body, "");
    EXPECT_EQ(reported, "inner detail");
}
