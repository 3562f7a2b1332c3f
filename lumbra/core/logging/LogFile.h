#pragma once

#include "lumbra/core/logging/Logging.h"

#include <QByteArray>
#include <QDateTime>

#include <chrono>
#include <condition_variable>
#include <mutex>
#include <thread>

/// The name of the log of a run that started at that time.
QString GetLogFileName(const QDateTime& time);
/// The resident memory of this process in bytes.
qint64 GetWorkingSetSize();

/// What a log line tells about the moment it was written.
struct TLogSample {
    std::chrono::microseconds SinceStart{};
    qint64 Memory = 0;
};

QString FormatLogLine(const TLogSample& previous, const TLogSample& current, const QString& message,
                      const QString& params);

/// Appends messages to a text file. Any thread may log; the disk is touched only by a writer thread,
/// a few times a second and once more on destruction. Lines that cannot be written wait for the next
/// try; once the backlog is full, further ones are counted and the file says how many are missing.
class TLogger final : public ILogger {
public:
    static constexpr qsizetype DefaultBacklogLimit = 64 * 1024 * 1024;

    explicit TLogger(QString filePath, qsizetype backlogLimit = DefaultBacklogLimit);

    void Log(const QString& message, const QString& params) override;

    bool GetEnabled() const { return FEnabled; }
    void SetEnabled(bool value) { FEnabled = value; }
    QString GetFilePath() const { return FFilePath; }

private:
    void WriteUntilStopped(const std::stop_token& stop);
    /// Answers the reason when something stays unwritten.
    QString WriteBacklog();

    const QString FFilePath;
    const qsizetype FBacklogLimit;
    const std::chrono::steady_clock::time_point FStartTime = std::chrono::steady_clock::now();
    std::atomic<bool> FEnabled = true;

    std::mutex FLock;
    TLogSample FLastSample;
    QByteArray FBacklog;
    qint64 FDroppedLines = 0;

    // Last, so that the writer has ended before anything it uses goes.
    std::jthread FWriter;
};
