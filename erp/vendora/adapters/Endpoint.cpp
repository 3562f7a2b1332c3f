#include "erp/vendora/adapters/Endpoint.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QRegularExpression>
#include <QScopedValueRollback>

using namespace std::chrono_literals;

THttpHeaders JsonClientHeaders(const QByteArray& contentType)
{
    return {{"Content-Type", contentType},
            {"Accept", "text/html, */*"},
            {"User-Agent", "Mozilla/3.0 (compatible; IndyLibrary)"}};
}

THttpResponse AskShop(TShopSession& session, const THttpRequest& request, TSubject subject)
{
    std::chrono::milliseconds& timeout = session.Http.Options.Timeout;
    const QScopedValueRollback usual(timeout);
    if (subject == TSubject::Orders)
        timeout = std::min<std::chrono::milliseconds>(timeout, 30s);
    THttpResponse response = session.Send(request);
    if (response.Status != 200)
        throw EHttpError(std::move(response));
    return response;
}

QString OptionalParameter(const QString& name, const QString& value)
{
    return value.isEmpty() ? QString() : '&' + name + '=' + value.toUtf8().toPercentEncoding();
}

bool IsAccepted(const THttpResponse& response)
{
    // A page of a proxy or a parked address. A shop's own warnings may stand before its JSON.
    const bool isStrangers = IsWebPage(response) && !response.Body.trimmed().endsWith('}');
    return (response.Status == 200 || response.Status == 201) && !isStrangers;
}

THttpResponse RequireAccepted(THttpResponse response)
{
    if (!IsAccepted(response))
        throw EHttpError(std::move(response));
    return response;
}

QByteArray BodyOfLines(const QStringList& lines)
{
    return (lines.join(CrLf) + CrLf).toUtf8();
}

QString DescribeRefusal(const EHttpError& refusal, TRefusalLayout layout)
{
    static const std::map<TRefusalLayout, QString> Layouts{
        {TRefusalLayout::Aligned, "Error code    : %d\r Error message : %s\rError         : %s"},
        {TRefusalLayout::AlignedFlush, "Error code    : %d\rError message : %s\rError         : %s"},
        {TRefusalLayout::Compact, "Error code : %d\r Error message : %s\rError : %s"},
        {TRefusalLayout::OneLine, "Error code    : %d Error message : %s Error         : %s"}};
    return Format(Layouts.at(layout), refusal.Status(), refusal.Message(), QString::fromUtf8(refusal.Body()));
}

QString DescribeFailure(const TShopSession& session, const std::exception& failure, TRefusalLayout layout,
                        const QString& operation)
{
    if (const auto* refusal = dynamic_cast<const EHttpError*>(&failure))
        return DescribeRefusal(*refusal, layout);
    const QString context = operation.isEmpty() ? QString() : operation + session.LastStatus() + '\r';
    return context + "Erro: " + ExceptionMessage(failure);
}

QString DecodificaUnicode(const QString& text)
{
    static const QRegularExpression Escape(R"(\\u([0-9A-Fa-f]{4}))");
    QString decoded;
    qsizetype copied = 0;
    for (const QRegularExpressionMatch& escape : Escape.globalMatch(text)) {
        decoded += QStringView(text).sliced(copied, escape.capturedStart() - copied);
        decoded += QChar(escape.capturedView(1).toUShort(nullptr, 16));
        copied = escape.capturedEnd();
    }
    return decoded + text.sliced(copied);
}

bool IsSilence(const std::exception& failure)
{
    return dynamic_cast<const ENoAnswer*>(&failure);
}
