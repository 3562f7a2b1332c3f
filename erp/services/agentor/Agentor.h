#pragma once

#include "erp/foundation/frame/ServiceThread.h"
#include "erp/services/agentor/ServerMethods.h"

namespace Setting {
/// The one login with which the app of every representative is configured.
inline const TSettingKey AgentorUser{"Agentor", "User"};
inline const TSettingKey AgentorPassword{"Agentor", "Password"};
} // namespace Setting

/// The server of the representatives' app, on the port of the head office's station. It belongs to the service's
/// thread; its destruction stops the server and waits for the calls that are running. A server that cannot be started
/// is logged, and the service goes on without one.
class TTorvaleAgentor {
public:
    explicit TTorvaleAgentor(const TServiceThread& thread, std::chrono::seconds patience = UsualPatience)
        : FThread(thread), FMethods(thread.GetFrame(), patience)
    {}

    void ServiceStart();
    void ServicePause();
    /// On the port of the start, whatever the station and the program's row say by now.
    void ServiceContinue();

private:
    void StartFor(const TModelEstacao& estacao);
    void Listen(int port);
    void LogState() const;

    const TServiceThread& FThread;
    TServerMethods1 FMethods;
    /// None while no server was ever started.
    std::optional<int> FPort;
    std::unique_ptr<TRestServer> FServer;
};

void SetUpAgentor(TServiceThread& thread);
