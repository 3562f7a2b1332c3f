#pragma once

// References, orders, stock and customers.

#include "erp/vendora/adapters/nitro/Wrapper.h"

namespace Nitro {

struct prodest {
    qint64 idProduto = 0, idCor = 0, tamPosicao = 0, estQuant = 0;
    QString preco = {}, promocao = {};

    SOAP_RECORD(prodest, idProduto, idCor, tamPosicao, estQuant, preco, promocao)
};

struct setestoque {
    qint64 idEmpresa = 0, idFilial = 0;
    QList<prodest> produto = {};

    SOAP_RECORD(setestoque, idEmpresa, idFilial, produto)
};
NITRO_WRAPPER(setestoqueArray, QList<setestoque>, estoques)

struct erro {
    qint64 codigo = 0, produto = 0, cor = 0, tamanho = 0;
    QString Unreadable = {};

    SOAP_RECORD(erro, codigo, produto, cor, tamanho)
};
NITRO_WRAPPER(getListErro, QList<Nitro::erro>, erro)
NITRO_WRAPPER(GetErros, getListErro, erros)

struct referencia {
    qint64 id_inclusao = 0, id_produto = 0, id_cor = 0, tam_posicao = 0, ref_sku = 0;
    QString Unreadable = {};

    SOAP_RECORD(referencia, id_inclusao, id_produto, id_cor, tam_posicao, ref_sku)
};
NITRO_WRAPPER(ListReferencias, QList<Nitro::referencia>, referencia)
NITRO_WRAPPER(GetReferencias, ListReferencias, referencias)

struct acesso {
    qint64 filial = 0, cliente = 0;
    QString tipo = {}, info = {}, nome = {}, comprador = {}, ddd = {}, fone = {}, ddc = {}, cel = {}, guia = {},
            status = {};

    SOAP_RECORD(acesso, filial, cliente, tipo, info, nome, comprador, ddd, fone, ddc, cel, guia, status)
};
NITRO_WRAPPER(ListAcessos, QList<Nitro::acesso>, acesso)
NITRO_WRAPPER(GetAcessos, ListAcessos, acessos)

struct clifilial {
    qint64 filial = 0;
    QString fantasia = {}, status = {}, origem = {}, guia = {};

    SOAP_RECORD(clifilial, filial, fantasia, status, origem, guia)
};
NITRO_WRAPPER(ListCliFiliais, QList<Nitro::clifilial>, clifilial)
NITRO_WRAPPER(GetCliFiliais, ListCliFiliais, clifiliais)

struct getitemped {
    qint64 id = 0, cod = 0, cor = 0, tam = 0, qtd = 0;
    TXSDecimal vlunit = {};

    SOAP_RECORD(getitemped, id, cod, cor, tam, qtd, vlunit)
};
NITRO_WRAPPER(getitenspedArray, QList<getitemped>, item)

struct getpedido {
    qint64 fil = 0, filent = 0, id = 0, cod = 0, ped_idf = 0;
    QString clitip = {}, cliinf = {}, clinome = {};
    QDate data = {};
    getitenspedArray itens = {};
    qint64 status = 0, vendedor = 0;
    TXSDecimal vlsub = {}, vldesc = {}, vlfrete = {}, vltot = {};
    QString guia = {}, Unreadable = {};

    SOAP_RECORD(getpedido, fil, filent, id, cod, ped_idf, clitip, cliinf, clinome, data, itens, status, vendedor, vlsub,
                vldesc, vlfrete, vltot, guia)
};
NITRO_WRAPPER(getListPedidos, QList<getpedido>, pedido)
NITRO_WRAPPER(GetPedidos, getListPedidos, pedidos)

struct setitemped {
    qint64 id = 0, qtd = 0;

    SOAP_RECORD(setitemped, id, qtd)
};
NITRO_WRAPPER(setitenspedArray, QList<setitemped>, item)

struct setpedido {
    qint64 id = 0, status = 0;
    setitenspedArray itens = {};

    SOAP_RECORD(setpedido, id, status, itens)
};
NITRO_WRAPPER(setpedidoArray, QList<setpedido>, pedido)
NITRO_WRAPPER(setPedidos, setpedidoArray, pedidos)

struct getcliente {
    QString tip = {}, inf = {}, nome = {}, ie = {}, comprador = {}, email = {}, ddd = {}, fon = {}, ddc = {}, cel = {},
            ender = {}, num = {}, bairro = {}, comp = {}, cep = {}, cid = {}, uf = {};

    SOAP_RECORD(getcliente, tip, inf, nome, ie, comprador, email, ddd, fon, ddc, cel, ender, num, bairro, comp, cep,
                cid, uf)
};
NITRO_WRAPPER(GetClientes, QList<getcliente>, cliente)

} // namespace Nitro
