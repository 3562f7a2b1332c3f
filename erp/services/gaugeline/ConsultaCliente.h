#pragma once

// The question for one customer's credit analysis, and its answer.

#include "erp/foundation/json/JsonMessage.h"

struct TDepsConsultaClienteRequestDTO {
    /// The parts of the answer that are asked for.
    struct TOpcoes {
        bool bloqueio = true, dadosCadastrais = true, detalhamentoMetricas = true, endereco = true;
        bool grupo = false, informacaoCadastral = false, inscricoesEstaduais = false;
        bool limiteAdotado = true;
        bool limiteTomado = false, metricas = false, participacaoEmpresas = false, percentuais = false,
             quadroSocietario = false, questionario = false;
        bool resultadoAnalise = true;
        int ultimasConsultas = 0;

        JSON_MESSAGE(bloqueio, dadosCadastrais, detalhamentoMetricas, endereco, grupo, informacaoCadastral,
                     inscricoesEstaduais, limiteAdotado, limiteTomado, metricas, participacaoEmpresas, percentuais,
                     quadroSocietario, questionario, resultadoAnalise, ultimasConsultas)
    };

    QString documento, nomeOrigem;
    TOpcoes opcoesDadosExtracao = {};
    QString tipo;

    JSON_MESSAGE(documento, nomeOrigem, opcoesDadosExtracao, tipo)
};

/// Any part that the service leaves out stays empty.
struct TDepsConsultaClienteResponseDTO {
    struct TDocumento {
        QString documento;
        JSON_MESSAGE(documento)
    };
    struct TNome {
        QString nome;
        JSON_MESSAGE(nome)
    };
    struct TEndereco {
        QString bairro, cep, cidade, complemento, numero, origem, rua, uf;
        JSON_MESSAGE(bairro, cep, cidade, complemento, numero, origem, rua, uf)
    };

    struct TBloqueios {
        QString totalBloqueios;
        JSON_MESSAGE(totalBloqueios)
    } bloqueios;

    struct TDadosCadastrais {
        double capitalSocial = 0;
        QString clienteDesde, codigoSistemaGestao, cpfMae, documento, fundacao, inscricaoEstadual, naturezaJuridica,
            nome, nomeMae, origem, pais, porte, razaoSocial, regimeTributario, sexo, situacaoCadastralCNPJ,
            situacaoCadastralInscricaoEstadual;
        JSON_MESSAGE(capitalSocial, clienteDesde, codigoSistemaGestao, cpfMae, documento, fundacao, inscricaoEstadual,
                     naturezaJuridica, nome, nomeMae, origem, pais, porte, razaoSocial, regimeTributario, sexo,
                     situacaoCadastralCNPJ, situacaoCadastralInscricaoEstadual)
    } dadosCadastrais;

    struct TMetricas {
        struct TBalanco {
            QList<TDocumento> balancos;
            JSON_MESSAGE(balancos)
        } balanco;

        struct TContasReceber {
            double atrasoMatriz = 0, chequesAVencer = 0, chequesPagos = 0, chequesVencidos = 0, maiorAcumulo = 0,
                   notasCredito = 0, notasDebito = 0;
            QString dataAcumulo, dataMaiorCompra, dataUltimaCompra, maiorCompra, prazoMedio, titulosAVencer,
                titulosPagos, titulosVencidos, ultimaCompra;
            JSON_MESSAGE(atrasoMatriz, chequesAVencer, chequesPagos, chequesVencidos, dataAcumulo, dataMaiorCompra,
                         dataUltimaCompra, maiorAcumulo, maiorCompra, notasCredito, notasDebito, prazoMedio,
                         titulosAVencer, titulosPagos, titulosVencidos, ultimaCompra)
        } contasReceber;

        struct TOscilacoes {
            QList<TNome> oscilacaoConsulta;
            QList<TDocumento> ultimosConsultantes;
            JSON_MESSAGE(oscilacaoConsulta, ultimosConsultantes)
        } oscilacoesConsulta;

        JSON_MESSAGE(balanco, contasReceber, oscilacoesConsulta)
    } detalhamentoMetricas;

    struct TEnderecos {
        QList<TEndereco> endereco;
        JSON_MESSAGE(endereco)
    } enderecos;

    struct TGrupo {
        QString codigoGrupo, nomeGrupo;
        double totalComponentes = 0;
        JSON_MESSAGE(codigoGrupo, nomeGrupo, totalComponentes)
    } grupo;

    struct TInformacaoCadastral {
        /// The service spells it so.
        double totalInformacoesCadastais = 0;
        JSON_MESSAGE(totalInformacoesCadastais)
    } informacaoCadastral;

    struct TInscricoesEstaduais {
        double totalInscricoesEstaduais = 0;
        JSON_MESSAGE(totalInscricoesEstaduais)
    } inscricoesEstaduais;

    struct TParticipacaoEmpresa {
        double totalParticipacoes = 0;
        JSON_MESSAGE(totalParticipacoes)
    } participacaoEmpresa;

    struct TQuadroSocietario {
        double totalSocios = 0;
        JSON_MESSAGE(totalSocios)
    } quadroSocietario;

    struct TResultadoAnalise {
        QString classificacao, dataDeVencimentoDoTituloMaisAntigo, dataValidadeAnalise, limiteAdotado, limiteSugerido,
            politica, quantidadeTitulosVencidos, risco;
        double limiteDisponivel = 0, limiteTomado = 0, percentualAtingido = 0, percentualNegativo = 0,
               percentualPositivo = 0, valorTotalTitulosVencidos = 0;
        JSON_MESSAGE(classificacao, dataDeVencimentoDoTituloMaisAntigo, dataValidadeAnalise, limiteAdotado,
                     limiteDisponivel, limiteSugerido, limiteTomado, percentualAtingido, percentualNegativo,
                     percentualPositivo, politica, quantidadeTitulosVencidos, risco, valorTotalTitulosVencidos)
    } resultadoAnalise;

    JSON_MESSAGE(bloqueios, dadosCadastrais, detalhamentoMetricas, enderecos, grupo, informacaoCadastral,
                 inscricoesEstaduais, participacaoEmpresa, quadroSocietario, resultadoAnalise)

    /// What the ERP's users read of it.
    QString Resumo() const;
};
