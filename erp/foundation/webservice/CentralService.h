#pragma once

// The central web service as the settings of an installation describe it.

#include "erp/foundation/Settings.h"
#include "erp/foundation/config/Servico.h"
#include "erp/foundation/webservice/ServicoWeb.h"

namespace Setting {
/// See TWebServiceSettings.
inline const TSettingKey WebServiceHost{"WebService", "Host"};
inline const TSettingKey WebServiceAddress{"WebService", "Address"};
} // namespace Setting

/// For programs whose other work must not wait for the service.
inline constexpr std::chrono::seconds ShortWebServiceTimeout{30};

/// A new client. When the settings name no service, each of its calls fails.
std::unique_ptr<servicowebSoap> GetservicowebSoap(const TSettings& settings,
                                                  const TTransferOptions& transfer = TWebServiceSettings().Transfer);

/// The central list of programs, in the form that the configuration database takes.
class TListagemSistemas : public IListagemSistemas {
public:
    TListagemSistemas(servicowebSoap& webService, const TSettings& settings);

    QList<TEntry> ListarSistemas() override;

private:
    servicowebSoap& FWebService;
    QString FToken;
};
