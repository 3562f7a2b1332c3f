#include "lumbra/core/logging/Logging.h"

#include "platform/rtl/Guard.h"

#include <QList>

namespace {

QList<ILogger*> Loggers;
IProfiler* InstalledProfiler = nullptr;

class TLogItem final : public ILogItem {
public:
    TLogItem(QString name, QString params) : FName(std::move(name)), FParams(std::move(params)) {}
    ~TLogItem() override { TLogging::LogExit(FName, FParams); }

private:
    QString FName;
    QString FParams;
};

} // namespace

void TLogging::RegisterLogger(ILogger* logger)
{
    Loggers.append(logger);
}

void TLogging::UnregisterLogger(ILogger* logger)
{
    Loggers.removeOne(logger);
}

void TLogging::SetProfiler(IProfiler* profiler)
{
    InstalledProfiler = profiler;
}

void TLogging::LogExit(const QString& name, const QString& params) noexcept
{
    Guard([&] { Log(name + " exit", params); });
}

void TLogging::LogFailure(QAnyStringView routine, const std::exception_ptr& failure) noexcept
{
    Guard([&] { Log("***** " + ExceptionMessage(failure), routine); });
}

void TLogging::Dispatch(const QString& message, const QString& params)
{
    for (ILogger* logger : std::as_const(Loggers))
        logger->Log(message, params);
}

TLogScope TLogging::Enter(const QString& name, const QString& params)
{
    Dispatch(name + " enter", params);
    if (InstalledProfiler)
        return InstalledProfiler->BeginProc(name, params);
    return std::make_unique<TLogItem>(name, params);
}
