#pragma once

// The system's side of TZentFileNotification. Starting a watch raises EStreamError when the folder is
// missing or closed to the user, or when the system allows no more watches.

#include "lumbra/core/files/FileNotification.h"

#include <QSocketNotifier>

#include <functional>
#include <memory>

/// One inotify instance, read by the event loop of the thread that created it. It calls its function once
/// for each batch of events in which one matters; the function must not destroy the watch.
class TChangeWatch {
public:
    Q_DISABLE_COPY_MOVE(TChangeWatch)

    virtual ~TChangeWatch();

protected:
    struct TEvent {
        int Watch;
        quint32 Mask;
        QString Name;
    };

    explicit TChangeWatch(std::function<void()> onChange);

    int AddWatch(const QString& folder, quint32 mask);
    void RemoveWatch(int watch);
    virtual bool Matters(const TEvent& event) = 0;

private:
    void ReadEvents();

    const int FDescriptor;
    QSocketNotifier FNotifier{QSocketNotifier::Read};
    std::function<void()> FOnChange;
};

enum class TWatchDepth { Folder, Subtree };

std::unique_ptr<TChangeWatch> WatchFolder(const QString& folder, TWatchDepth depth, TZentFileNotifyOptions options,
                                          std::function<void()> onChange);
/// The file need not exist. That it appears, goes or is replaced matters whatever the options say.
std::unique_ptr<TChangeWatch> WatchFile(const QString& fileName, TZentFileNotifyOptions options,
                                        std::function<void()> onChange);
