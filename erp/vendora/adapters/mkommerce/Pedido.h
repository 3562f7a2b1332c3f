#pragma once

// The answers about orders, as far as they are read. In a listing, one unreadable order must not fail its page.

#include "erp/foundation/json/JsonDTO.h"

namespace MKommerce {

struct TSummaryDTO {
    TLenient<int> cdPedido;
    TLenient<qint64> dtAbertura;
    TLenient<Currency> vlTotal, prDescontoFinal;
    QString cdStatus;

    JSON_MESSAGE(cdPedido, dtAbertura, vlTotal, prDescontoFinal, cdStatus)
};

struct TMKommerceListagemPedidoDTO {
    std::optional<QList<TSummaryDTO>> pedidos;
    std::optional<int> errosContador;

    JSON_MESSAGE(pedidos, errosContador)
};

struct TUfDTO {
    QString stSigla;

    JSON_MESSAGE(stSigla)
};

struct TCidadeDTO {
    QString stCidade;
    TUfDTO uf;

    JSON_MESSAGE(stCidade, uf)
};

struct TEnderecoDTO {
    QString stEndereco, stNumero, stBairro, stComplemento, stCep;
    TCidadeDTO cidade;
    bool inPrincipal = false;

    JSON_MESSAGE(stEndereco, stNumero, stBairro, stComplemento, stCep, cidade, inPrincipal)
};

struct TClienteDTO {
    QString cdCliente;

    JSON_MESSAGE(cdCliente)
};

struct TItensDTO {
    qint64 cdSku = 0;
    int qtItem = 0;
    Currency vlFinal;
    QString cdErp;

    JSON_MESSAGE(cdSku, qtItem, vlFinal, cdErp)
};

struct TPagamentosDTO {
    int parcelas = 0;
    QString stDescricao, stFormaPagamento, stStatus;

    JSON_MESSAGE(parcelas, stDescricao, stFormaPagamento, stStatus)
};

struct TDescontosDTO {
    Currency vlExtra;

    JSON_MESSAGE(vlExtra)
};

struct TPedidosDTO {
    int cdPedido = 0;
    qint64 dtCadastro = 0;
    QString cdStatus, stObervacaoStatus;
    Currency vlTotal, vlFrete;
    TClienteDTO cliente;
    TEnderecoDTO endereco;
    QList<TItensDTO> itens;
    QList<TPagamentosDTO> pagamentos;
    QList<TDescontosDTO> descontos;

    JSON_MESSAGE(cdPedido, dtCadastro, cdStatus, stObervacaoStatus, vlTotal, vlFrete, cliente, endereco, itens,
                 pagamentos, descontos)
};

struct TMKommercePedidoDTO {
    QList<TPedidosDTO> pedidos;

    JSON_MESSAGE(pedidos)
};

struct TClienteFDTO {
    QString stCpf, stRg, dtNascimento;

    JSON_MESSAGE(stCpf, stRg, dtNascimento)
};

struct TClienteJDTO {
    QString stCnpj, stFantasia, stInscEstadual;

    JSON_MESSAGE(stCnpj, stFantasia, stInscEstadual)
};

struct TClientesDTO {
    QString stNome, inTipo, dtCadastro, stEmail, nrDdd, nrFone, nrDdd2, nrFone2;
    TClienteFDTO clienteF;
    TClienteJDTO clienteJ;
    QList<TEnderecoDTO> enderecos;

    JSON_MESSAGE(stNome, inTipo, dtCadastro, stEmail, nrDdd, nrFone, nrDdd2, nrFone2, clienteF, clienteJ, enderecos)
};

struct TMKommerceClienteDTO {
    QList<TClientesDTO> clientes;

    JSON_MESSAGE(clientes)
};

} // namespace MKommerce
