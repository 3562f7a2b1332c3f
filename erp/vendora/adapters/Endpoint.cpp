#include "erp/vendora/adapters/Endpoint.h"

#include <QScopedValueRollback>

using namespace std::chrono_literals;

THttpHeaders JsonClientHeaders(const QByteArray& contentType)
{
    return {{"Content-Type", contentType},
            {"Accept", "text/html, */*"},
            {"User-Agent", "Mozilla/3.0 (compatible; IndyLibrary)"}};
}

THttpResponse AskShop(TShopSession& session, const THttpRequest& request)
{
    std::chrono::milliseconds& timeout = session.Http.Options.Timeout;
    const QScopedValueRollback shorter(timeout, std::min<std::chrono::milliseconds>(timeout, 30s));
    THttpResponse response = session.Http.Send(request);
    if (response.Status != 200)
        throw EHttpError(std::move(response));
    return response;
}

bool IsSilence(const std::exception& failure)
{
    return dynamic_cast<const ENetError*>(&failure) && !dynamic_cast<const EHttpError*>(&failure);
}
