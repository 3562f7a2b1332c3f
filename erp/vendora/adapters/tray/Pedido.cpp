#include "erp/vendora/adapters/tray/Pedido.h"

#include "erp/foundation/Textos.h"
#include "erp/vendora/adapters/Orders.h"
#include "erp/vendora/adapters/tray/Connection.h"
#include "erp/vendora/adapters/tray/Rules.h"
#include "erp/vendora/adapters/tray/Tray.h"
#include "erp/vendora/stock/Batch.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace Tray {
namespace {

TVOEndereco Endereco(const auto& address)
{
    TVOEndereco endereco{.Rua = address.address,
                         .Bairro = address.neighborhood,
                         .Complemento = address.complement,
                         .Estado = address.state,
                         .Cidade = address.city};
    endereco.SetNumero(address.number);
    endereco.SetCep(address.zip_code);
    return endereco;
}

TVOCliente Cliente(const TCustomerClass& customer)
{
    TVOCliente cliente{.TipoDocumento = customer.cnpj.isEmpty() ? "CPF" : "CNPJ",
                       .Email = customer.email,
                       .Nome = customer.name,
                       .Apelido = customer.name,
                       .Endereco = Endereco(customer),
                       .Entrega = Endereco(customer.customerAddresses.value(0).customerAddress)};
    cliente.SetDocumento(customer.cnpj.isEmpty() ? customer.cpf : customer.cnpj);
    cliente.SetTelefoneDDD(customer.phone);
    cliente.SetCelularDDD(customer.cellphone);
    for (const auto& [address] : customer.customerAddresses) {
        if (address.active == "1" && !cliente.EntregaHabitual)
            cliente.EntregaHabitual = Endereco(address);
    }
    return cliente;
}

QString CouponLine(const TSettings& settings, const TCouponClass& coupon)
{
    if (coupon.discount <= Currency())
        return {};
    return Format("\rCupom desconto: %s Valor do desconto: %4s", QuotedStr(coupon.code),
                  FormataValor(settings, coupon.discount).replace('.', ','));
}

/// A rate that the payment method takes off counts as a discount.
Currency DiscountWithRate(const TOrderClass& order)
{
    return order.discount - std::min(order.payment_method_rate, Currency());
}

void CompleteSale(const TSettings& settings, const TOrderClass& order, TVOPedido& pedido)
{
    pedido.Desconto = DiscountWithRate(order);
    pedido.Acrescimo = std::max(order.payment_method_rate, Currency());
    if (order.coupon.discount > Currency()) {
        pedido.Observacao = Format("Cupom desconto %s no valor de %s %s", order.coupon.code,
                                   settings.Get(Setting::CurrencySymbol), FormataMoeda(order.coupon.discount));
    }
}

void CompleteOrder(const TSettings& settings, const TOrderClass& order, TVOPedido& pedido)
{
    const auto percent = [&](Currency part) {
        return PercentualComercial(std::max(part, Currency()), order.partial_total);
    };
    pedido.Desconto = DiscountWithRate(order);
    pedido.PercentualDesconto = percent(pedido.Desconto);
    pedido.PercentualAcrescimo = percent(order.payment_method_rate);
    pedido.PercentualDescontoAdicional = percent(pedido.DescontoAdicional);
    if (!order.payment.isEmpty()) {
        const TPaymentClass_001& payment = order.payment.first().payment;
        pedido.Pagamento.Observacao = payment.note.left(40) + "VLR PGTO: " + payment.value;
    }
    pedido.Observacao = order.store_note + '\r' + pedido.Pagamento.Observacao + CouponLine(settings, order.coupon);
}

void CompleteBranchOrder(const TSettings& settings, const TOrderClass& order, TVOPedido& pedido)
{
    pedido.Desconto = order.discount;
    pedido.Acrescimo = order.taxes;
    if (!TryStrToInt64(order.installment))
        pedido.Pagamento.QuantidadeParcela = 1;
    pedido.Observacao = order.store_note + CouponLine(settings, order.coupon);
    if (!order.payment.isEmpty()) {
        const TPaymentClass_001& payment = order.payment.first().payment;
        pedido.Observacao += Format("\r%s\rForma pagamento: %s\rQuantd parcelas: %s\rValor pagamento: %s", payment.note,
                                    payment.method, order.installment, payment.value);
    }
}

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next)
{
    const int number = std::max(next, 1);
    const QString modified = filter.Since.isValid() ? "&modified=" + filter.Since.toString(Qt::ISODate) : QString();
    const auto listing = ReadAnswer<TTrayListaPedidos>(
        AskShop(session, {"GET", WithToken(session, "/orders") + modified + Format("&limit=50&page=%d", number)}));

    TOrderPage page;
    for (const auto& [order] : Required(listing.orders, "Orders"))
        page.Orders.append(
            {.Integracao = order.id, .Emissao = order.modified.date(), .Status = {order.orderStatus.id}});
    if (page.Orders.isEmpty())
        return page;
    const TPagingClass& paging = Required(listing.paging, "paging");
    if (paging.total > paging.offset + paging.limit)
        page.Next = number + 1;
    page.Total = paging.total;
    return page;
}

TVOPedido Pedido(TShopSession& session, int numero)
{
    const THttpResponse response = AskShop(session, {"GET", WithToken(session, Format("/orders/%d/complete", numero))});
    const TOrderClass order = Required(ReadAnswer<TTrayPedido>(response).order, "Order");
    TVOPedido pedido{.Integracao = order.id,
                     .Total = order.total,
                     .DescontoAdicional = std::max(order.coupon.discount, Currency()),
                     .Frete = order.shipment_value,
                     .Status = {order.orderStatus.id},
                     .Pagamento = {.Id = order.payment_method_id.toInt(),
                                   .Descricao = order.payment_method,
                                   .QuantidadeParcela = order.installment.toInt()},
                     .Cliente = Cliente(order.customer),
                     .Vendedor = {.Apelido = order.point_sale}};
    pedido.SetEmissaoISO8601ToDate(order.date);
    for (const auto& [sold] : order.productsSold)
        pedido.Items.append({.ProdutoComposto = sold.name,
                             .ProdutoCodigo = QString::number(sold.product_id),
                             .Integracao = sold.variant_id,
                             .Quantidade = sold.quantity,
                             .Valor = sold.price});

    const TVOEcommerce& row = session.Settings;
    const auto complete = row.ImportsSales() ? CompleteSale : row.isMatriz() ? CompleteOrder : CompleteBranchOrder;
    complete(session.Row.Frame.GetSettings(), order, pedido);
    return pedido;
}

QString ImportFailed(const TShopSession& session, const std::exception& failure)
{
    return DescribeFailure(session, failure, TRefusalLayout::Compact, ImportOperation);
}

const TTrayRules Rules;

const TOrderSource Orders{.ListPage = ListagemPedido,
                          .Fetch = Pedido,
                          .Rules = &Rules,
                          .MayImportNothing = true,
                          .Imported = PedidosTrayImportados,
                          .ImportFailed = ImportFailed,
                          .SaleNotUpdated = "Erro aplicando status movimento: %d",
                          .OrderNotUpdated = "Erro aplicando status pedido: %d"};

} // namespace

QString TTrayAtualizacao::AtualizaStatusPedidos(TShopSession& session)
{
    LogInAsPartner(session);
    session.OrderTexts = TextsFor(session.Settings);
    return UpdateOrderStatus(session, Orders);
}

QString TTrayAtualizacao::ImportaPedidos(TShopSession& session)
{
    session.OrderTexts = TextsFor(session.Settings);
    return ImportOrders(session, Orders);
}

} // namespace Tray
