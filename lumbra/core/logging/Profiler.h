#pragma once

#include "lumbra/core/logging/Logging.h"

#include <QDateTime>

#include <memory>

/// Counts and times the traced routines of the main thread, with and without the traced routines that
/// they call. Calls on other threads are not measured and get no closing line in the log.
/// A call that ends out of order is logged, and the calls begun inside it are given up.
class TProfiler final : public IProfiler {
public:
    TProfiler();

    TLogScope BeginProc(const QString& name, const QString& params) override;

    /// A CSV line for each routine and parameter text. Without a finished call no file is written.
    void WriteReport(const QString& fileName) const;

private:
    struct TMeasurements;
    class TFunctionCall;

    /// Shared with the running calls, which may outlive the profiler.
    std::shared_ptr<TMeasurements> FMeasurements;
};

QString ProfilerReportFileName(const QDateTime& time);
/// Deletes the reports that are older than a week, and no other file.
void DeleteOldReports(const QString& folder);
