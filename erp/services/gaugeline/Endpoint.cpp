#include "erp/services/gaugeline/Endpoint.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/Textos.h"

namespace {

constexpr int Ok = 200;
constexpr int TooManyRequests = 429;
constexpr int FirstServerError = 500;

} // namespace

QString TDepsParametro::GetCliente() const
{
    return SomenteNumeros(Cliente);
}

TUtilEndpoint::TUtilEndpoint(const QString& home, TLogTorvale& log) : FFiles(JoinPath(home, "TORVALE_LOG_DEPS"), log)
{
    SetTimeout(std::chrono::seconds(30));
    FThis.Headers = {{"Content-Type", "application/json"},
                     {"Accept", "text/html, */*"},
                     {"User-Agent", "Mozilla/3.0 (compatible; IndyLibrary)"}};
}

THttpResponse TUtilEndpoint::DoRequestTorvale(const QByteArray& method, const QString& url, const QByteArray& json)
{
    return FThis.Send({.Method = method, .Url = url, .Body = json});
}

bool TUtilEndpoint::IsAccepted(const THttpResponse& answer)
{
    return answer.Status == Ok && !IsWebPage(answer);
}

bool TUtilEndpoint::IsUnavailable(const THttpResponse& answer)
{
    return answer.Status == TooManyRequests || answer.Status >= FirstServerError ||
           (answer.Status == Ok && IsWebPage(answer));
}
