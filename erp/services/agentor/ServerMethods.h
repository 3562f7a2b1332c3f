#pragma once

#include "erp/foundation/Changes.h"
#include "erp/foundation/DiagnosticFiles.h"
#include "erp/foundation/frame/ServiceFrame.h"
#include "erp/services/agentor/Query.h"
#include "platform/net/rest/RestServer.h"

#include <mutex>

/// The methods that the representatives' app calls. One object serves all worker threads of the server, each of which
/// has its own connections. A method that works on the ERP puts its failure into its output `Erro`.
class TServerMethods1 {
public:
    /// `patience` is how long a download waits for a change that is still open.
    TServerMethods1(TServiceFrame& frame, std::chrono::seconds patience);

    /// They refer to this object.
    QList<TRestMethod> Published();

private:
    /// Null when the client may not work; see TWorkerConnection.
    TFirebirdConnection* Conectar(TRestCall& call) const;

    void RunQuery(const TQueryMethod& method, TRestCall& call) const;
    void WriteErrorFile(const TQueryMethod& method, const TRestCall& call, const QString& erro) const;
    void SetUltimaAtualizacao(const QString& column, TRestCall& call) const;
    void GetUsuario(TRestCall& call);
    void SetPedido(TRestCall& call);

    TServiceFrame& FFrame;
    const std::chrono::seconds FPatience;
    const TDiagnosticFiles FFiles;
    /// Uploads take turns: two would both pass the test for a duplicate, or draw the same numbers.
    std::mutex FUploadTurn;
    /// So do logins that bind a device: two would both find it free.
    std::mutex FBindingTurn;
};
