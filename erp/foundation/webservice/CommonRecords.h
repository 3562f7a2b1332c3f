#pragma once

#include "platform/net/SoapTypes.h"

// What the other records are made of: branches, products and their classifications.

/// Absent from the message until it is assigned; assigned the empty text, it is an empty element.
using TOptionalText = std::optional<QString>;

/// A branch: its number (`codigo`), its contract and its short name.
struct AzureFilial {
    int codigo = 0;
    TOptionalText contrato = {};
    TOptionalText apelido = {};

    SOAP_RECORD(AzureFilial, codigo, contrato, apelido)
};

struct AzureCor {
    int codigo = 0;
    TOptionalText descricao = {};

    SOAP_RECORD(AzureCor, codigo, descricao)
};

struct AzureGrupo {
    int codigo = 0;
    TOptionalText descricao = {};

    SOAP_RECORD(AzureGrupo, codigo, descricao)
};

struct AzureMarca {
    int codigo = 0;
    TOptionalText descricao = {};

    SOAP_RECORD(AzureMarca, codigo, descricao)
};

struct AzureColecao {
    int codigo = 0;
    TOptionalText descricao = {};

    SOAP_RECORD(AzureColecao, codigo, descricao)
};

struct AzureProduto {
    int codigo = 0;
    TOptionalText codigoComposto = {};
    TOptionalText descricao = {};
    TOptionalText modelo = {};
    std::optional<AzureCor> cor = {};
    std::optional<AzureGrupo> grupo = {};
    std::optional<AzureMarca> marca = {};
    std::optional<AzureColecao> colecao = {};

    SOAP_RECORD(AzureProduto, codigo, codigoComposto, descricao, modelo, cor, grupo, marca, colecao)
};
