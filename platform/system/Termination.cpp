#include "platform/system/Termination.h"

#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"

#include <QCoreApplication>

#include <algorithm>
#include <future>
#include <glib.h>
#include <span>

namespace {

constexpr std::chrono::milliseconds RepeatInterval(250);
/// More than the two seconds for which programs wait for files that others have locked.
constexpr std::chrono::seconds Patience(3);

const std::function<void()>* OnLostDisplay = nullptr;
QtMessageHandler FormerMessageHandler = nullptr;

/// By nohup, or by a script that started the program in the background.
bool IsIgnored(int signal)
{
    struct sigaction present = {};
    return sigaction(signal, nullptr, &present) == 0 && present.sa_handler == SIG_IGN;
}

/// Returns when the call has, but doesn't wait long for a main thread that hangs.
void RunOnMainThread(std::function<void()> call)
{
    if (MainThread::IsCurrent())
        return call();
    const auto task = std::make_shared<std::packaged_task<void()>>(std::move(call));
    MainThread::Post([task] { (*task)(); });
    task->get_future().wait_for(Patience);
}

void HearOfLostDisplay()
{
    RunOnMainThread([] {
        if (OnLostDisplay && *OnLostDisplay)
            Guard(*OnLostDisplay);
    });
}

/// What GTK says before it ends the process.
constexpr const char* LastWords[] = {"Error reading events from display", "Error flushing display",
                                     " dispatching to Wayland display", "Lost connection to Wayland compositor",
                                     " Fatal IO error "};

bool HoldsLastWords(const GLogField& field)
{
    return qstrcmp(field.key, "MESSAGE") == 0 && std::ranges::any_of(LastWords, [&](const char* words) {
               return g_strstr_len(static_cast<const char*>(field.value), field.length, words) != nullptr;
           });
}

/// For the looks of GNOME, Qt loads GTK. That has a connection of its own to the display, and often hears first that
/// it is lost.
GLogWriterOutput HearGLib(GLogLevelFlags level, const GLogField* fields, gsize count, gpointer)
{
    if (std::ranges::any_of(std::span(fields, count), HoldsLastWords))
        HearOfLostDisplay();
    return g_log_writer_default(level, fields, count, nullptr);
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
    QCoreApplication::instance()->installEventFilter(this);
    OnLostDisplay = &FOnAsked;
    FormerMessageHandler = qInstallMessageHandler(nullptr);
    qInstallMessageHandler(HearMessage);
    // GLib takes a writer only once.
    [[maybe_unused]] static const bool isHeard = (g_log_set_writer_func(HearGLib, nullptr, nullptr), true);
}

TTermination::~TTermination()
{
    qInstallMessageHandler(FormerMessageHandler);
    OnLostDisplay = nullptr;
}

void TTermination::EndLoops()
{
    QCoreApplication::exit();
    if (FOnAsked)
        FOnAsked();
}

/// The session manager asks when the desktop has gone, and nobody would see what the windows have to ask about it.
bool TTermination::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Quit || !event->spontaneous())
        return QObject::eventFilter(receiver, event);
    FAsked.Set();
    return true;
}

/// Without a display Qt ends the process, and its warning about that is the last that the program hears. Under Wayland
/// it may come on a thread of Qt's.
void TTermination::HearMessage(QtMsgType type, const QMessageLogContext& context, const QString& message)
{
    if (message.contains(u" connection broke") || message.contains(u" connection experienced a fatal error"))
        HearOfLostDisplay();
    FormerMessageHandler(type, context, message);
}
