#include "lumbra/core/logging/LogFile.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"

#include <QFile>

#include <unistd.h>

using namespace std::chrono_literals;

namespace {

constexpr auto WriteInterval = 300ms;
constexpr int ElapsedWidth = 6;
constexpr int MemoryWidth = 12;
constexpr qint64 BytesPerKilobyte = 1024;

} // namespace

QString GetLogFileName(const QDateTime& time)
{
    return time.toString(u"yyyy-MM-dd_HHmmss") + ".log";
}

qint64 GetWorkingSetSize()
{
    QFile counters("/proc/self/statm");
    if (!counters.open(QIODevice::ReadOnly))
        throw Exception(Format("Cannot read the memory counters of the process: %s", counters.errorString()));
    const qint64 residentPages = counters.readLine().split(' ').value(1).toLongLong();
    return residentPages * sysconf(_SC_PAGESIZE);
}

QString FormatLogLine(const TLogSample& previous, const TLogSample& current, const QString& message,
                      const QString& params)
{
    using std::chrono::milliseconds;
    const auto timeOfDay = std::chrono::floor<milliseconds>(current.SinceStart % 24h);
    const auto elapsed = std::chrono::round<milliseconds>(current.SinceStart - previous.SinceStart);
    const auto column = [](qint64 value, int width) { return QString::number(value).rightJustified(width); };
    return QStringLiteral("%1     %2 %3 %4k  %5 %6")
        .arg(QTime::fromMSecsSinceStartOfDay(static_cast<int>(timeOfDay.count())).toString(Qt::ISODateWithMs),
             column(elapsed.count(), ElapsedWidth), column(current.Memory, MemoryWidth),
             column((current.Memory - previous.Memory) / BytesPerKilobyte, MemoryWidth), message, params);
}

TLogger::TLogger(QString filePath, qsizetype backlogLimit)
    : FFilePath(std::move(filePath)), FBacklogLimit(backlogLimit), FLastSample{.Memory = GetWorkingSetSize()},
      FWriter([this](const std::stop_token& stop) { WriteUntilStopped(stop); })
{}

void TLogger::Log(const QString& message, const QString& params)
{
    if (!FEnabled)
        return;
    const std::scoped_lock lock(FLock);
    if (FBacklog.size() >= FBacklogLimit) {
        ++FDroppedLines;
        return;
    }
    const auto sinceStart = std::chrono::steady_clock::now() - FStartTime;
    const TLogSample sample{std::chrono::floor<std::chrono::microseconds>(sinceStart), GetWorkingSetSize()};
    FBacklog.append(FormatLogLine(FLastSample, sample, message, params).toUtf8()).append("\r\n");
    FLastSample = sample;
}

void TLogger::WriteUntilStopped(const std::stop_token& stop)
{
    std::mutex pauseLock;
    std::condition_variable_any pause;
    std::unique_lock lock(pauseLock);
    while (!pause.wait_for(lock, stop, WriteInterval, [&] { return stop.stop_requested(); }))
        WriteBacklog();
    if (const QString failure = WriteBacklog(); !failure.isEmpty())
        qWarning("Cannot write the log file %s: %s", qUtf8Printable(FFilePath), qUtf8Printable(failure));
}

QString TLogger::WriteBacklog()
{
    std::unique_lock lock(FLock);
    const QByteArray lines = FBacklog;
    lock.unlock();
    if (lines.isEmpty())
        return {};

    QFile file(FFilePath);
    const qint64 written = file.open(QIODevice::Append | QIODevice::Unbuffered) ? file.write(lines) : 0;

    lock.lock();
    FBacklog.remove(0, std::max<qint64>(written, 0));
    if (written < lines.size())
        return file.errorString();
    if (FDroppedLines == 0)
        return {};
    FBacklog.append(Format("***** %d lines were dropped\r\n", std::exchange(FDroppedLines, 0)).toUtf8());
    lock.unlock();
    return WriteBacklog();
}
