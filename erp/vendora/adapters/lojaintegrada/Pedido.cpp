#include "erp/vendora/adapters/lojaintegrada/Pedido.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/lojaintegrada/LojaIntegrada.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Variants.h"

namespace LojaIntegrada {
namespace {

TVOEndereco Endereco(const TEnderecosDTO& address)
{
    TVOEndereco endereco{.Rua = address.endereco,
                         .Bairro = address.bairro,
                         .Complemento = address.complemento + ' ' + address.referencia,
                         .Estado = address.estado,
                         .Cidade = address.cidade};
    endereco.SetNumero(address.numero);
    endereco.SetCep(address.cep);
    return endereco;
}

TVOCliente Cliente(TShopSession& session, const TLjIntegradaPedidoDTO& order)
{
    const auto buyer = GetMessage<TLjIntegradaClienteDTO>(session, Format("cliente/%d", order.cliente.id));
    Required(buyer.id, "id");
    TVOCliente cliente{.RG = buyer.rg,
                       .Email = buyer.email,
                       .Nascimento = ReadBuyerDate(buyer.data_nascimento),
                       .Cadastro = ReadBuyerDate(buyer.data_criacao),
                       .InscricaoEstadual = buyer.ie,
                       .Entrega = Endereco(order.endereco_entrega)};
    cliente.Apelido = cliente.Nome = buyer.cnpj.isEmpty() ? buyer.nome : buyer.razao_social;
    cliente.SetDocumento(buyer.cnpj.isEmpty() ? buyer.cpf : buyer.cnpj);
    cliente.SetTelefoneDDD(buyer.telefone_principal);
    cliente.SetCelularDDD(buyer.telefone_celular);
    if (const auto main = std::ranges::find(buyer.enderecos, true, &TEnderecosDTO::principal);
        main != buyer.enderecos.end())
        cliente.Endereco = Endereco(*main);
    return cliente;
}

} // namespace

TOrderPage ListagemPedido(TShopSession& session, const TOrderFilter& filter, int next)
{
    const QString updated =
        filter.Since.isValid() ? "since_atualizado=" + filter.Since.toString(Qt::ISODate) + '&' : QString();
    const QString status = OptionalParameter("situacao_id", filter.Status);
    const auto listing = GetMessage<TLjIntegradaListagemPedidoDTO>(
        session, Format("pedido/search?%slimit=20&offset=%d%s", updated, next, status));

    TOrderPage page;
    for (const TObjectsDTO& order : Required(listing.objects, "objects")) {
        page.Orders.append({.Integracao = order.numero,
                            .Emissao = ReadISO8601(order.data_criacao).date(),
                            .Total = order.valor_total,
                            .Desconto = order.valor_desconto,
                            .Status = {order.situacao.id, order.situacao.nome}});
    }
    if (page.Orders.isEmpty())
        return page;
    const TMetaDTO& meta = Required(listing.meta, "meta");
    const int pageSize = meta.limit > 0 ? meta.limit : int(page.Orders.size());
    if (qint64(meta.offset) + pageSize < meta.total_count)
        page.Next = next + pageSize;
    page.Total = meta.total_count;
    return page;
}

TVOPedido Pedido(TShopSession& session, int numero)
{
    const auto order = GetMessage<TLjIntegradaPedidoDTO>(session, Format("pedido/%d", numero));
    const TPagamentosDTO payment = order.pagamentos.value(0);
    TVOPedido pedido{.Integracao = order.numero,
                     .Total = order.valor_total,
                     .Desconto = order.valor_desconto,
                     .PercentualDesconto = Percentual(order.valor_desconto, order.valor_subtotal),
                     .Frete = order.valor_envio,
                     .Observacao = order.cliente_obs,
                     .Status = {order.situacao.id, order.situacao.nome},
                     .Pagamento = {.Descricao = payment.forma_pagamento.nome,
                                   .QuantidadeParcela = payment.parcelamento.numero_parcelas},
                     .Cliente = Cliente(session, order)};
    pedido.SetEmissaoISO8601ToDate(order.data_criacao);
    // The items carry no id of the shop's, only the ERP's own code.
    for (const TItensDTO& item : order.itens) {
        pedido.Items.append(
            {.ProdutoComposto = item.sku,
             .ProdutoCodigo = "0",
             .Integracao = TDAOEcommerceEstoque::buscarIntegracaoPorCodigoCompostoEPosicaoGrade(session, item.sku),
             .Quantidade = VarToInt(VarFrom(item.quantidade)),
             .Valor = item.preco_venda});
    }
    return pedido;
}

} // namespace LojaIntegrada
