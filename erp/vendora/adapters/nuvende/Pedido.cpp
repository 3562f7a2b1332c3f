#include "erp/vendora/adapters/nuvende/Pedido.h"

#include "erp/foundation/Textos.h"
#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/nuvende/Nuvende.h"
#include "platform/rtl/Format.h"

namespace Nuvende {
namespace {

enum TDiscountType { DiscountInPercent = 0, DiscountInCents = 1 };

TVOEndereco Endereco(const TAddressDTO& address)
{
    TVOEndereco endereco{.Rua = address.street,
                         .Bairro = address.neighborhood,
                         .Complemento = address.complement,
                         .Estado = address.city.state.uf,
                         .Cidade = address.city.name,
                         .IBGE = address.city.ibge_code};
    endereco.SetNumero(address.number);
    endereco.SetCep(address.zip_code);
    return endereco;
}

TVOCliente Cliente(const TDataDTO& order)
{
    const TCustomerDTO& customer = order.customer;
    TVOCliente cliente{.RG = customer.rg,
                       .Email = customer.email,
                       .Nascimento = ReadBuyerDate(customer.birth_date),
                       .Cadastro = ReadBuyerDate(customer.created_at),
                       .InscricaoEstadual = customer.state_inscription,
                       .InscricaoMunicipal = customer.municipal_inscription,
                       .Endereco = Endereco(customer.main_address.value(0)),
                       .Entrega = Endereco(order.address)};
    cliente.Apelido = cliente.Nome = customer.first_name + ' ' + customer.last_name;
    cliente.SetDocumento(customer.document);
    cliente.SetTelefoneDDD(customer.telephone);
    cliente.SetCelularDDD(customer.cellphone);
    return cliente;
}

void ReadDiscount(const TDataDTO& order, TVOPedido& pedido)
{
    if (order.discount_type == DiscountInCents) {
        pedido.Desconto = FromCents(order.discount_total);
        pedido.PercentualDesconto = Percentual(pedido.Desconto, FromCents(order.subtotal));
    } else if (order.discount_type == DiscountInPercent) {
        pedido.PercentualDesconto = FromCents(order.discount_total);
        pedido.Desconto = FromCents(order.subtotal) * pedido.PercentualDesconto / Currency::FromInteger(100);
    }
    if (order.coupon_code.isEmpty())
        return;
    if (!pedido.Observacao.isEmpty())
        pedido.Observacao += '\r';
    pedido.Observacao += Format("Cupom Desconto: %s\rPerc. do cupom: %s %%\rValor do cupom: %s", order.coupon.code,
                                FormataMoeda(pedido.PercentualDesconto), FormataMoeda(pedido.Desconto));
}

} // namespace

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next)
{
    const int number = std::max(next, 1);
    const QString updated =
        filter.Since.isValid() ? "updated_at=" + filter.Since.toString(Qt::ISODate) + '&' : QString();
    const QString status = OptionalParameter("status", filter.Status);
    const std::optional<TItemsDTO> items = AskForPage<TNuvendeListagemPedidoDTO>(
        session, Format("/order/search?%spage=%d%s", updated, number, status), TSubject::Orders);
    if (!items)
        return {};

    TOrderPage page{.Next = items->to < items->total ? number + 1 : 0, .Total = items->total};
    for (const TSummaryDTO& order : Required(items->data, "data")) {
        page.Orders.append({.Integracao = order.id,
                            .Emissao = ReadISO8601(order.created_at).date(),
                            .Total = FromCents(order.total),
                            .Desconto = FromCents(order.discount_total),
                            .Observacao = order.additional_information,
                            .Status = {order.status},
                            .Pagamento = {.Descricao = order.type_payment}});
    }
    return page;
}

TVOPedido Pedido(TShopSession& session, int numero)
{
    const TDataDTO order = Required(GetMessage<TNuvendePedidoDTO>(session, Format("/order/%d", numero)).data, "data");
    TVOPedido pedido{.Integracao = order.id,
                     .Total = FromCents(order.total),
                     .Acrescimo = FromCents(order.interest_amount),
                     .PercentualAcrescimo = Currency::FromInteger(order.interest_rate.toInt()),
                     .Frete = FromCents(order.shipping.price),
                     .Observacao = order.additional_information,
                     .Status = {order.status},
                     .Pagamento = {.Descricao = order.type_payment, .QuantidadeParcela = order.sale_payment_condition},
                     .Cliente = Cliente(order)};
    pedido.SetEmissaoISO8601ToDate(order.created_at);
    ReadDiscount(order, pedido);
    pedido.Observacao += '\r' + pedido.Cliente.Cut({}).Nome;
    for (const TProductsDTO& product : order.products)
        pedido.Items.append({.ProdutoComposto = product.code,
                             .ProdutoCodigo = product.sku,
                             .Integracao = product.id,
                             .Quantidade = product.pivot.quantity,
                             .Valor = FromCents(product.sale_value)});
    return pedido;
}

} // namespace Nuvende
