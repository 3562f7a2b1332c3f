#pragma once

#include "erp/foundation/cloud/AzureBlobService.h"
#include "erp/foundation/cloud/StorageSettings.h"
#include "tests/support/http/RecordingServer.h"

#include <QProcess>
#include <QTemporaryDir>

/// One service of Azurite on a free loopback port, with an empty account that lives in memory. It ends with this
/// object, or with the test's process. Raises when it cannot start.
class TAzurite {
public:
    enum class TService { Blob, Table };

    explicit TAzurite(TService service);
    ~TAzurite();

    /// "http://127.0.0.1:port".
    const QString& Origin() const { return FOrigin; }
    const TCloudConnection& Account() const { return FAccount; }

private:
    /// Gives the port.
    QString WaitUntilListening();

    QTemporaryDir FFolder;
    QProcess FProcess;
    QString FOrigin;
    TCloudConnection FAccount;
};

/// A real blob storage for one test. The code under test reaches it through a relay, in which the test sees every
/// request and can disturb it; the test's own look at the blobs goes past the relay.
class TTestStorage {
public:
    /// Passes the request on to the storage.
    using TForward = std::function<THttpResponse()>;
    using TInterceptor = std::function<THttpResponse(const TServerRequest&, const TForward&)>;

    TTestStorage();

    TCloudConnection Account() const;
    /// Stores it in the settings file of an installation, as that container's account.
    void StoreIn(TSettings settings, TContainer container) const;

    /// Runs on the relay's threads. Without one, every request passes.
    void Intercept(TInterceptor interceptor);
    /// For an interceptor that passes on another request than it got.
    THttpResponse Forward(const TServerRequest& request) const;
    /// Answers status 503 to the requests of that method whose path contains the text.
    void Refuse(const QByteArray& method, const QString& text);
    /// The names ("container/blob") that were sent with that method, sorted.
    QStringList Requested(const QByteArray& method) const;
    TRecordingServer& Relay() { return FRelay; }

    /// These take "container/blob". Put creates the container if need be.
    void Put(const QString& path, const QByteArray& content);
    QByteArray Get(const QString& path);
    void Delete(const QString& path);
    /// All blobs of a container, sorted.
    QStringList Names(const QString& container);

private:
    TAzurite FAzurite{TAzurite::TService::Blob};
    TAzureBlobService FBlobs{FAzurite.Account()};
    TRecordingServer FRelay;
};
