#include "platform/net/rest/RestServer.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

constexpr int Ok = 200;
constexpr int Unauthorized = 401;
constexpr int MethodNotAllowed = 405;
constexpr int CallFailed = 500;
constexpr qint64 LargestBody = 16 * 1024 * 1024;

/// What each verb puts before the name of the method.
const QHash<QByteArray, QString> VerbPrefixes{{"GET", ""}, {"POST", "update"}, {"PUT", "accept"}, {"DELETE", "cancel"}};

THttpResponse JsonReply(int status, QByteArray body)
{
    return {
        .Status = status, .Body = std::move(body), .Headers = {{"Content-Type", "application/json; charset=utf-8"}}};
}

THttpResponse LoginRequired()
{
    THttpResponse reply =
        JsonReply(Unauthorized, TRestResult::Error("The login is wrong or missing, or the session has expired"));
    reply.Headers.Add("WWW-Authenticate", "Basic realm=\"REST\"");
    return reply;
}

QByteArray SessionNumber(const TServerRequest& request)
{
    static const QByteArray Name = "dssession=";
    for (const auto& [header, value] : request.Headers) {
        if (header.compare("Pragma", Qt::CaseInsensitive) != 0)
            continue;
        for (const QByteArray& item : value.split(',')) {
            if (item.trimmed().startsWith(Name))
                return item.trimmed().sliced(Name.size());
        }
    }
    return {};
}

/// The path is split before it is decoded: a value may hold an encoded slash.
QStringList PathSegments(const QByteArray& target)
{
    QByteArray path = target.split('?').first();
    if (path.endsWith('/'))
        path.chop(1);
    QStringList segments;
    for (const QByteArray& segment : path.mid(1).split('/'))
        segments << QString::fromUtf8(QByteArray::fromPercentEncoding(segment));
    return segments;
}

} // namespace

TRestServer::TRestServer(TOptions options, QList<TRestMethod> methods)
    : FOptions(std::move(options)), FMethods(std::move(methods)), FSessions(FOptions.SessionLifetime),
      FServer(HttpOptions(), std::bind_front(&TRestServer::Answer, this))
{}

THttpServer::TOptions TRestServer::HttpOptions()
{
    Assert(!FOptions.Login.Password.isEmpty(), "A server without a password would admit anybody");
    return {.Host = FOptions.Host,
            .Port = FOptions.Port,
            .Refusal = std::bind_front(&TRestServer::Refusal, this),
            .MaxBodyBytes = LargestBody,
            .Threads = FOptions.Threads};
}

std::optional<THttpResponse> TRestServer::Refusal(const TServerRequest& head)
{
    if (!IsLoggedIn(head, FOptions.Login) && !FSessions.Find(SessionNumber(head)))
        return LoginRequired();
    if (!VerbPrefixes.contains(head.Method))
        return JsonReply(MethodNotAllowed, TRestResult::Error("This verb calls no method"));
    return std::nullopt;
}

THttpResponse TRestServer::Answer(const TServerRequest& request)
{
    std::shared_ptr<TRestSession> session = FSessions.Find(SessionNumber(request));
    // The session may have ended while the body was on its way.
    if (!session && !IsLoggedIn(request, FOptions.Login))
        return LoginRequired();
    if (!session)
        session = FSessions.Open();

    THttpResponse reply;
    try {
        reply = JsonReply(Ok, Invoke(request, *session));
    } catch (const std::exception& failure) {
        reply = JsonReply(CallFailed, TRestResult::Error(ExceptionMessage(failure)));
    }
    reply.Headers.Add("Pragma", "dssession=" + session->Number + ",dssessionexpires=" +
                                    QByteArray::number(qint64(FOptions.SessionLifetime.count())));
    return reply;
}

QByteArray TRestServer::Invoke(const TServerRequest& request, TRestSession& session) const
{
    const QStringList segments = PathSegments(request.Target);
    const QStringList start{"datasnap", "rest", FOptions.ClassName};
    if (segments.size() <= start.size() || !SameText(segments.first(start.size()).join('/'), start.join('/')))
        throw Exception(Format("Methods are called as /%s/METHOD", start.join('/')));

    const TRestMethod& method = FindMethod(request.Method, segments[start.size()]);
    TRestCall call{ReadRestInputs(method.Inputs, segments.mid(start.size() + 1), request.Body), session};
    method.Run(call);
    return call.Result.Finish();
}

const TRestMethod& TRestServer::FindMethod(const QByteArray& verb, const QString& name) const
{
    QStringList candidates{VerbPrefixes[verb] + name};
    if (name.size() > 1 && name.startsWith('"') && name.endsWith('"'))
        candidates = {name.sliced(1, name.size() - 2)};
    else if (verb == "POST")
        candidates << name;

    for (const QString& candidate : candidates) {
        for (const TRestMethod& method : FMethods) {
            if (SameText(method.Name, candidate))
                return method;
        }
    }
    throw Exception(Format("%s.%s method not found in the server method list", FOptions.ClassName, candidates.first()));
}
