#pragma once

// The body that carries stock and prices, and the answers about products as far as they are read.

#include "erp/foundation/json/JsonDTO.h"

namespace MKommerce {

struct TSaldosProdutoEtqVlrClass {
    int cdSaldo = 1;
    qint64 qtEstoque = 0;

    JSON_MESSAGE(cdSaldo, qtEstoque)
};

struct TValoresProdutoEtqVlrClass {
    int cdValor = 0;
    std::optional<Currency> vlSkuPromo;
    Currency vlSku;

    JSON_MESSAGE(cdValor, vlSkuPromo, vlSku)
};

struct TSkusProdutoEtqVlrClass {
    QString cdCorErp;
    qint64 cdSku = 0;
    QString cdTamanhoErp;
    QList<TSaldosProdutoEtqVlrClass> saldos;
    QList<TValoresProdutoEtqVlrClass> valores;

    JSON_MESSAGE(cdCorErp, cdSku, cdTamanhoErp, saldos, valores)
};

struct TMKommerceProdutoEtqVlr {
    qint64 cdProduto = 0;
    QList<TSkusProdutoEtqVlrClass> skus;

    JSON_MESSAGE(cdProduto, skus)
};

struct TErrosClass {
    QString message;

    JSON_MESSAGE(message)
};

struct TMKommerceProdutosRet {
    std::optional<int> errosContador;
    QList<TErrosClass> erros;

    JSON_MESSAGE(errosContador, erros)
};

struct TTabelasTabelasPrecoClass {
    QString cdErp;
    int cdValor = 0;

    JSON_MESSAGE(cdErp, cdValor)
};

struct TMKommerceTabelasPreco {
    int errosContador = 0;
    QList<TErrosClass> erros;
    QList<TTabelasTabelasPrecoClass> tabelas;

    JSON_MESSAGE(errosContador, erros, tabelas)
};

} // namespace MKommerce
