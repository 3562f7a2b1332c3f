#include "erp/vendora/adapters/nitro/ServerNitro.h"

namespace Nitro {
namespace {

TSoapBinding BindingOf(const TNitroAddress& address)
{
    const QString endpoint = "https://" + address.Host + "/soap/serverNitro.php";
    TSoapBinding binding{.Style = TSoapStyle::RpcEncoded,
                         .Namespace = "nitroserver",
                         .ActionPattern = endpoint + "/%operationName%",
                         .Url = address.Url};
    if (binding.Url.isEmpty() && !address.Host.isEmpty())
        binding.Url = address.UseWSDL ? endpoint + "?wsdl" : endpoint;
    if (address.UseWSDL)
        binding.Wsdl = {"Nitroecom", "NitroecomPort"};
    return binding;
}

} // namespace

NitroecomPortType::NitroecomPortType(const TNitroAddress& address, const TTransferOptions& transfer)
    : FClient(BindingOf(address), transfer)
{}

} // namespace Nitro
