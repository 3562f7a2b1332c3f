#pragma once

#include "erp/services/gaugeline/Endpoint.h"
#include "erp/services/gaugeline/Tag.h"
#include "platform/firebird/Connection.h"

/// A receivable as the credit-analysis service takes it: the bill, its payments, its balance and its state as tags.
struct TDepsTituloDTO {
    struct TBaixa {
        QString codigoTipoBaixa, dataBaixa, documento;
        Currency valor;

        JSON_MESSAGE(codigoTipoBaixa, dataBaixa, documento, valor)
    };

    struct TMovimento {
        QString codigoTipoMovimento, dataMovimento, documento;
        Currency valor;

        JSON_MESSAGE(codigoTipoMovimento, dataMovimento, documento, valor)
    };

    struct TTitulo {
        QString codigoMoeda, dataEmissao, dataVencimento, dataVencimentoProrrogado, documentoCedente,
            documentoRepresentante, documentoTitulo;
        int motivoProrrogacao = 2;
        QString numeroBoleto, observacao, parcela;
        QString tipoCedente = "J";
        QString tipoRepresentante;
        Currency valor;

        JSON_MESSAGE(codigoMoeda, dataEmissao, dataVencimento, dataVencimentoProrrogado, documentoCedente,
                     documentoRepresentante, documentoTitulo, motivoProrrogacao, numeroBoleto, observacao, parcela,
                     tipoCedente, tipoRepresentante, valor)
    };

    QString codigo, documentoCliente;
    /// A bill without payments has no such key.
    std::optional<QList<TBaixa>> movimentosBaixas;
    QList<TMovimento> movimentosGerais;
    QString nomeOrigem;
    QList<TDepsTag> parametrizacoesCategorias;
    QString tipoCliente;
    TTitulo titulo;

    JSON_MESSAGE(codigo, documentoCliente, movimentosBaixas, movimentosGerais, nomeOrigem, parametrizacoesCategorias,
                 tipoCliente, titulo)
};

/// The receivables in the ERP. Failures raise.
struct TDAOTitulo {
    struct TRows {
        TFirebirdRows Bills, Payments;
    };

    /// The rows of which Buscar makes its bills.
    static TRows Select(TFirebirdConnection& erp, const TDepsParametro& parametro);
    /// Those that the parameter names, in the order of their codes, as its action shows them.
    static QList<TDepsTituloDTO> Buscar(TFirebirdConnection& erp, const TDepsParametro& parametro);
};

/// Tells the credit-analysis service of bills that were changed or paid, reversed, or cancelled.
class TEndpointTitulo {
public:
    explicit TEndpointTitulo(TUtilEndpoint& client) : FClient(client) {}

    TDepsResultado Integracao(TFirebirdConnection& erp, const TDepsParametro& parametro);

private:
    TUtilEndpoint& FClient;
};
