#include "erp/vendora/adapters/mkommerce/Pedido.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/mkommerce/MKommerce.h"

namespace MKommerce {
namespace {

/// Which parts of an order the shop is to send.
const QList<TFormField> OrderParts = {
    {"clientes", "1"},       {"itens", "1"},        {"pagamentos", "1"},  {"fretes", "0"},         {"descontos", "1"},
    {"representantes", "0"}, {"faturamentos", "0"}, {"observacoes", "1"}, {"classificacoes", "0"}, {"enderecos", "1"}};

template <class TMessage>
TMessage Post(TShopSession& session, const QString& operation, const QList<TFormField>& fields)
{
    return FromJson<TMessage>(AskShop(session, FormRequest(session.Settings, operation, fields)).Body);
}

template <class T>
T FirstOf(const QList<T>& items, const QString& key)
{
    return Required(items.isEmpty() ? std::nullopt : std::optional(items.first()), key);
}

TVOEndereco Endereco(const TEnderecoDTO& address)
{
    TVOEndereco endereco{.Rua = address.stEndereco,
                         .Bairro = address.stBairro,
                         .Complemento = address.stComplemento,
                         .Estado = address.cidade.uf.stSigla,
                         .Cidade = address.cidade.stCidade};
    endereco.SetNumero(address.stNumero);
    endereco.SetCep(address.stCep);
    return endereco;
}

TVOCliente Cliente(TShopSession& session, const TPedidosDTO& order)
{
    const QList<TFormField> fields = {{"endereco", "1"}, {"telefone", "1"}, {"cd", order.cliente.cdCliente.toUtf8()}};
    const TClientesDTO buyer =
        FirstOf(Post<TMKommerceClienteDTO>(session, "pegarClientesPorCds", fields).clientes, "clientes");
    TVOCliente cliente{.Email = buyer.stEmail,
                       .Cadastro = ReadBuyerDate(buyer.dtCadastro),
                       .Nome = buyer.stNome,
                       .Entrega = Endereco(order.endereco)};
    if (buyer.inTipo == "F") {
        cliente.SetDocumento(buyer.clienteF.stCpf);
        cliente.Apelido = buyer.stNome;
        cliente.RG = buyer.clienteF.stRg;
        cliente.Nascimento = ReadBuyerDate(buyer.clienteF.dtNascimento);
    } else {
        cliente.SetDocumento(buyer.clienteJ.stCnpj);
        cliente.Apelido = buyer.clienteJ.stFantasia;
        cliente.InscricaoEstadual = buyer.clienteJ.stInscEstadual;
    }
    cliente.SetTelefoneDDD(buyer.nrDdd + buyer.nrFone);
    cliente.SetCelularDDD(buyer.nrDdd2 + buyer.nrFone2);
    if (const auto main = std::ranges::find(buyer.enderecos, true, &TEnderecoDTO::inPrincipal);
        main != buyer.enderecos.end())
        cliente.Endereco = Endereco(*main);
    return cliente;
}

} // namespace

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int /*next*/)
{
    QList<TFormField> fields;
    if (filter.Since.isValid())
        fields.append({"minDtCadastro", QByteArray::number(filter.Since.startOfDay(Qt::UTC).toSecsSinceEpoch())});
    if (!filter.Status.isEmpty())
        fields.append({"cdsStatus", filter.Status.toLower().toUtf8()});
    const auto listing = Post<TMKommerceListagemPedidoDTO>(session, "pegarPedidos", fields);
    if (listing.errosContador > 0)
        throw Exception("A loja recusou a listagem de pedidos");
    if (listing.errosContador == 0 && !listing.pedidos)
        return {};

    TOrderPage page;
    for (const TSummaryDTO& order : Required(listing.pedidos, "pedidos")) {
        page.Orders.append({.Integracao = order.cdPedido,
                            .Total = order.vlTotal,
                            .Desconto = order.prDescontoFinal,
                            .Status = {order.cdStatus}});
        if (order.dtAbertura > 0)
            page.Orders.last().SetEmissaoUnixToDate(order.dtAbertura);
    }
    return page;
}

TVOPedido Pedido(TShopSession& session, int numero)
{
    const QList<TFormField> fields = OrderParts + QList<TFormField>{{"cdsPedido", QByteArray::number(numero)}};
    const TPedidosDTO order = FirstOf(Post<TMKommercePedidoDTO>(session, "pegarPedidos", fields).pedidos, "pedidos");
    TVOPedido pedido{.Integracao = order.cdPedido,
                     .Total = order.vlTotal,
                     .Frete = order.vlFrete,
                     .Observacao = order.stObervacaoStatus,
                     .Status = {order.cdStatus},
                     .Cliente = Cliente(session, order)};
    pedido.SetEmissaoUnixToDate(order.dtCadastro);
    for (const TDescontosDTO& discount : order.descontos)
        pedido.Desconto += discount.vlExtra;
    pedido.PercentualDesconto = Percentual(pedido.Desconto, pedido.Total - pedido.Frete);
    for (const TPagamentosDTO& payment : order.pagamentos) {
        pedido.Observacao += '\r' + payment.stDescricao + '\r' + payment.stFormaPagamento + '\r' + payment.stStatus;
        pedido.Pagamento = {.Descricao = payment.stFormaPagamento, .QuantidadeParcela = payment.parcelas};
    }
    pedido.Observacao += '\r' + pedido.Cliente.Cut({}).Nome;
    for (const TItensDTO& item : order.itens)
        pedido.Items.append({.ProdutoComposto = item.cdErp.left(std::max<qsizetype>(item.cdErp.size() - 2, 0)),
                             .ProdutoCodigo = "0",
                             .Integracao = item.cdSku,
                             .Quantidade = item.qtItem,
                             .Valor = item.vlFinal});
    return pedido;
}

} // namespace MKommerce
