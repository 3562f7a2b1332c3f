#pragma once

#include "lumbra/core/AppFolders.h"

#include <functional>
#include <memory>
#include <vector>

/// Remembers how to undo each step of a start-up, and undoes them in reverse order at its own end,
/// also when a later step has failed. A failure while undoing goes to standard error and stops nothing.
///
///     TStartup startup;
///     StartCore(startup);
///     auto& settings = startup.Keep(std::make_unique<TSettings>());
class TStartup {
public:
    Q_DISABLE_COPY_MOVE(TStartup)

    TStartup() = default;
    ~TStartup();

    void OnShutdown(std::function<void()> undo);

    /// For a step that is undone by destroying what it made.
    template <class Pointer>
    auto& Keep(Pointer owner)
    {
        auto& object = *owner;
        OnShutdown([kept = std::shared_ptr(std::move(owner))]() mutable { kept.reset(); });
        return object;
    }

private:
    std::vector<std::function<void()>> FUndoSteps;
};

/// Decides on the data folders and starts the log file and the profiler, as the ini file says. At shutdown
/// deferred calls stop and all background tasks have ended before logging does.
/// The rest of the core library works without this.
void StartCore(TStartup& startup, const QString& iniFileName = GetProgramIniFileName());
