#include "platform/net/Curl.h"

#include "platform/net/Http.h"

#include <QUrl>

#include <utility>

namespace {

CURL* NewHandle()
{
    static const CURLcode started = curl_global_init(CURL_GLOBAL_DEFAULT);
    CURL* handle = started == CURLE_OK ? curl_easy_init() : nullptr;
    if (!handle)
        throw ENetError("Cannot start libcurl");
    return handle;
}

bool IsThisMachine(const QString& host)
{
    return host == "localhost" || host == "127.0.0.1" || host == "::1";
}

} // namespace

void TCurlList::Add(const QByteArray& text)
{
    curl_slist* head = curl_slist_append(FList.get(), text.constData());
    if (!head)
        throw std::bad_alloc();
    if (!FList)
        FList.reset(head);
}

TCurl::TCurl() : FHandle(NewHandle(), curl_easy_cleanup) {}

void TCurl::Prepare(const QString& url, const char* protocols, const TTransferOptions& options)
{
    const QUrl parts(url);
    // Messages name only the server: paths and queries of some peers carry tokens.
    FPeer = parts.toString(QUrl::RemoveUserInfo | QUrl::RemovePath | QUrl::RemoveQuery | QUrl::RemoveFragment);
    FOptions = &options;

    curl_easy_reset(Handle());
    Set(CURLOPT_URL, url);
    Set(CURLOPT_PROTOCOLS_STR, protocols);
    Set(CURLOPT_REDIR_PROTOCOLS_STR, protocols);
    Set(CURLOPT_ERRORBUFFER, FErrorText);
    Set(CURLOPT_NOSIGNAL, 1L);
    Set(CURLOPT_TCP_KEEPALIVE, 1L);
    Set(CURLOPT_CONNECTTIMEOUT_MS, static_cast<long>(options.Timeout.count()));
    Set(CURLOPT_NOPROGRESS, 0L);
    Set(CURLOPT_XFERINFOFUNCTION, &TCurl::OnTick);
    Set(CURLOPT_XFERINFODATA, this);
    if (!options.CertificateAuthorityFile.isEmpty())
        Set(CURLOPT_CAINFO, options.CertificateAuthorityFile);
    // A proxy from the environment would look for this machine's servers on its own machine.
    if (IsThisMachine(parts.host()))
        Set(CURLOPT_PROXY, "");
}

void TCurl::Perform()
{
    FBytesMoved = 0;
    FLastMovement = std::chrono::steady_clock::now();
    FErrorText[0] = '\0';
    Watch({});

    const CURLcode code = curl_easy_perform(Handle());
    if (FFailure)
        std::rethrow_exception(std::exchange(FFailure, nullptr));
    if (code != CURLE_OK && FErrorText[0] != '\0')
        Raise(FErrorText);
    Check(code);
}

void TCurl::Check(CURLcode code) const
{
    if (code != CURLE_OK)
        Raise(curl_easy_strerror(code));
}

int TCurl::OnTick(void* self, curl_off_t toReceive, curl_off_t received, curl_off_t toSend, curl_off_t sent)
{
    auto& curl = *static_cast<TCurl*>(self);
    return curl.Shielded([&] { curl.Watch({sent, toSend, received, toReceive}); }) ? 0 : 1;
}

void TCurl::Watch(const TTransferProgress& progress)
{
    if (FOptions->IsCancelled && FOptions->IsCancelled())
        Raise("cancelled");

    const qint64 moved = progress.Sent + progress.Received;
    if (std::exchange(FBytesMoved, moved) != moved) {
        if (FOptions->OnProgress)
            FOptions->OnProgress(progress);
        FLastMovement = std::chrono::steady_clock::now();
    } else if (FOptions->Timeout.count() > 0 && std::chrono::steady_clock::now() - FLastMovement > FOptions->Timeout) {
        Raise(QString("timed out after %1 ms of silence").arg(FOptions->Timeout.count()));
    }
}

void TCurl::Raise(const QString& cause) const
{
    throw ENoAnswer(QString("Request to %1 failed: %2").arg(FPeer, cause));
}
