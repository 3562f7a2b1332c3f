#include "tests/support/azurite/TestStorage.h"

#include "platform/rtl/Streams.h"

#include <QRegularExpression>
#include <QUuid>

#include <csignal>
#include <sys/prctl.h>

namespace {

const QString AccountName = "testaccount";
constexpr int StartLimitMilliseconds = 240'000;
// Port 0 is the only way to a free port that no other test can take meanwhile, but the table service does not say
// which one it got.
constexpr const char* TellPort = R"(const server = require('net').Server.prototype, listen = server.listen;
server.listen = function (...args) {
    return listen.apply(this, args).once('listening', () => console.log(`port=${this.address().port}`));
};)";

QString ContainerOf(const QString& path)
{
    return path.section('/', 0, 0);
}

QString BlobOf(const QString& path)
{
    return path.section('/', 1);
}

THttpHeaders Without(const THttpHeaders& headers, const QByteArrayList& names)
{
    THttpHeaders kept;
    for (const auto& [name, value] : headers)
        if (!names.contains(name.toLower()))
            kept.Add(name, value);
    return kept;
}

} // namespace

TAzurite::TAzurite(TService service)
{
    const QString name = service == TService::Blob ? "blob" : "table";
    const QString key = QUuid::createUuid().toByteArray().toBase64();
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    environment.insert("AZURITE_ACCOUNTS", AccountName + ':' + key);

    FProcess.setProcessEnvironment(environment);
    FProcess.setWorkingDirectory(FFolder.path());
    FProcess.setProcessChannelMode(QProcess::MergedChannels);
    FProcess.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });
    WriteFileBytes(FFolder.filePath("tell-port.js"), TellPort);
    const QString program = AZURITE_FOLDER "/node_modules/azurite/dist/src/" + name + "/main.js";
    FProcess.start("node", {"--require=./tell-port.js", program, "--disableTelemetry", "--inMemoryPersistence",
                            "--silent", "--" + name + "Host", "127.0.0.1", "--" + name + "Port", "0"});
    FOrigin = "http://127.0.0.1:" + WaitUntilListening();

    const QString endpoint = FOrigin + '/' + AccountName;
    FAccount = {cctAzure, AccountName, AccountName, key, endpoint, endpoint};
}

TAzurite::~TAzurite()
{
    FProcess.kill();
    FProcess.waitForFinished();
}

QString TAzurite::WaitUntilListening()
{
    static const QRegularExpression Listening(R"(port=(\d+)\n[\s\S]*successfully)");
    QString output;
    while (FProcess.waitForReadyRead(StartLimitMilliseconds)) {
        output += FProcess.readAll();
        if (const QRegularExpressionMatch match = Listening.match(output); match.hasMatch())
            return match.captured(1);
    }
    throw Exception("Azurite did not start; scripts/install-azurite installs it. " + FProcess.errorString() + '\n' +
                    output);
}

TTestStorage::TTestStorage()
{
    Intercept({});
}

TCloudConnection TTestStorage::Account() const
{
    TCloudConnection account = FAzurite.Account();
    account.BlobEndpoint = FRelay.Url('/' + AccountName);
    return account;
}

void TTestStorage::StoreIn(TSettings settings, TContainer container) const
{
    settings.Store(Setting::BlobEndpoint, FRelay.Url("/{account}"));
    settings.Store(Setting::StorageAccountName(container), AccountName);
    settings.StoreSecret(Setting::StorageAccountKey(container), FAzurite.Account().AccountKey);
}

void TTestStorage::Intercept(TInterceptor interceptor)
{
    FRelay.SetHandler([this, interceptor](const TServerRequest& request) {
        const TForward forward = [&] { return Forward(request); };
        return interceptor ? interceptor(request, forward) : forward();
    });
}

void TTestStorage::Refuse(const QByteArray& method, const QString& text)
{
    Intercept([=](const TServerRequest& request, const TForward& forward) {
        return request.Method == method && request.Path.contains(text) ? THttpResponse{503} : forward();
    });
}

THttpResponse TTestStorage::Forward(const TServerRequest& request) const
{
    // Each connection has its own framing.
    const QByteArrayList framing = {"host", "content-length", "transfer-encoding", "connection", "keep-alive"};
    THttpResponse response = THttpClient().Send(
        {request.Method, FAzurite.Origin() + request.Target, Without(request.Headers, framing), request.Body});
    response.Headers = Without(response.Headers, framing);
    return response;
}

QStringList TTestStorage::Requested(const QByteArray& method) const
{
    QStringList paths;
    for (const TServerRequest& request : FRelay.Requests())
        if (const QString path = request.Path.section('/', 2); request.Method == method && path.contains('/'))
            paths.append(path);
    paths.sort();
    return paths;
}

void TTestStorage::Put(const QString& path, const QByteArray& content)
{
    if (!FBlobs.ListContainers().contains(ContainerOf(path)))
        FBlobs.CreateContainer(ContainerOf(path), baPrivate);
    FBlobs.PutBlob(ContainerOf(path), BlobOf(path), content, {});
}

QByteArray TTestStorage::Get(const QString& path)
{
    const QTemporaryDir folder;
    FBlobs.GetBlob(ContainerOf(path), BlobOf(path), folder.filePath("blob"));
    return ReadFileBytes(folder.filePath("blob"));
}

void TTestStorage::Delete(const QString& path)
{
    FBlobs.DeleteBlob(ContainerOf(path), BlobOf(path));
}

QStringList TTestStorage::Names(const QString& container)
{
    QStringList names;
    for (const TBlob& blob : FBlobs.ListBlobs(container, {}, TListingDepth::Recursive))
        names.append(blob.Name);
    names.sort();
    return names;
}
