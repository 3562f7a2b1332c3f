#pragma once

#include "platform/system/StopFlag.h"

#include <QSocketNotifier>
#include <QTimer>

#include <functional>

/// For a program with windows. While it lives, a request to end the process (by the desktop, a terminal that closes or
/// another program) ends all event loops instead, that of a message too. QCoreApplication::quit() counts as such a
/// request, and asks nothing: a command that ends the program closes its main window. A process has one at a time, on
/// its main thread.
class TTermination : public QObject {
public:
    /// `onAsked` is for what must not be lost, and is called at once: the display server often ends at the same time or
    /// even first, and takes the process along. Work that lets the windows breathe goes on, and until it has ended
    /// `onAsked` is called again and again.
    explicit TTermination(std::function<void()> onAsked = {});
    ~TTermination() override;

    bool IsAsked() const { return FAsked.IsSet(); }

protected:
    bool eventFilter(QObject* receiver, QEvent* event) override;

private:
    void EndLoops();
    static void HearMessage(QtMsgType type, const QMessageLogContext& context, const QString& message);

    TStopFlag FAsked;
    std::function<void()> FOnAsked;
    QSocketNotifier FNotifier;
    QTimer FRepeat;
};
