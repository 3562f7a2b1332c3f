#include "tests/support/firebird/TestFirebird.h"

#include "platform/firebird/Backups.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

#include <QDeadlineTimer>
#include <QDir>
#include <QNetworkInterface>
#include <QTcpServer>

#include <algorithm>
#include <csignal>
#include <dlfcn.h>
#include <netdb.h>
#include <sys/prctl.h>

namespace {

constexpr int StartAttempts = 5;
constexpr int StartLimitMs = 60'000;
constexpr int PollMs = 10;
const char* const RootVariables[] = {"FIREBIRD", "FIREBIRD_LOCK", "FIREBIRD_TMP"};

void Copy(const QString& from, const QString& to)
{
    if (!QFile::copy(from, to))
        throw Exception(Format("Cannot copy %s to %s", from, to));
}

void MakeRoot(const QDir& root)
{
    const QDir installed(FIREBIRD_ROOT);
    root.mkpath("intl");
    // Behind a link, the engine does not recognise the module with the character sets.
    for (const char* name : {"intl/fbintl.conf", "intl/libfbintl.so"})
        Copy(installed.filePath(name), root.filePath(name));
    QFile::link(FIREBIRD_MESSAGES, root.filePath("firebird.msg"));
    QFile::link(FIREBIRD_TEMPLATES "/plugins.conf", root.filePath("plugins.conf"));
    Copy(FIREBIRD_TEMPLATES "/security.fdb", root.filePath("security.fdb"));
}

/// Where no adapter has such an address, as in many containers, Firebird doesn't find ::1 either.
bool HasIPv6()
{
    return std::ranges::any_of(QNetworkInterface::allAddresses(), [](const QHostAddress& address) {
        return address.protocol() == QHostAddress::IPv6Protocol && !address.isLoopback();
    });
}

void Configure(const QDir& root, const TFirebirdServer& server)
{
    const bool asDebian = server.Protocol == TFirebirdProtocol::Local && HasIPv6();
    const QString text = Format("SecurityDatabase = %s\nRemoteBindAddress = %s\nRemoteServicePort = %d\n"
                                "Providers = Remote, Engine12, Loopback\n",
                                root.filePath("security.fdb"), asDebian ? "::1" : "127.0.0.1", server.Port);
    WriteFileBytes(root.filePath("firebird.conf"), text.toUtf8());
}

/// The client library reads its configuration once, so all embedded engines of a process share one root.
void PrepareEmbeddedEngine()
{
    static const QTemporaryDir root;
    if (QFile::exists(root.filePath("firebird.conf")))
        return;
    MakeRoot(root.path());
    Configure(root.path(), {.Port = 0});
    for (const char* variable : RootVariables)
        qputenv(variable, QFile::encodeName(root.path()));
}

} // namespace

/// Debian's list of hosts has two addresses for localhost, and that of a test machine perhaps only one.
extern "C" int getaddrinfo(const char* name, const char* service, const addrinfo* hints, addrinfo** found)
{
    static const auto ask = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, "getaddrinfo"));
    if (qstrcmp(name, "localhost") != 0)
        return ask(name, service, hints, found);
    addrinfo** end = found;
    *end = nullptr;
    for (const char* address : {"::1", "127.0.0.1"}) {
        if (ask(address, service, hints, end) == 0)
            while (*end)
                end = &(*end)->ai_next;
    }
    return *found ? 0 : EAI_NONAME;
}

TTestFirebird::TTestFirebird(TFirebirdProtocol protocol) : FServer{.Protocol = protocol, .Password = FIREBIRD_PASSWORD}
{
    PrepareEmbeddedEngine();
    if (protocol == TFirebirdProtocol::Embedded)
        return;
    MakeRoot(Path("root"));
    QProcessEnvironment environment = QProcessEnvironment::systemEnvironment();
    for (const char* variable : RootVariables)
        environment.insert(variable, Path("root"));
    environment.insert("LC_ALL", "C.UTF-8");
    FProcess.setProcessEnvironment(environment);
    FProcess.setStandardInputFile(QProcess::nullDevice());
    FProcess.setChildProcessModifier([] { prctl(PR_SET_PDEATHSIG, SIGKILL); });

    // Another test may take the port before the server does.
    for (int attempt = 0; attempt < StartAttempts; ++attempt) {
        if (StartServer(FreeLoopbackPort()))
            return;
    }
    throw Exception("The Firebird server of the test does not start: " + FProcess.readAllStandardError());
}

TTestFirebird::~TTestFirebird()
{
    Kill();
}

bool TTestFirebird::StartServer(int port)
{
    Kill();
    FServer.Port = port;
    Configure(Path("root"), FServer);
    FProcess.start(FIREBIRD_SERVER, {});
    for (const QDeadlineTimer deadline(StartLimitMs); !deadline.hasExpired() && !FProcess.waitForFinished(PollMs);) {
        try {
            return !TFirebirdServices(FServer).ServerVersion().isEmpty();
        } catch (const EFirebirdError&) {
            // Not listening yet.
        }
    }
    return false;
}

void TTestFirebird::Kill()
{
    FProcess.kill();
    FProcess.waitForFinished();
}

void TTestFirebird::Restart()
{
    Assert(StartServer(FServer.Port), "The Firebird server of the test does not start again");
}

void TTestFirebird::Freeze() const
{
    Assert(FProcess.processId() > 0 && kill(static_cast<pid_t>(FProcess.processId()), SIGSTOP) == 0);
}

QString TTestFirebird::Create(TTestDatabase database, const QString& name) const
{
    const QStringList templates = {"EMPTY.FDB", "LANTIX.FDB", "MERRANT.FDB"};
    const QString& source = templates[static_cast<int>(database)];
    const QString path = Path(name.isEmpty() ? source : name);
    Copy(FIREBIRD_TEMPLATES "/" + source, path);
    return path;
}

std::unique_ptr<TFirebirdConnection> TTestFirebird::Connect(const QString& path) const
{
    return std::make_unique<TFirebirdConnection>(FServer, path);
}

QStringList TTestFirebird::Dump(const QString& path) const
{
    TFirebirdConnection database(FServer, path);
    QStringList lines;
    for (const TFirebirdRow table :
         database.Open("select rdb$relation_name from rdb$relations where rdb$system_flag = 0")) {
        const QString name = table.Field(0).AsString();
        lines << name;
        const TFirebirdRows rows = database.Open("select * from \"" + name + '"');
        for (const TFirebirdRow row : rows) {
            QStringList values(name);
            for (qsizetype column = 0; column < rows.GetColumns().size(); ++column)
                values << (row.Field(column).IsNull() ? "NULL" : row.Field(column).AsString());
            lines << values.join('|');
        }
    }
    lines.sort();
    return lines;
}

int FreeLoopbackPort()
{
    // Whoever asks for localhost would meet another test's server on its other address.
    QTcpServer probe;
    if (!probe.listen(QHostAddress::Any))
        throw Exception("No free port: " + probe.errorString());
    return probe.serverPort();
}

void RunScript(TFirebirdConnection& connection, const QString& script)
{
    for (const QString& statement : script.split(';'))
        connection.ExecSQL(statement);
}

void DamageValue(const QString& database, const QByteArray& value, const QByteArray& damaged)
{
    constexpr qsizetype pageSize = 8192;
    constexpr char dataPage = 5;
    QByteArray file = ReadFileBytes(database);
    qsizetype found = file.indexOf(value);
    while (found >= 0 && file[found / pageSize * pageSize] != dataPage)
        found = file.indexOf(value, found + 1);
    Assert(found >= 0, QString("No row holds " + value));
    WriteFileBytes(database, file.replace(found, damaged.size(), damaged));
}

QStringList SelectLines(TFirebirdConnection& connection, const QString& sql)
{
    const TFirebirdRows rows = connection.Open(sql);
    QStringList lines;
    for (const TFirebirdRow row : rows) {
        QStringList values;
        for (qsizetype column = 0; column < rows.GetColumns().size(); ++column)
            values << (row.Field(column).IsNull() ? "-" : row.Field(column).AsString());
        lines << values.join(' ');
    }
    return lines;
}
