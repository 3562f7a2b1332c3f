#include "platform/net/HttpServer.h"

#include "platform/net/HttpConnection.h"

#include <QCryptographicHash>

#include <set>
#include <thread>

namespace {

constexpr int BadRequest = 400;
constexpr int Unauthorized = 401;
constexpr int MethodNotAllowed = 405;
constexpr int PayloadTooLarge = 413;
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

enum class TContent { Complete, TooLarge, Broken };

/// What exceeds the limit is read and dropped: a client listens to the reply only when it has sent everything.
TContent ReadContent(const httplib::Request& request, const httplib::ContentReader& reader, qint64 limit,
                     TServerRequest& result)
{
    // Without either header there is no body, but the library would wait for one until the client hangs up.
    if (!request.has_header("Content-Length") && !request.has_header("Transfer-Encoding"))
        return TContent::Complete;

    qint64 room = limit;
    const auto fits = [&](size_t size) { return (room -= static_cast<qint64>(size)) >= 0; };
    QByteArray* target = &result.Body;
    const auto append = [&](const char* data, size_t size) {
        if (fits(size))
            target->append(data, static_cast<qsizetype>(size));
        return true;
    };
    const auto beginField = [&](const httplib::MultipartFormData& part) {
        if (!fits(sizeof(TFormField) + part.name.size() + part.filename.size() + part.content_type.size()))
            return true;
        result.Form.append({QString::fromStdString(part.name), QByteArray(), QString::fromStdString(part.filename),
                            QByteArray::fromStdString(part.content_type)});
        target = &result.Form.last().Value;
        return true;
    };
    if (!(request.is_multipart_form_data() ? reader(beginField, append) : reader(append)))
        return TContent::Broken;
    return room < 0 ? TContent::TooLarge : TContent::Complete;
}

std::unique_ptr<httplib::detail::decompressor> DecompressorFor(const std::string& encoding)
{
    if (encoding == "gzip" || encoding == "deflate")
        return std::make_unique<httplib::detail::gzip_decompressor>();
    if (encoding == "br")
        return std::make_unique<httplib::detail::brotli_decompressor>();
    return nullptr;
}

TContent Unpack(const std::string& encoding, qint64 limit, QByteArray& body)
{
    const std::unique_ptr<httplib::detail::decompressor> decompressor = DecompressorFor(encoding);
    if (!decompressor || body.isEmpty())
        return TContent::Complete;
    QByteArray unpacked;
    bool fits = true;
    const auto append = [&](const char* data, size_t size) {
        fits = static_cast<qint64>(size) <= limit - unpacked.size();
        if (fits)
            unpacked.append(data, static_cast<qsizetype>(size));
        return fits;
    };
    const bool sound = decompressor->decompress(body.constData(), static_cast<size_t>(body.size()), append);
    body = std::move(unpacked);
    if (!fits)
        return TContent::TooLarge;
    return sound ? TContent::Complete : TContent::Broken;
}

/// For what the library does to requests by itself and cannot be told to leave. The object is its own, and not
/// constant.
httplib::Request& Editable(const httplib::Request& request)
{
    return const_cast<httplib::Request&>(request);
}

httplib::Server::HandlerResponse BeforeRouting(const httplib::Request& request, httplib::Response& reply)
{
    // A reply is always sent whole. A header with thousands of ranges would multiply it in memory.
    Editable(request).ranges.clear();
    // Other verbs have no route, and the library would read the body of one of them into memory before it finds that.
    static const std::set<std::string> Routed{"GET", "HEAD", "OPTIONS", "POST", "PUT", "PATCH", "DELETE"};
    if (Routed.contains(request.method))
        return httplib::Server::HandlerResponse::Unhandled;
    reply.status = MethodNotAllowed;
    return httplib::Server::HandlerResponse::Handled;
}

void WriteResponse(const THttpResponse& response, httplib::Response& reply)
{
    reply.status = response.Status;
    reply.body = response.Body.toStdString();
    for (const auto& [name, value] : response.Headers)
        reply.set_header(name.toStdString(), value.toStdString());
}

} // namespace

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
            const TServerRequest received = ReadHead(request);
            const std::optional<THttpResponse> refusal = Refusal(received);
            WriteResponse(refusal ? *refusal : Answer(received), reply);
        };
        const auto withContent = [this](const httplib::Request& request, httplib::Response& reply,
                                        const httplib::ContentReader& reader) {
            TServerRequest received = ReadHead(request);
            std::optional<THttpResponse> refusal = Refusal(received);
            // The library would unpack a body also when it is only dropped, and without any limit.
            const std::string encoding = request.get_header_value("Content-Encoding");
            Editable(request).headers.erase("Content-Encoding");
            // Nor need a form be taken apart for that.
            if (refusal)
                Editable(request).headers.erase("Content-Type");
            // A stranger must not be able to fill our memory.
            const qint64 limit = refusal ? 0 : FOptions.MaxBodyBytes.value_or(std::numeric_limits<qint64>::max());
            TContent content = ReadContent(request, reader, limit, received);
            if (content == TContent::Complete)
                content = Unpack(encoding, limit, received.Body);
            if (!refusal && content != TContent::Complete)
                refusal = THttpResponse{.Status = content == TContent::TooLarge ? PayloadTooLarge : BadRequest};
            WriteResponse(refusal ? *refusal : Answer(received), reply);
        };
        // A dot would not match a line break.
        const std::string anyPath = R"([\s\S]*)";
        FServer.set_pre_routing_handler(BeforeRouting);
        FServer.Get(anyPath, withoutContent).Options(anyPath, withoutContent).Delete(anyPath, withContent);
        FServer.Post(anyPath, withContent).Put(anyPath, withContent).Patch(anyPath, withContent);
    }

    void Bind()
    {
        FServer.set_keep_alive_timeout(KeepAliveSeconds).set_tcp_nodelay(true);
        FServer.set_read_timeout(ClientSilenceSeconds).set_write_timeout(ClientSilenceSeconds);
        if (FOptions.Threads > 0)
            FServer.new_task_queue = [this] { return new httplib::ThreadPool(size_t(FOptions.Threads)); };
        // The library's own options let a second server share the port unnoticed.
        FServer.set_socket_options([this](int socket) {
            FSocket = socket;
            const int on = 1;
            setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
        });
        const std::string host = FOptions.Host.toStdString();
        const int wanted = FOptions.Port;
        if (wanted == 0)
            FOptions.Port = FServer.bind_to_any_port(host);
        if (FOptions.Port < 0 || (wanted != 0 && !FServer.bind_to_port(host, wanted)))
            throw ENetError(QString("Cannot listen on %1:%2").arg(FOptions.Host).arg(wanted));
        // The library lets only five clients wait; the sixth of a burst would be held up for a second.
        listen(FSocket, SOMAXCONN);
    }

    std::optional<THttpResponse> Refusal(const TServerRequest& head) const
    {
        if (FOptions.BasicAuthentication && !IsLoggedIn(head, *FOptions.BasicAuthentication))
            return THttpResponse{.Status = Unauthorized, .Headers = {{"WWW-Authenticate", "Basic realm=\"REST\""}}};
        return FOptions.Refusal ? FOptions.Refusal(head) : std::nullopt;
    }

    THttpResponse Answer(const TServerRequest& request) const
    {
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
    TBoundedHttpServer FServer;
    int FSocket = -1;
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
