#include "platform/net/HttpClient.h"

#include "platform/net/Curl.h"
#include "platform/rtl/PendingFile.h"

namespace {

constexpr long MaxRedirects = 15;
constexpr long BufferBytes = 256 * 1024;

QByteArray HeaderLine(const QByteArray& name, const QByteArray& value)
{
    // A line break would let a value from outside add headers of its own.
    if (const QByteArray field = name + value; field.contains('\r') || field.contains('\n'))
        throw ENetError(QString("The header \"%1\" contains a line break").arg(QString(name.simplified())));
    // To libcurl "Name:" means to leave the header out, and "Name;" to send it empty.
    return value.isEmpty() ? name + ';' : name + ": " + value;
}

} // namespace

/// One request and its reply: holds everything that libcurl points to while the transfer runs.
class THttpClient::TExchange {
public:
    /// With a handler, the body of a successful reply goes there instead of into the response.
    TExchange(const THttpClient& client, const THttpRequest& request, TBodyHandler onBody = {})
        : FCurl(*client.FCurl), FOnBody(std::move(onBody))
    {
        FCurl.Prepare(request.Url, "http,https", client.Options);
        FCurl.Set(CURLOPT_PATH_AS_IS, 1L);
        FCurl.Set(CURLOPT_FOLLOWLOCATION, client.HandleRedirects ? 1L : 0L);
        FCurl.Set(CURLOPT_MAXREDIRS, MaxRedirects);
        FCurl.Set(CURLOPT_POSTREDIR, static_cast<long>(CURL_REDIR_POST_ALL));
        FCurl.Set(CURLOPT_BUFFERSIZE, BufferBytes);
        FCurl.Set(CURLOPT_UPLOAD_BUFFERSIZE, BufferBytes);
        FCurl.Set(CURLOPT_HEADERFUNCTION, &OnBytes<&TExchange::TakeHeaderLine>);
        FCurl.Set(CURLOPT_HEADERDATA, this);
        FCurl.Set(CURLOPT_WRITEFUNCTION, &OnBytes<&TExchange::TakeBody>);
        FCurl.Set(CURLOPT_WRITEDATA, this);
        if (client.BasicAuthentication) {
            FCurl.Set(CURLOPT_USERNAME, client.BasicAuthentication->UserName);
            FCurl.Set(CURLOPT_PASSWORD, client.BasicAuthentication->Password);
        }
        SetHeaders(client.Headers, request);
        SetMethodAndBody(request);
    }

    THttpResponse Run()
    {
        FCurl.Perform();
        return std::move(FResponse);
    }

private:
    void SetHeaders(THttpHeaders headers, const THttpRequest& request)
    {
        for (const auto& [name, value] : request.Headers)
            headers.Set(name, value);
        // A form's own content type carries its boundary.
        if (!request.Form.isEmpty())
            headers.Set("Content-Type", "multipart/form-data");
        for (const auto& [name, value] : headers)
            FHeaders.Add(HeaderLine(name, value));
        for (const QByteArray addedByLibcurl : {"Content-Type", "Expect"})
            if (!headers.Contains(addedByLibcurl))
                FHeaders.Add(addedByLibcurl + ':');
        FCurl.Set(CURLOPT_HTTPHEADER, FHeaders.Get());
    }

    void SetMethodAndBody(const THttpRequest& request)
    {
        const bool expectsBody = request.Method == "POST" || request.Method == "PUT" || request.Method == "PATCH";
        if (!request.Form.isEmpty()) {
            SetForm(request.Form);
        } else if (expectsBody || !request.Body.isEmpty()) {
            FCurl.Set(CURLOPT_POSTFIELDSIZE_LARGE, static_cast<curl_off_t>(request.Body.size()));
            FCurl.Set(CURLOPT_POSTFIELDS, request.Body.constData());
        } else if (request.Method == "HEAD") {
            FCurl.Set(CURLOPT_NOBODY, 1L);
        }
        FCurl.Set(CURLOPT_CUSTOMREQUEST, request.Method.constData());
    }

    void SetForm(const QList<TFormField>& fields)
    {
        FForm.reset(curl_mime_init(FCurl.Handle()));
        for (const TFormField& field : fields) {
            curl_mimepart* part = curl_mime_addpart(FForm.get());
            FCurl.Check(curl_mime_name(part, field.Name.toUtf8().constData()));
            FCurl.Check(curl_mime_data(part, field.Value.constData(), field.Value.size()));
            if (!field.FileName.isEmpty())
                FCurl.Check(curl_mime_filename(part, field.FileName.toUtf8().constData()));
            if (!field.ContentType.isEmpty())
                FCurl.Check(curl_mime_type(part, field.ContentType.constData()));
        }
        FCurl.Set(CURLOPT_MIMEPOST, FForm.get());
    }

    template <void (TExchange::*Take)(QByteArrayView)>
    static size_t OnBytes(char* data, size_t, size_t size, void* self)
    {
        auto& exchange = *static_cast<TExchange*>(self);
        const QByteArrayView bytes(data, static_cast<qsizetype>(size));
        return exchange.FCurl.Shielded([&] { (exchange.*Take)(bytes); }) ? size : CURL_WRITEFUNC_ERROR;
    }

    void TakeHeaderLine(QByteArrayView bytes)
    {
        const QByteArray line = bytes.toByteArray().trimmed();
        if (line.startsWith("HTTP/")) {
            // Redirects and interim replies come first: only the last reply counts.
            const QString statusLine = QString::fromUtf8(line);
            FResponse = {.Status = statusLine.section(' ', 1, 1).toInt(), .Reason = statusLine.section(' ', 2)};
        } else if (const qsizetype colon = line.indexOf(':'); colon > 0) {
            FResponse.Headers.Add(line.first(colon), line.sliced(colon + 1).trimmed());
        }
    }

    void TakeBody(QByteArrayView bytes)
    {
        if (FOnBody && FResponse.IsSuccess())
            FOnBody(bytes);
        else
            FResponse.Body.append(bytes);
    }

    TCurl& FCurl;
    const TBodyHandler FOnBody;
    TCurlList FHeaders;
    std::unique_ptr<curl_mime, decltype(&curl_mime_free)> FForm{nullptr, curl_mime_free};
    THttpResponse FResponse;
};

THttpClient::THttpClient(TTransferOptions options) : Options(std::move(options)), FCurl(std::make_unique<TCurl>()) {}

THttpClient::~THttpClient() = default;

THttpResponse THttpClient::Send(const THttpRequest& request)
{
    return TExchange(*this, request).Run();
}

THttpResponse THttpClient::Execute(const THttpRequest& request)
{
    THttpResponse response = Send(request);
    if (response.IsError())
        throw EHttpError(std::move(response));
    return response;
}

void THttpClient::Download(const THttpRequest& request, const QString& fileName)
{
    TPendingFile file(fileName, "download");
    Download(request, [&file](QByteArrayView bytes) { file.Write(bytes); });
    file.Commit();
}

void THttpClient::Download(const THttpRequest& request, const TBodyHandler& onBody)
{
    THttpResponse response = TExchange(*this, request, onBody).Run();
    if (!response.IsSuccess())
        throw EHttpError(std::move(response));
}
