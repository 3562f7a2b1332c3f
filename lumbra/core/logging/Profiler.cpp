#include "lumbra/core/logging/Profiler.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/MainThread.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QDir>
#include <QRegularExpression>

#include <chrono>
#include <map>

namespace {

using TClock = std::chrono::steady_clock;

constexpr int DaysToKeepReports = 7;

struct TProfilerEntry {
    qint64 Calls = 0;
    TClock::duration OwnTime{};
    TClock::duration TotalTime{};
};

double Microseconds(TClock::duration time)
{
    return std::chrono::duration<double, std::micro>(time).count();
}

double Percent(TClock::duration part, TClock::duration whole)
{
    return whole.count() == 0 ? 0 : 100 * Microseconds(part) / Microseconds(whole);
}

QString ReportLine(const QString& title, const TProfilerEntry& entry, TClock::duration allOwnTime)
{
    const double ownTime = Microseconds(entry.OwnTime);
    return Format("%s,%d,%d,%f,%f,%f,%f,%f", QuotedStr(title, u'"'), entry.Calls, entry.OwnTime.count(), ownTime,
                  ownTime / double(entry.Calls), Percent(entry.OwnTime, allOwnTime), Microseconds(entry.TotalTime),
                  Percent(entry.OwnTime, entry.TotalTime));
}

} // namespace

struct TProfiler::TMeasurements {
    QList<TFunctionCall*> Stack;
    std::map<QString, TProfilerEntry> Entries;
};

class TProfiler::TFunctionCall final : public ILogItem {
public:
    TFunctionCall(std::shared_ptr<TMeasurements> measurements, QString name, QString params)
        : FMeasurements(std::move(measurements)), FName(std::move(name)), FParams(std::move(params))
    {
        FMeasurements->Stack.append(this);
        FStart = TClock::now();
    }

    ~TFunctionCall() override
    {
        Guard([this] { Finish(TClock::now() - FStart); });
        TLogging::LogExit(FName, FParams);
    }

private:
    QString Title() const { return FName + u' ' + FParams; }

    void Finish(TClock::duration elapsed)
    {
        QList<TFunctionCall*>& stack = FMeasurements->Stack;
        const TFunctionCall* top = stack.isEmpty() ? nullptr : stack.last();
        if (const qsizetype index = stack.lastIndexOf(this); index >= 0) {
            stack.resize(index);
            if (!stack.isEmpty())
                stack.last()->FChildren += elapsed;
            Record(elapsed);
        }
        if (top != this)
            TLogging::Log(Format("Expected \"%s\", found \"%s\" on stack", Title(), top ? top->Title() : QString()));
    }

    void Record(TClock::duration elapsed) const
    {
        TProfilerEntry& entry = FMeasurements->Entries[Title()];
        ++entry.Calls;
        entry.OwnTime += elapsed - FChildren;
        entry.TotalTime += elapsed;
    }

    std::shared_ptr<TMeasurements> FMeasurements;
    QString FName;
    QString FParams;
    TClock::time_point FStart;
    TClock::duration FChildren{};
};

TProfiler::TProfiler() : FMeasurements(std::make_shared<TMeasurements>()) {}

TLogScope TProfiler::BeginProc(const QString& name, const QString& params)
{
    return MainThread::IsCurrent() ? std::make_unique<TFunctionCall>(FMeasurements, name, params) : nullptr;
}

void TProfiler::WriteReport(const QString& fileName) const
{
    if (FMeasurements->Entries.empty())
        return;
    TClock::duration allOwnTime{};
    for (const auto& [title, entry] : FMeasurements->Entries)
        allOwnTime += entry.OwnTime;
    QString report = "Procedure,Calls,Counter,Time(μs),Time/Call(μs),Percent,TotalTime(μs),OwnPercent" + CrLf;
    for (const auto& [title, entry] : FMeasurements->Entries)
        report += ReportLine(title, entry, allOwnTime) + CrLf;
    WriteFileBytes(fileName, report.toUtf8());
}

QString ProfilerReportFileName(const QDateTime& time)
{
    return time.toString(u"yyyy-MM-dd_HHmmss") + ".csv";
}

void DeleteOldReports(const QString& folder)
{
    static const QRegularExpression reportName(R"(\A\d{4}-\d\d-\d\d_\d{6}\.csv\z)");
    const QDateTime limit = QDateTime::currentDateTime().addDays(-DaysToKeepReports);
    for (const QFileInfo& file : QDir(folder).entryInfoList(QDir::Files)) {
        const bool expired = reportName.match(file.fileName()).hasMatch() && file.lastModified() < limit;
        if (expired && !QFile::remove(file.filePath()))
            TLogging::Log("Cannot delete the old report", file.filePath());
    }
}
