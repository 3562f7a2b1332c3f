#pragma once

// The answers about orders and users, as far as they are read. Money stays text until its order is written, so that
// one unreadable amount does not fail the list.

#include "erp/foundation/json/JsonDTO.h"

namespace Store {

struct TEnderecos {
    QString logradouro, numero, complemento, bairro, cep, municipio, estado, municipioIBGE;

    JSON_MESSAGE(logradouro, numero, complemento, bairro, cep, municipio, estado, municipioIBGE)
};

struct TMarcasFiliaisUsuarios {
    int marca = 0;

    JSON_MESSAGE(marca)
};

/// A buyer, a seller, or whoever entered an order.
struct TUsuario {
    QString nome, inscricao, inscricaoEstadual, email, ddd, fone, ddc, celular;
    int privilegio = 0, usuarioCodigoLantix = 0;
    QList<TEnderecos> enderecos;
    QList<TMarcasFiliaisUsuarios> marcasFiliaisUsuarios;

    JSON_MESSAGE(nome, inscricao, inscricaoEstadual, email, ddd, fone, ddc, celular, privilegio, usuarioCodigoLantix,
                 enderecos, marcasFiliaisUsuarios)
};

struct TStoreUsuarios {
    QList<TUsuario> usuarios;

    JSON_MESSAGE(usuarios)
};

struct TPedidosItens {
    qint64 codigo = 0;
    int produtoCodigoLantix = 0, tamanhoPosicao = 0, quantidade = 0, quantidadeAtendida = 0;
    QString valorUnitario;

    JSON_MESSAGE(codigo, produtoCodigoLantix, tamanhoPosicao, quantidade, quantidadeAtendida, valorUnitario)
};

struct TPedidosOcorrencias {
    QDateTime dataHora;

    JSON_MESSAGE(dataHora)
};

struct TPedidos {
    int codigo = 0, marca = 0, filial = 0, filialEntrega = 0, prevenda = 0;
    QString total, guia;
    std::optional<TUsuario> usuarioDestino, usuarioOrigem, vendedor;
    QList<TPedidosItens> pedidosItens;
    QList<TPedidosOcorrencias> pedidosOcorrencias;

    JSON_MESSAGE(codigo, marca, filial, filialEntrega, prevenda, total, guia, usuarioDestino, usuarioOrigem, vendedor,
                 pedidosItens, pedidosOcorrencias)
};

struct TStorePedidos {
    QList<TPedidos> pedidos;

    JSON_MESSAGE(pedidos)
};

struct TStatusPedidoItens {
    int codigo = 0;

    JSON_MESSAGE(codigo)
};

struct TStoreStatusPedido {
    QList<TStatusPedidoItens> statusPedido;

    JSON_MESSAGE(statusPedido)
};

} // namespace Store
