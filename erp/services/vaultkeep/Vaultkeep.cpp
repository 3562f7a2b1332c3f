#include "erp/services/vaultkeep/Vaultkeep.h"

#include "erp/services/vaultkeep/BackupRun.h"
#include "erp/services/vaultkeep/Division.h"
#include "erp/services/vaultkeep/Retention.h"
#include "erp/services/vaultkeep/Schedule.h"
#include "erp/services/vaultkeep/Upload.h"

namespace {

constexpr std::chrono::minutes ScheduleCheckPeriod(1);

/// The tick keeps its step, and the step's context, alive.
template <class TStep>
std::function<void()> TickOf(const std::shared_ptr<TStepContext>& context)
{
    return [context, step = std::make_shared<TStep>(*context)] { step->Tick(); };
}

void SetUpMaking(TServiceThread& thread, TRunLogs& runLogs)
{
    const auto context = std::make_shared<TStepContext>(thread, runLogs);
    const std::function<void()> checkSchedule = TickOf<TSchedule>(context);
    thread.AddTimer(ScheduleCheckPeriod, checkSchedule);
    thread.AddTimer("VAULTKEEP_BACKUP", TickOf<TBackupRun>(context));
    thread.AddTimer("VAULTKEEP_DIVISAO", TickOf<TDivision>(context));
    // What fell due while the service was down need not wait another minute.
    thread.GetFrame().GetLog().Attempt(checkSchedule);
}

void SetUpSending(TServiceThread& thread, TRunLogs& runLogs)
{
    const auto context = std::make_shared<TStepContext>(thread, runLogs);
    thread.AddTimer("VAULTKEEP_TRANSMISSAO", TickOf<TUpload>(context));
    thread.AddTimer("VAULTKEEP_MANUTENCAO_AZURE", TickOf<TRetention>(context));
}

} // namespace

std::vector<TThreadSetup> VaultkeepThreads(TRunLogs& runLogs)
{
    return {[&](TServiceThread& thread) { SetUpMaking(thread, runLogs); },
            [&](TServiceThread& thread) { SetUpSending(thread, runLogs); }};
}
