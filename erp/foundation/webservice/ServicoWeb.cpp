#include "erp/foundation/webservice/ServicoWeb.h"

namespace {

TSoapBinding BindingOf(const TWebServiceSettings& settings)
{
    const QString root = "http://" + settings.Host;
    TSoapBinding binding{.Namespace = root, .ActionPattern = root + "/%operationName%", .Url = settings.Address};
    if (binding.Url.isEmpty() && !settings.Host.isEmpty())
        binding.Url = root + (settings.UseWSDL ? "/servicoweb.asmx?WSDL" : "/servicoweb.asmx");
    if (settings.UseWSDL)
        binding.Wsdl = {"servicoweb", "servicowebSoap"};
    return binding;
}

} // namespace

servicowebSoap::servicowebSoap(const TWebServiceSettings& settings) : FClient(BindingOf(settings), settings.Transfer) {}
