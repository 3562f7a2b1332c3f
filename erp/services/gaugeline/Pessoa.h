#pragma once

#include "erp/foundation/json/JsonMessage.h"
#include "erp/services/gaugeline/ConsultaCliente.h"
#include "erp/services/gaugeline/Endpoint.h"
#include "erp/services/gaugeline/Tag.h"
#include "platform/firebird/Connection.h"

/// A customer or a representative, as the credit-analysis service takes it.
struct TDepsPessoaDTO {
    struct TEndereco {
        QString bairro, cep, cidade, complemento, numero, rua;
        int tipoEndereco = 1;
        QString uf;

        JSON_MESSAGE(bairro, cep, cidade, complemento, numero, rua, tipoEndereco, uf)
    };

    struct TPessoa {
        QString cedente = "N";
        QString codigoSistemaGestao, complemento, dataClienteDesde, dataNascimento, inscricaoEstadual, nome, pais,
            razaoSocial, rg;

        JSON_MESSAGE(cedente, codigoSistemaGestao, complemento, dataClienteDesde, dataNascimento, inscricaoEstadual,
                     nome, pais, razaoSocial, rg)
    };

    QString documento;
    TEndereco endereco;
    TListProperty<TDepsTag, "informacoesCadastrais"> informacoesCadastrais;
    QString nomeOrigem;
    TPessoa pessoa;
    QString tipo, tipoRelacionamento;

    JSON_MESSAGE(documento, endereco, informacoesCadastrais, nomeOrigem, pessoa, tipo, tipoRelacionamento)
};

/// The persons in the ERP. Failures raise.
struct TDAOPessoa {
    /// The parameter's one customer, else those of its action's list.
    static TFirebirdRows Select(TFirebirdConnection& erp, const TDepsParametro& parametro);
    /// The same as messages.
    static QList<TDepsPessoaDTO> Buscar(TFirebirdConnection& erp, const TDepsParametro& parametro);
    /// Stores the summary of an analysis as an occurrence of its customer.
    static QString Ocorrencia(TFirebirdConnection& erp, const TDepsConsultaClienteResponseDTO& resposta);
};

/// What the credit-analysis service is told, and asked, about persons.
class TEndpointPessoa {
public:
    explicit TEndpointPessoa(TUtilEndpoint& client) : FClient(client) {}

    TDepsResultado Integracao(TFirebirdConnection& erp, const TDepsParametro& parametro);
    /// The analysis of the parameter's customer, which is also left as an occurrence. A refusal raises.
    TDepsConsultaClienteResponseDTO ConsultaDados(TFirebirdConnection& erp, const TDepsParametro& parametro);

private:
    TUtilEndpoint& FClient;
};
