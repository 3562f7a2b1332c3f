#pragma once

#include <QString>

#include <chrono>
#include <optional>

/// A stopwatch that adds up the spans between Start and Stop. A plain value, usable on any thread.
class TElapsedTimer {
public:
    /// Forgets the earlier spans and starts a new one.
    void Restart();
    void Start();
    void Stop();
    /// Includes the span that is still running.
    qint64 TotalMilliseconds() const;

private:
    using TClock = std::chrono::steady_clock;

    TClock::duration Total() const;

    TClock::duration FFinishedSpans{};
    std::optional<TClock::time_point> FRunningSince;
};

QString FormatMilliseconds(qint64 milliseconds);
