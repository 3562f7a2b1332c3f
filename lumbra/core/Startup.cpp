#include "lumbra/core/Startup.h"

#include "lumbra/core/dataset/DateTimeFields.h"
#include "lumbra/core/files/CharsetDetector.h"
#include "lumbra/core/logging/LogFile.h"
#include "lumbra/core/logging/Profiler.h"
#include "lumbra/core/threads/Async.h"
#include "lumbra/core/threads/Tasks.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/IniFile.h"

#include <QDir>

namespace {

QString CreateUserFolder(const QString& name)
{
    const QString folder = GetUserDataFolder() + name + u'/';
    if (!QDir().mkpath(folder))
        throw EStreamError(Format("Failed to create folder: %s", folder));
    return folder;
}

void StartFolders(TStartup& startup, const QString& iniFileName)
{
    SetPortableMode(ReadPortableFlag(iniFileName));
    startup.OnShutdown([] { SetPortableMode(false); });
}

void EnableLogging(TStartup& startup)
{
    startup.OnShutdown([former = TLogging::GetEnabled()] { TLogging::SetEnabled(former); });
    TLogging::SetEnabled(true);
}

void StartLogFile(TStartup& startup)
{
    EnableLogging(startup);
    const QString path = CreateUserFolder("Log") + GetLogFileName(QDateTime::currentDateTime());
    TLogger& logger = startup.Keep(std::make_unique<TLogger>(path));
    TLogging::RegisterLogger(&logger);
    startup.OnShutdown([&logger] { TLogging::UnregisterLogger(&logger); });
    TLogging::Log("Program started");
    startup.OnShutdown([] { TLogging::Log("Program stopped"); });
}

void StartProfiler(TStartup& startup)
{
    EnableLogging(startup);
    const QString folder = CreateUserFolder("Profiling");
    DeleteOldReports(folder);
    const QString path = folder + ProfilerReportFileName(QDateTime::currentDateTime());
    TProfiler& profiler = startup.Keep(std::make_unique<TProfiler>());
    TLogging::SetProfiler(&profiler);
    startup.OnShutdown([&profiler, path] {
        TLogging::SetProfiler(nullptr);
        profiler.WriteReport(path);
    });
}

void StartEncodingDetector(TStartup& startup)
{
    RegisterEncodingDetector(std::make_unique<TEncodingDetectorChsdet>());
    startup.OnShutdown(UnregisterEncodingDetector);
}

void StartBackgroundWork(TStartup& startup)
{
    SetApplicationTerminating(false);
    startup.OnShutdown(StopBackgroundTasks);
    startup.OnShutdown([] { SetApplicationTerminating(true); });
}

} // namespace

TStartup::~TStartup()
{
    while (!FUndoSteps.empty()) {
        const std::function<void()> undo = std::move(FUndoSteps.back());
        FUndoSteps.pop_back();
        // The event loop has ended by now, so the queue to the exception handler may never be served.
        try {
            undo();
        } catch (const std::exception& failure) {
            qWarning("%s", qUtf8Printable(ExceptionMessage(failure)));
        }
    }
}

void TStartup::OnShutdown(std::function<void()> undo)
{
    FUndoSteps.push_back(std::move(undo));
}

void StartCore(TStartup& startup, const QString& iniFileName)
{
    const TIniFile switches(iniFileName);
    StartFolders(startup, iniFileName);
    if (switches.ReadBool("Log", "Enabled", false))
        StartLogFile(startup);
    if (switches.ReadBool("Profiler", "Enabled", false))
        StartProfiler(startup);
    InstallDateTimeFields();
    StartEncodingDetector(startup);
    StartBackgroundWork(startup);
}
