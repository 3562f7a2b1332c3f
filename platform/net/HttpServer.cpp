#include "platform/net/HttpServer.h"

#include <QCryptographicHash>

#include <httplib.h>

#include <thread>

namespace {

constexpr int Unauthorized = 401;
constexpr int InternalServerError = 500;
// Stopping waits for idle connections to time out.
constexpr time_t KeepAliveSeconds = 1;
constexpr time_t ClientSilenceSeconds = 60;

TServerRequest ReadHead(const httplib::Request& request)
{
    TServerRequest result;
    result.Method = QByteArray::fromStdString(request.method);
    result.Target = QByteArray::fromStdString(request.target);
    result.Path = QString::fromStdString(request.path);
    for (const auto& [name, value] : request.headers)
        result.Headers.Add(QByteArray::fromStdString(name), QByteArray::fromStdString(value));
    return result;
}

enum class TContent { Keep, Discard };

bool ReadContent(const httplib::Request& request, const httplib::ContentReader& reader, TContent content,
                 TServerRequest& result)
{
    // Without either header there is no body, but the library would wait for one until the client hangs up.
    if (!request.has_header("Content-Length") && !request.has_header("Transfer-Encoding"))
        return true;

    if (content == TContent::Discard) {
        const auto skip = [](const auto&...) { return true; };
        return request.is_multipart_form_data() ? reader(skip, skip) : reader(skip);
    }

    QByteArray* target = &result.Body;
    const auto append = [&](const char* data, size_t size) {
        target->append(data, static_cast<qsizetype>(size));
        return true;
    };
    const auto beginField = [&](const httplib::MultipartFormData& part) {
        result.Form.append({QString::fromStdString(part.name), QByteArray(), QString::fromStdString(part.filename),
                            QByteArray::fromStdString(part.content_type)});
        target = &result.Form.last().Value;
        return true;
    };
    return request.is_multipart_form_data() ? reader(beginField, append) : reader(append);
}

bool IsLoggedIn(const TServerRequest& request, const TCredentials& expected)
{
    const QList<QByteArray> words = request.Headers.Value("Authorization").simplified().split(' ');
    if (words.size() != 2 || words[0].toLower() != "basic")
        return false;
    // Comparing digests keeps the time of the answer from telling how much of a guess was right.
    const auto digest = [](const QByteArray& text) {
        return QCryptographicHash::hash(text, QCryptographicHash::Sha256);
    };
    return digest(QByteArray::fromBase64(words[1])) == digest((expected.UserName + ':' + expected.Password).toUtf8());
}

void WriteResponse(const THttpResponse& response, httplib::Response& reply)
{
    reply.status = response.Status;
    reply.body = response.Body.toStdString();
    for (const auto& [name, value] : response.Headers)
        reply.set_header(name.toStdString(), value.toStdString());
}

} // namespace

class THttpServer::TListener {
public:
    TListener(TOptions options, THandler handler) : FOptions(std::move(options)), FHandler(std::move(handler))
    {
        Route();
        Bind();
        FThread = std::jthread([this] {
            FServer.listen_after_bind();
            FEnded = true;
        });
        // Stopping a server that has not begun to listen would do nothing.
        while (!FServer.is_running() && !FEnded)
            std::this_thread::yield();
    }

    ~TListener() { FServer.stop(); }

    int GetPort() const { return FOptions.Port; }

private:
    void Route()
    {
        const auto withoutContent = [this](const httplib::Request& request, httplib::Response& reply) {
            TServerRequest received = ReadHead(request);
            received.Body = QByteArray::fromStdString(request.body);
            WriteResponse(Answer(received), reply);
        };
        const auto withContent = [this](const httplib::Request& request, httplib::Response& reply,
                                        const httplib::ContentReader& reader) {
            TServerRequest received = ReadHead(request);
            // A stranger must not be able to fill our memory.
            if (ReadContent(request, reader, Admits(received) ? TContent::Keep : TContent::Discard, received))
                WriteResponse(Answer(received), reply);
        };
        const std::string anyPath = ".*";
        FServer.Get(anyPath, withoutContent).Options(anyPath, withoutContent).Delete(anyPath, withoutContent);
        FServer.Post(anyPath, withContent).Put(anyPath, withContent).Patch(anyPath, withContent);
    }

    void Bind()
    {
        FServer.set_keep_alive_timeout(KeepAliveSeconds).set_read_timeout(ClientSilenceSeconds).set_tcp_nodelay(true);
        // The library's own options let a second server share the port unnoticed.
        FServer.set_socket_options([](int socket) {
            const int on = 1;
            setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        });
        const std::string host = FOptions.Host.toStdString();
        const int wanted = FOptions.Port;
        if (wanted == 0)
            FOptions.Port = FServer.bind_to_any_port(host);
        if (FOptions.Port < 0 || (wanted != 0 && !FServer.bind_to_port(host, wanted)))
            throw ENetError(QString("Cannot listen on %1:%2").arg(FOptions.Host).arg(wanted));
    }

    bool Admits(const TServerRequest& request) const
    {
        return !FOptions.BasicAuthentication || IsLoggedIn(request, *FOptions.BasicAuthentication);
    }

    THttpResponse Answer(const TServerRequest& request) const
    {
        if (!Admits(request))
            return {.Status = Unauthorized, .Headers = {{"WWW-Authenticate", "Basic realm=\"REST\""}}};
        try {
            return FHandler(request);
        } catch (const std::exception& error) {
            if (FOptions.OnError)
                FOptions.OnError(error.what());
            else
                qWarning("%s", error.what());
            return {.Status = InternalServerError};
        }
    }

    TOptions FOptions;
    THandler FHandler;
    httplib::Server FServer;
    std::atomic<bool> FEnded = false;
    std::jthread FThread;
};

THttpServer::THttpServer(TOptions options, THandler handler)
    : FListener(std::make_unique<TListener>(std::move(options), std::move(handler)))
{}

THttpServer::~THttpServer() = default;

int THttpServer::GetPort() const
{
    return FListener->GetPort();
}
