#include "tests/support/http/RecordingServer.h"

#include "tests/support/Testing.h"

TRecordingServer::TRecordingServer(THttpServer::THandler handler)
    : FHandler(std::move(handler)),
      FServer({.OnError = [](const QString& message) { ADD_FAILURE() << "The test's server raised: " << message; }},
              [this](const TServerRequest& request) { return Answer(request); })
{}

void TRecordingServer::SetHandler(THttpServer::THandler handler)
{
    const std::lock_guard lock(FMutex);
    FHandler = std::move(handler);
}

void TRecordingServer::SetReply(const THttpResponse& reply)
{
    SetHandler([reply](const TServerRequest&) { return reply; });
}

QString TRecordingServer::Url(const QString& path) const
{
    return "http://127.0.0.1:" + QString::number(FServer.GetPort()) + path;
}

QList<TServerRequest> TRecordingServer::Requests() const
{
    const std::lock_guard lock(FMutex);
    return FRequests;
}

void TRecordingServer::ForgetRequests()
{
    const std::lock_guard lock(FMutex);
    FRequests.clear();
}

THttpResponse TRecordingServer::Answer(const TServerRequest& request)
{
    std::unique_lock lock(FMutex);
    FRequests.append(request);
    const THttpServer::THandler handler = FHandler;
    lock.unlock();
    return handler ? handler(request) : THttpResponse();
}
