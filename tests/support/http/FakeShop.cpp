#include "tests/support/http/FakeShop.h"

#include <QRegularExpression>

namespace {

bool Fits(QByteArrayView pattern, QByteArrayView text)
{
    const qsizetype star = pattern.indexOf('*');
    if (star < 0)
        return pattern == text;
    if (!text.startsWith(pattern.first(star)))
        return false;
    for (qsizetype rest = star; rest <= text.size(); ++rest) {
        if (Fits(pattern.sliced(star + 1), text.sliced(rest)))
            return true;
    }
    return false;
}

QByteArray FormAsText(const QByteArray& body)
{
    static const QRegularExpression Field(R"re(; name="([^"]*)".*?\r\n\r\n(.*?)\r\n--)re",
                                          QRegularExpression::DotMatchesEverythingOption);
    QStringList fields;
    for (const QRegularExpressionMatch& field : Field.globalMatch(QString(body)))
        fields << field.captured(1) + '=' + field.captured(2);
    return fields.join('&').toUtf8();
}

std::optional<TShopRequest> ReadRequest(TRawServer::TConnection& peer)
{
    const QByteArrayList head = peer.ReadLinesUntil("");
    if (head.isEmpty())
        return std::nullopt;
    TShopRequest request{head.first().left(head.first().lastIndexOf(' '))};
    for (const QByteArray& line : head.sliced(1))
        request.Headers.Add(line.left(line.indexOf(':')), line.mid(line.indexOf(':') + 1).trimmed());
    if (const qint64 size = request.Headers.Value("Content-Length").toLongLong(); size > 0)
        request.Body = peer.Read(size);
    if (request.Headers.Value("Content-Type").startsWith("multipart/form-data"))
        request.Body = FormAsText(request.Body);
    return request;
}

} // namespace

TFakeShop::TFakeShop(const QByteArray& replies)
    : FScripts{Parse(replies)}, FServer([this](TRawServer::TConnection& peer) { Serve(peer); })
{}

void TFakeShop::Play(const QByteArray& replies)
{
    const std::lock_guard lock(FMutex);
    FScripts.prepend(Parse(replies));
}

void TFakeShop::OnRequest(const QByteArray& pattern, std::function<void()> action)
{
    const std::lock_guard lock(FMutex);
    FActions.append({pattern, std::move(action)});
}

QList<TShopRequest> TFakeShop::Requests() const
{
    const std::lock_guard lock(FMutex);
    return FRequests;
}

QStringList TFakeShop::TakeRequests()
{
    const std::lock_guard lock(FMutex);
    QStringList texts;
    for (const TShopRequest& request : std::exchange(FRequests, {}))
        texts << request.Text();
    return texts;
}

QList<TFakeShop::TReply> TFakeShop::Parse(const QByteArray& replies)
{
    QList<TReply> parsed;
    bool inBody = false;
    for (const QByteArray& line : replies.split('\n')) {
        if (line.startsWith("# ") || (parsed.isEmpty() && line.isEmpty()))
            continue;
        if (line.startsWith("> ")) {
            parsed.append({line.sliced(2)});
            inBody = false;
            continue;
        }
        Assert(!parsed.isEmpty(), "Replies begin with a request, not with: " + QString(line));
        TReply& reply = parsed.last();
        if (inBody)
            reply.Body += line + '\n';
        else if (line.startsWith("~ "))
            reply.InBody << line.sliced(2);
        else if (line.startsWith("< "))
            reply.Status = line.sliced(2);
        else if (line.isEmpty())
            inBody = true;
        else
            reply.Headers += line + "\r\n";
    }
    return parsed;
}

void TFakeShop::Serve(TRawServer::TConnection& peer)
{
    while (const std::optional<TShopRequest> request = ReadRequest(peer)) {
        const TReply reply = Answer(*request);
        RunActions(*request);
        if (reply.Status == "wait")
            peer.ReadLinesUntil("never");
        if (reply.Status == "wait" || reply.Status == "cut")
            return;
        const QByteArray body = reply.Body.trimmed();
        peer.Send("HTTP/1.1 " + reply.Status + " \r\n" + reply.Headers +
                  "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body);
    }
}

void TFakeShop::RunActions(const TShopRequest& request) const
{
    std::unique_lock lock(FMutex);
    const auto actions = FActions;
    lock.unlock();
    for (const auto& [pattern, action] : actions) {
        if (Fits(pattern, request.Line)) {
            EXPECT_NO_THROW(action()) << request.Text();
        }
    }
}

TFakeShop::TReply TFakeShop::Answer(const TShopRequest& request)
{
    const auto inBody = [&](const QByteArray& text) { return request.Body.contains(text); };
    const std::lock_guard lock(FMutex);
    FRequests << request;
    for (QList<TReply>& script : FScripts) {
        const TReply* fitting = nullptr;
        for (TReply& reply : script) {
            if (!Fits(reply.Pattern, request.Line) || !std::ranges::all_of(reply.InBody, inBody))
                continue;
            fitting = &reply;
            if (!std::exchange(reply.Used, true))
                break;
        }
        if (fitting)
            return *fitting;
    }
    ADD_FAILURE() << "The shop has no reply to " << request.Text();
    return {.Pattern = {}, .Status = "501"};
}
