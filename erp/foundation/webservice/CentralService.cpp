#include "erp/foundation/webservice/CentralService.h"

std::unique_ptr<servicowebSoap> GetservicowebSoap(const TSettings& settings, const TTransferOptions& transfer)
{
    return std::make_unique<servicowebSoap>(TWebServiceSettings{.Host = settings.Get(Setting::WebServiceHost),
                                                                .Address = settings.Get(Setting::WebServiceAddress),
                                                                .Transfer = transfer});
}

TListagemSistemas::TListagemSistemas(servicowebSoap& webService, const TSettings& settings)
    : FWebService(webService), FToken(settings.Get(Setting::WebServiceToken))
{}

QList<IListagemSistemas::TEntry> TListagemSistemas::ListarSistemas()
{
    QList<TEntry> entries;
    for (const AzureVersaoSistema& program :
         FWebService.GetListagemVezovuvo({.token = FToken, .data = QDateTime::currentDateTime()}))
        entries.append({program.sistema, program.descricao.value_or(QString()), program.servicoWindows == "S"});
    return entries;
}
