#pragma once

#include "erp/foundation/frame/ServiceFrame.h"
#include "platform/firebird/Connection.h"
#include "platform/net/rest/RestSessions.h"

namespace Setting {
/// Either one takes the place of the station's.
inline const TSettingKey AgentorFirebirdUser{"Agentor", "FirebirdUser"};
inline const TSettingKey AgentorFirebirdPassword{"Agentor", "FirebirdPassword"};
} // namespace Setting

/// The active head-office stations that serve representatives. The first that works is the one.
QList<TModelEstacao> EstacoesRepresentante(const TFrmDM& dm);

/// One worker thread's way to the ERP: its own configuration database and its own Firebird connection, which stays
/// open from call to call, whichever client they come from.
class TWorkerConnection {
public:
    explicit TWorkerConnection(TServiceFrame& frame) : FFrame(frame), FDM(frame.OpenDataModule()) {}

    /// The connection for one call. Null when there is no station, or when the program is switched off and this
    /// client was not let in before. When no station can be opened, the last failure is raised.
    TFirebirdConnection* Conectar(TRestSession& session);

private:
    bool OpenFirstStation();
    void Open(const TModelEstacao& estacao);

    TServiceFrame& FFrame;
    const std::unique_ptr<TFrmDM> FDM;
    std::unique_ptr<TFirebirdConnection> FConexao;
    /// The address of the station that it serves, whichever server answered.
    QString FEndereco;
};
