#pragma once

#include "platform/net/Transfer.h"

#include <QByteArray>

#include <curl/curl.h>

#include <exception>
#include <memory>

/// A list of texts in the form that libcurl takes for headers and recipients.
class TCurlList {
public:
    void Add(const QByteArray& text);
    curl_slist* Get() const { return FList.get(); }

private:
    std::unique_ptr<curl_slist, decltype(&curl_slist_free_all)> FList{nullptr, curl_slist_free_all};
};

/// One libcurl handle, with what the HTTP and the mail client have in common; no other room sees it. It keeps its
/// connections open from one transfer to the next and serves one thread at a time. Failures raise ENoAnswer.
class TCurl {
public:
    TCurl();

    /// Forgets the options of the last transfer. `options` must live until Perform has returned.
    void Prepare(const QString& url, const char* protocols, const TTransferOptions& options);
    void Perform();

    template <class T>
    void Set(CURLoption option, T value)
    {
        Check(curl_easy_setopt(FHandle.get(), option, value));
    }
    void Set(CURLoption option, const QString& text) { Set(option, text.toUtf8().constData()); }
    void Check(CURLcode code) const;
    CURL* Handle() const { return FHandle.get(); }

    /// For callbacks, since no exception may pass through libcurl: false when `body` raised. The callback then
    /// ends the transfer, and Perform raises that exception again.
    template <class TBody>
    bool Shielded(TBody&& body) noexcept
    {
        try {
            body();
            return true;
        } catch (...) {
            FFailure = std::current_exception();
            return false;
        }
    }

private:
    static int OnTick(void* self, curl_off_t toReceive, curl_off_t received, curl_off_t toSend, curl_off_t sent);
    void Watch(const TTransferProgress& progress);
    [[noreturn]] void Raise(const QString& cause) const;

    std::unique_ptr<CURL, decltype(&curl_easy_cleanup)> FHandle;
    const TTransferOptions* FOptions = nullptr;
    QString FPeer;
    qint64 FBytesMoved = 0;
    std::chrono::steady_clock::time_point FLastMovement;
    std::exception_ptr FFailure;
    char FErrorText[CURL_ERROR_SIZE] = {};
};
