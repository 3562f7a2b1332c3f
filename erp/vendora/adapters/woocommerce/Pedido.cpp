#include "erp/vendora/adapters/woocommerce/Pedido.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/woocommerce/WooCommerce.h"
#include "platform/rtl/Format.h"

namespace WooCommerce {
namespace {

TVOEndereco Endereco(const auto& address)
{
    TVOEndereco endereco{.Rua = address.address_1,
                         .Bairro = address.neighborhood,
                         .Complemento = address.address_2,
                         .Estado = address.state,
                         .Cidade = address.city};
    endereco.SetNumero(address.number);
    endereco.SetCep(address.postcode);
    return endereco;
}

TVOCliente Cliente(const TWooCommercePedidoDTO& order)
{
    const TBillingDTO& billing = order.billing;
    TVOCliente cliente{.RG = billing.rg,
                       .Email = billing.email,
                       .Nascimento = ReadBuyerDate(billing.birthdate),
                       .InscricaoEstadual = billing.ie,
                       .Endereco = Endereco(billing),
                       .Entrega = Endereco(order.shipping)};
    cliente.Apelido = cliente.Nome = billing.first_name + ' ' + billing.last_name;
    cliente.SetDocumento(billing.persontype == "F" ? billing.cpf : billing.cnpj);
    cliente.SetTelefoneDDD(billing.phone);
    cliente.SetCelularDDD(billing.cellphone);
    return cliente;
}

} // namespace

int TotalPages(const THttpResponse& response)
{
    bool isNumber = false;
    const int pages = response.Headers.Value("x-wp-totalpages").toInt(&isNumber);
    if (!isNumber)
        throw EConvertError("The answer does not say how many pages there are");
    return pages;
}

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next)
{
    const int number = std::max(next, 1);
    // The shop leaves out an order of the very second that it is given.
    const QString after =
        filter.Since.isValid() ? "after=" + filter.Since.addDays(-1).toString(Qt::ISODate) + "T23:59:59&" : QString();
    const QString status = OptionalParameter("status", filter.Status.toLower());
    // A shop may take a third of a second for each order in a list, and longer for one with all its fields.
    const QString fields = QString(TItemDTO::JsonKeys).remove(' ');
    const THttpResponse response =
        AskShop(session, {"GET", session.Settings.URL + Format("orders?%s_fields=%s&per_page=25&page=%d%s", after,
                                                               fields, number, status)});

    TOrderPage page;
    for (const TItemDTO& order : FromJson<TWooCommerceListagemPedidoDTO>(response.Body)) {
        page.Orders.append({.Integracao = order.id,
                            .Emissao = ReadISO8601(order.date_created).date(),
                            .Total = order.total,
                            .Desconto = order.discount_total,
                            .Status = {order.status}});
    }
    if (!page.Orders.isEmpty() && number < TotalPages(response))
        page.Next = number + 1;
    return page;
}

TVOPedido Pedido(TShopSession& session, int numero)
{
    const auto order = GetMessage<TWooCommercePedidoDTO>(session, Format("orders/%d", numero));
    TVOPedido pedido{.Integracao = order.id,
                     .Total = order.total,
                     .Desconto = order.discount_total,
                     .PercentualDesconto = Percentual(order.discount_total, order.total - order.shipping_total),
                     .Frete = order.shipping_total,
                     .Observacao = order.customer_note,
                     .Status = {order.status},
                     .Pagamento = {.Descricao = order.payment_method},
                     .Cliente = Cliente(order)};
    pedido.SetEmissaoISO8601ToDate(order.date_created);
    for (const auto& [key, value] : order.meta_data) {
        if (key == "Tipo de pagamento" || key == "Método de pagamento")
            pedido.Observacao += '\r' + key + ' ' + value;
        else if (key == "Parcelas")
            pedido.Pagamento.QuantidadeParcela = value.toInt();
    }
    for (const TLine_ItemsDTO& item : order.line_items)
        pedido.Items.append({.ProdutoComposto = "0",
                             .ProdutoCodigo = "0",
                             .Integracao = item.variation_id,
                             .Quantidade = item.quantity,
                             .Valor = item.price});
    return pedido;
}

} // namespace WooCommerce
