#pragma once

#include <QAnyStringView>
#include <QString>

#include <atomic>
#include <exception>
#include <memory>

/// Receives the diagnostic messages of all threads.
class ILogger {
public:
    virtual ~ILogger() = default;
    virtual void Log(const QString& message, const QString& params) = 0;
};

/// Stands for a running routine; destroying it marks the routine's end.
class ILogItem {
public:
    virtual ~ILogItem() = default;
};

/// Empty while nobody listens.
using TLogScope = std::unique_ptr<ILogItem>;

/// Takes over the end of traced routines, including their closing line in the log.
class IProfiler {
public:
    virtual ~IProfiler() = default;
    virtual TLogScope BeginProc(const QString& name, const QString& params) = 0;
};

/// The front of diagnostic logging: hands each message to all registered loggers.
/// Any thread may log. While logging is off a call costs one test and converts no text.
/// Loggers and profiler are not owned, and change only while no other thread is running.
class TLogging {
public:
    TLogging() = delete;

    /// Ask first where the message itself is costly to put together.
    static bool GetEnabled() { return FEnabled.load(std::memory_order_relaxed); }
    static void SetEnabled(bool value) { FEnabled = value; }
    static void RegisterLogger(ILogger* logger);
    static void UnregisterLogger(ILogger* logger);
    static void SetProfiler(IProfiler* profiler);

    static void Log(QAnyStringView message, QAnyStringView params = {})
    {
        if (GetEnabled())
            Dispatch(message.toString(), params.toString());
    }

    /// Traces a routine: `const auto trace = TLogging::BeginProc("TClass.Routine");`
    [[nodiscard]] static TLogScope BeginProc(QAnyStringView name, QAnyStringView params = {})
    {
        return GetEnabled() ? Enter(name.toString(), params.toString()) : nullptr;
    }

    /// The closing line of a traced routine. Never raises, so that destructors may call it.
    static void LogExit(const QString& name, const QString& params) noexcept;
    /// For the edges at which a failure has no caller to go to and is not worth a message box.
    static void LogFailure(QAnyStringView routine, const std::exception_ptr& failure) noexcept;

private:
    static void Dispatch(const QString& message, const QString& params);
    static TLogScope Enter(const QString& name, const QString& params);

    static inline std::atomic<bool> FEnabled = false;
};
