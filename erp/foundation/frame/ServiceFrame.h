#pragma once

#include "erp/foundation/DataModulo.h"
#include "erp/foundation/LogTorvale.h"
#include "platform/firebird/Connection.h"
#include "platform/system/ServiceManager.h"
#include "platform/system/StopFlag.h"

#include <memory>
#include <vector>

class TServiceThread;

/// Prepares one thread of a service: makes its workers and adds its timers. It runs on that thread.
using TThreadSetup = std::function<void(TServiceThread&)>;

/// Who a service is. Version and description come from its CMakeLists.txt, like those of its package.
struct TServiceProgram {
    TEnumSistema Sistema;
    QString Versao;
    QString Descricao = {};
};

/// What all services have in common: start-up, threads with timers, and the end. A program supplies only
/// the work of its timers. One frame serves all threads of a process, and any of them may call it.
class TServiceFrame {
public:
    TServiceFrame(TServiceProgram program, TSettings settings, std::unique_ptr<IServiceManager> services);

    TEnumSistema GetSistema() const { return FProgram.Sistema; }
    const TSettings& GetSettings() const { return FSettings; }
    const IServiceManager& GetServices() const { return *FServices; }
    TLogTorvale& GetLog() { return FLog; }
    /// Long work looks at this between two pieces, and waits on it instead of sleeping.
    TStopFlag& GetStop() { return FStop; }

    /// Before Run: no timer starts until the first request for a tick.
    void HoldTimers() { FTimersHeld = true; }
    bool AreTimersHeld() const { return FTimersHeld; }
    /// A request runs the next tick at once, or after the one that is under way. For services of one thread.
    const TWakeUp& GetTickRequests() const { return FTickRequests; }

    /// A connection to the configuration database for the calling thread; failed writes go to the log.
    std::unique_ptr<TFrmDM> OpenDataModule(TConfigDatabase::TLockedEvent onLocked = {});
    /// Tries the station's server, then the one on this machine. The first failure is logged, the second raised.
    std::unique_ptr<TFirebirdConnection> OpenStation(const TModelEstacao& estacao);
    /// Brings the configuration database up to date and records the program's version and description. It waits while
    /// another program has the file locked, until the service is stopped; any other failed write is logged.
    void PrepareConfiguration();

    /// Prepares the configuration, which raises when it cannot be opened, and runs one thread for each setup until the
    /// service is stopped. False when one of them could not be set up, which is logged and stops the others.
    bool Run(const std::vector<TThreadSetup>& threads);
    /// Ends the service as SIGTERM does: each thread finishes its current piece of work.
    void PararServico();

private:
    const TServiceProgram FProgram;
    const TSettings FSettings;
    const std::unique_ptr<IServiceManager> FServices;
    TLogTorvale FLog;
    TStopFlag FStop;
    TWakeUp FTickRequests;
    bool FTimersHeld = false;
};

/// The whole `main` of a service: it works in the foreground until SIGTERM. A second process of the same
/// program on the same home folder is refused.
int RunService(int argc, char** argv, const TServiceProgram& program, const std::vector<TThreadSetup>& threads);

/// What RunService does once the application object exists. `run` answers as TServiceFrame::Run does.
int RunInFrame(const TServiceProgram& program, const std::function<bool(TServiceFrame&)>& run);
