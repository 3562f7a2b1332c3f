#pragma once

#include <QString>

#include <functional>

/// Our code and its reference, doing the same work on the same data.
struct TComparison {
    enum class TClock {
        /// Of all our threads and of the child processes that have ended.
        Cpu,
        /// For work that a server does.
        Wall
    };

    QString Name;
    std::function<void()> Ours;
    std::function<void()> Reference;
    /// Runs before each measurement of either side and is not timed.
    std::function<void()> Prepare = {};
    int Rounds = 5;
    TClock Clock = TClock::Cpu;
};

/// Runs both sides in turns and prints one line: name, the medians in milliseconds, and their ratio.
/// That line is all that a benchmark writes to standard output. With BENCH_FILTER set, only the
/// comparisons whose names contain it run.
void Compare(const TComparison& comparison);

/// The full size of a benchmark's data times BENCH_SCALE (1 if not set), for a quick look at big ones.
qint64 ScaledSize(qint64 fullSize);

/// Keeps the compiler from dropping work whose result nobody reads.
template <class T>
void KeepResult(const T& value)
{
    asm volatile("" : : "g"(&value) : "memory");
}
