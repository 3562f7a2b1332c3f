#pragma once

// The answers about orders, as far as they are read. In a listing, one unreadable order must not fail its page.

#include "erp/foundation/json/JsonDTO.h"

namespace LojaIntegrada {

struct TSituacaoDTO {
    QString id, nome;

    JSON_MESSAGE(id, nome)
};

struct TMetaDTO {
    int limit = 0, offset = 0, total_count = 0;

    JSON_MESSAGE(limit, offset, total_count)
};

struct TObjectsDTO {
    TLenient<int> numero;
    TLenient<Currency> valor_total, valor_desconto;
    QString data_criacao;
    TSituacaoDTO situacao;

    JSON_MESSAGE(numero, valor_total, valor_desconto, data_criacao, situacao)
};

struct TLjIntegradaListagemPedidoDTO {
    std::optional<TMetaDTO> meta;
    std::optional<QList<TObjectsDTO>> objects;

    JSON_MESSAGE(meta, objects)
};

struct TEnderecosDTO {
    QString endereco, numero, bairro, complemento, referencia, cidade, estado, cep;
    bool principal = false;

    JSON_MESSAGE(endereco, numero, bairro, complemento, referencia, cidade, estado, cep, principal)
};

struct TClienteDTO {
    qint64 id = 0;

    JSON_MESSAGE(id)
};

struct TItensDTO {
    QString sku;
    Currency quantidade, preco_venda;

    JSON_MESSAGE(sku, quantidade, preco_venda)
};

struct TForma_PagamentoDTO {
    QString nome;

    JSON_MESSAGE(nome)
};

struct TParcelamentoDTO {
    int numero_parcelas = 0;

    JSON_MESSAGE(numero_parcelas)
};

struct TPagamentosDTO {
    TForma_PagamentoDTO forma_pagamento;
    TParcelamentoDTO parcelamento;

    JSON_MESSAGE(forma_pagamento, parcelamento)
};

struct TLjIntegradaPedidoDTO {
    int numero = 0;
    QString data_criacao, cliente_obs;
    Currency valor_total, valor_subtotal, valor_desconto, valor_envio;
    TSituacaoDTO situacao;
    TClienteDTO cliente;
    TEnderecosDTO endereco_entrega;
    QList<TItensDTO> itens;
    QList<TPagamentosDTO> pagamentos;

    JSON_MESSAGE(numero, data_criacao, cliente_obs, valor_total, valor_subtotal, valor_desconto, valor_envio, situacao,
                 cliente, endereco_entrega, itens, pagamentos)
};

struct TLjIntegradaClienteDTO {
    std::optional<qint64> id;
    QString nome, razao_social, cpf, cnpj, rg, ie, data_nascimento, data_criacao;
    QString email, telefone_principal, telefone_celular;
    QList<TEnderecosDTO> enderecos;

    JSON_MESSAGE(id, nome, razao_social, cpf, cnpj, rg, ie, data_nascimento, data_criacao, email, telefone_principal,
                 telefone_celular, enderecos)
};

} // namespace LojaIntegrada
