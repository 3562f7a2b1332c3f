#pragma once

#include "erp/foundation/webservice/CommonRecords.h"

// Web shops, gift cards and fiscal documents.

/// The heartbeat of the shop integration, with its version (`versaoRobo`) and its last error.
struct Ecommerce {
    TOptionalText contrato = {};
    int filial = 0;
    int plataforma = 0;
    TOptionalText maquina = {};
    TOptionalText versaoRobo = {};
    TOptionalText erro = {};

    SOAP_RECORD(Ecommerce, contrato, filial, plataforma, maquina, versaoRobo, erro)
};

struct EcommerceCrm {
    TOptionalText contrato = {};
    int filial = 0;
    QDateTime dataSincronismo = {};
    TOptionalText razao = {};
    TOptionalText apelido = {};
    TOptionalText apfilial = {};
    TOptionalText plataforma = {};
    TOptionalText maquina = {};
    TOptionalText versao = {};
    TOptionalText erroEcommerce = {};

    SOAP_RECORD(EcommerceCrm, contrato, filial, dataSincronismo, razao, apelido, apfilial, plataforma, maquina, versao,
                erroEcommerce)
};

struct EcommerceProdutoEstoque {
    std::optional<AzureFilial> filial = {};
    int codigoEcommerce = 0;
    int codigoProduto = 0;
    TOptionalText tamanhoProduto = {};
    double quantidadeEstoque = 0;
    int codigoInclusao = 0;
    int codigoAtualizacao = 0;

    SOAP_RECORD(EcommerceProdutoEstoque, filial, codigoEcommerce, codigoProduto, tamanhoProduto, quantidadeEstoque,
                codigoInclusao, codigoAtualizacao)
};

/// The stock and the products of one branch, as they are sent in a bundle.
struct MaloteEcommerce {
    TOptionalText token = {};
    std::optional<AzureFilial> filial = {};
    std::optional<QList<EcommerceProdutoEstoque>> listaEstoque = {};
    std::optional<QList<EcommerceProdutoEstoque>> listaProduto = {};

    SOAP_RECORD(MaloteEcommerce, token, filial, listaEstoque, listaProduto)
};

struct AzureControleExecucao {
    int codigo = 0;
    TOptionalText menssagem = {};

    SOAP_RECORD(AzureControleExecucao, codigo, menssagem)
};

struct AzureRegraCartaoPresente {
    TOptionalText token = {};
    std::optional<AzureFilial> filial = {};
    double valorMinimo = 0;
    int maxCodigo = 0;

    SOAP_RECORD(AzureRegraCartaoPresente, token, filial, valorMinimo, maxCodigo)
};

struct AzureCartaoPresente {
    TOptionalText token = {};
    int codigoCartao = 0;
    int codigoMovimento = 0;
    std::optional<AzureFilial> filial = {};
    TNillableDateTime data = {};
    int periodo = 0;
    int movimentoCaixa = 0;
    TOptionalText historico = {};
    double valorCartao = 0;
    TOptionalText situacao = {};
    TOptionalText tipo = {};
    std::optional<AzureControleExecucao> controle = {};

    SOAP_RECORD(AzureCartaoPresente, token, codigoCartao, codigoMovimento, filial, data, periodo, movimentoCaixa,
                historico, valorCartao, situacao, tipo, controle)
};

struct AzureCartaoPresenteItem {
    int codigo = 0;
    double valor = 0;

    SOAP_RECORD(AzureCartaoPresenteItem, codigo, valor)
};

struct MaloteCartaoPresente {
    std::optional<AzureCartaoPresente> cartaoPresente = {};
    std::optional<QList<AzureCartaoPresenteItem>> listaCartaoPresente = {};

    SOAP_RECORD(MaloteCartaoPresente, cartaoPresente, listaCartaoPresente)
};

struct AzureSimplesNacional {
    TOptionalText token = {};
    TOptionalText contrato = {};
    int empresa = 0;
    int filial = 0;
    int codigo = 0;
    int sistema = 0;
    TOptionalText cnpj = {};
    TOptionalText modelo = {};
    TOptionalText simplesNacional = {};
    TNillableDateTime dataAtualizacao = {};

    SOAP_RECORD(AzureSimplesNacional, token, contrato, empresa, filial, codigo, sistema, cnpj, modelo, simplesNacional,
                dataAtualizacao)
};

struct AzureDocumentoFiscal {
    TOptionalText token = {};
    TOptionalText contrato = {};
    TOptionalText inscricao = {};
    TOptionalText serie = {};
    TOptionalText subserie = {};
    int numeroatual = 0;
    TOptionalText erro = {};

    SOAP_RECORD(AzureDocumentoFiscal, token, contrato, inscricao, serie, subserie, numeroatual, erro)
};

struct AzureBlocoX {
    TOptionalText token = {};
    TOptionalText contrato = {};
    int filial = 0;
    double quantidade = 0;

    SOAP_RECORD(AzureBlocoX, token, contrato, filial, quantidade)
};
