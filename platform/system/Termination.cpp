#include "platform/system/Termination.h"

#include "platform/rtl/Guard.h"

#include <QCoreApplication>

namespace {

constexpr std::chrono::milliseconds RepeatInterval(250);

const TTermination* Current = nullptr;
QtMessageHandler FormerMessageHandler = nullptr;

/// By nohup, or by a script that started the program in the background.
bool IsIgnored(int signal)
{
    struct sigaction present = {};
    return sigaction(signal, nullptr, &present) == 0 && present.sa_handler == SIG_IGN;
}

} // namespace

TTermination::TTermination(std::function<void()> onAsked)
    : FOnAsked(std::move(onAsked)), FNotifier(FAsked.GetDescriptor(), QSocketNotifier::Read)
{
    for (const int signal : {SIGTERM, SIGINT, SIGHUP}) {
        if (!IsIgnored(signal))
            FAsked.SetOnTermination({signal});
    }
    ConnectGuarded(&FNotifier, &QSocketNotifier::activated, &FNotifier, [this] {
        FNotifier.setEnabled(false);
        // A loop that begins only now, such as the program's own, would know nothing of the request.
        FRepeat.start(RepeatInterval);
        EndLoops();
    });
    ConnectGuarded(&FRepeat, &QTimer::timeout, &FRepeat, [this] { EndLoops(); });
    Current = this;
    FormerMessageHandler = qInstallMessageHandler(nullptr);
    qInstallMessageHandler(HearMessage);
}

TTermination::~TTermination()
{
    qInstallMessageHandler(FormerMessageHandler);
    Current = nullptr;
}

void TTermination::EndLoops()
{
    QCoreApplication::exit();
    if (FOnAsked)
        FOnAsked();
}

/// Without a display Qt leaves through exit(), and its warning about that is the last that the program hears.
void TTermination::HearMessage(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    if (message.contains(u" connection broke") && Current->FOnAsked)
        Guard(Current->FOnAsked);
    FormerMessageHandler(type, context, message);
}
