#include "lumbra/ui/forms/OneInstance.h"

#include "lumbra/core/AppFolders.h"
#include "lumbra/core/logging/Logging.h"
#include "platform/rtl/Guard.h"
#include "platform/ui/Form.h"
#include "platform/ui/WindowMessages.h"

#include <QCoreApplication>
#include <QDataStream>
#include <QDeadlineTimer>
#include <QDir>
#include <QLocalServer>
#include <QLocalSocket>
#include <QLockFile>
#include <QStandardPaths>

namespace {

constexpr int MostParameters = 10;
constexpr int RetryMilliseconds = 20;
constexpr char Receipt[] = "!";
/// Wayland desktops bring a window forward only for the token that they gave to the start.
constexpr auto ActivationToken = "XDG_ACTIVATION_TOKEN";

bool InstanceExists = false;

/// The first instance has another working folder.
QStringList AbsoluteParameters()
{
    QStringList parameters = QCoreApplication::arguments().mid(1, MostParameters);
    for (QString& parameter : parameters) {
        const bool isSwitch = parameter.startsWith(u'-') && !QFileInfo::exists(parameter);
        if (!parameter.isEmpty() && !isSwitch)
            parameter = QDir::current().absoluteFilePath(parameter);
    }
    return parameters;
}

/// True once the first instance has confirmed that it has the parameters.
bool HandOver(const QString& socketName, const QDeadlineTimer& deadline)
{
    const auto remaining = [&] { return static_cast<int>(deadline.remainingTime()); };
    QLocalSocket socket;
    socket.connectToServer(socketName);
    if (!socket.waitForConnected(remaining()))
        return false;
    QDataStream stream(&socket);
    stream << AbsoluteParameters() << qgetenv(ActivationToken);
    return socket.waitForReadyRead(remaining());
}

} // namespace

TOneInstance::TOneInstance(QObject* owner) : TComponent(owner)
{
    if (std::exchange(InstanceExists, true))
        throw Exception("Drop only one of these components on your form !");
    FDeliveryTimer.setInterval(RetryMilliseconds);
    ConnectGuarded(&FDeliveryTimer, &QTimer::timeout, this, [this] { DeliverNextStart(); });
}

TOneInstance::~TOneInstance()
{
    InstanceExists = false;
}

bool TOneInstance::Init()
{
    const QString folder = QStandardPaths::writableLocation(QStandardPaths::RuntimeLocation);
    if (!FLinkName.isEmpty() || folder.isEmpty())
        return IsFirstInstance();
    const QString base = QDir(folder).filePath(QFileInfo(GetExecutablePath()).fileName());
    FLinkName = base + ".socket";

    // Starts take turns, or two could both find nobody listening. One turn may last a whole timeout.
    QLockFile turn(base + ".lock");
    if (!turn.tryLock(2 * AnswerTimeout) && turn.error() != QLockFile::LockFailedError) {
        TLogging::Log("TOneInstance.Init: cannot create the lock", base);
        return false;
    }
    if (HandOver(FLinkName, QDeadlineTimer(AnswerTimeout))) {
        turn.unlock();
        Exit();
    } else {
        Listen();
    }
    return IsFirstInstance();
}

bool TOneInstance::IsFirstInstance() const
{
    // A successor removes the socket of the instance that it replaces.
    return FServer && QFileInfo::exists(FServer->fullServerName());
}

void TOneInstance::Listen()
{
    // A predecessor that crashed or hangs has left its socket behind.
    if (const QString former = QFile::symLinkTarget(FLinkName); !former.isEmpty())
        QFile::remove(former);
    QFile::remove(FLinkName);

    QFile socketFile(FLinkName + QString::number(QCoreApplication::applicationPid()));
    QLocalServer::removeServer(socketFile.fileName());
    FServer = std::make_unique<QLocalServer>();
    if (!FServer->listen(socketFile.fileName()) || !socketFile.link(FLinkName)) {
        TLogging::Log("TOneInstance.Init: cannot listen",
                      FServer->isListening() ? socketFile.errorString() : FServer->errorString());
        FServer.reset();
        return;
    }
    connect(FServer.get(), &QLocalServer::newConnection, this, [this] {
        while (QLocalSocket* socket = FServer->nextPendingConnection()) {
            ConnectGuarded(socket, &QLocalSocket::readyRead, this, [this, socket] { Receive(*socket); });
            connect(socket, &QLocalSocket::disconnected, socket, &QObject::deleteLater);
        }
    });
}

void TOneInstance::Receive(QLocalSocket& socket)
{
    QStringList parameters;
    QByteArray token;
    QDataStream stream(&socket);
    stream.startTransaction();
    stream >> parameters >> token;
    if (!stream.commitTransaction())
        return;
    // The receipt goes first, because opening a file may take a question to the user. If it cannot be
    // delivered, the other start has given up waiting and opens the files itself.
    socket.write(Receipt);
    if (!socket.flush())
        return;
    if (!token.isEmpty())
        qputenv(ActivationToken, token);
    if (TForm* mainForm = TForm::MainForm(); mainForm && ShowOnNewInstance)
        mainForm->BringToFront();
    FWaitingStarts.append(parameters);
    FDeliveryTimer.start();
}

void TOneInstance::DeliverNextStart()
{
    if (IsInsideCommand())
        return;
    const QStringList parameters = FWaitingStarts.takeFirst();
    if (FWaitingStarts.isEmpty())
        FDeliveryTimer.stop();
    DoInstanceStarted(parameters);
}

void TOneInstance::Exit()
{
    if (UseHaltToExit)
        std::_Exit(EXIT_SUCCESS);
    QTimer::singleShot(0, qApp, &QCoreApplication::quit);
}
