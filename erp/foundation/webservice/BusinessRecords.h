#pragma once

#include "erp/foundation/webservice/CommonRecords.h"

// The figures of the stores: what bundles carry and online queries answer.

struct CaixaConsultaOnLine {
    TNillableDateTime DataCaixa = {};
    TNillableDateTime DataTransmissao = {};
    TOptionalText dataCaixaJson = {};
    double credShop = 0;
    double folha = 0;
    double boleto = 0;
    double deposito = 0;
    double creditoDevolucao = 0;
    double creditoManual = 0;
    double creditoTroco = 0;
    double receber = 0;
    int codigoForma = 0;
    TOptionalText descricaoForma = {};
    double totalForma = 0;
    TOptionalText Token = {};
    TOptionalText Contrato = {};
    int Filial = 0;
    int Periodo = 0;
    double Dinheiro = 0;
    double Cheque = 0;
    double Cartao = 0;
    double Crediario = 0;
    TOptionalText Erro = {};
    TOptionalText Apelido = {};

    SOAP_RECORD(CaixaConsultaOnLine, DataCaixa, DataTransmissao, dataCaixaJson, credShop, folha, boleto, deposito,
                creditoDevolucao, creditoManual, creditoTroco, receber, codigoForma, descricaoForma, totalForma, Token,
                Contrato, Filial, Periodo, Dinheiro, Cheque, Cartao, Crediario, Erro, Apelido)
};

struct VendaConsultaOnLine {
    TNillableDateTime dataCaixa = {};
    TOptionalText dataCaixaJson = {};
    int periodo = 0;
    std::optional<AzureProduto> produto = {};
    double quantidadeVenda = 0;
    double quantidadeVendaConsignado = 0;
    double quantidadeDevolucao = 0;
    double quantidadeDevolucaoConsignado = 0;
    double quantidadeRemessaConsignado = 0;
    double valorVenda = 0;
    double valorVendaConsignado = 0;
    double valorDevolucao = 0;
    double valorDevolucaoConsignado = 0;
    double valorRemessaConsignado = 0;
    double valorEmissaoConsignado = 0;
    std::optional<AzureFilial> filial = {};

    SOAP_RECORD(VendaConsultaOnLine, dataCaixa, dataCaixaJson, periodo, produto, quantidadeVenda,
                quantidadeVendaConsignado, quantidadeDevolucao, quantidadeDevolucaoConsignado,
                quantidadeRemessaConsignado, valorVenda, valorVendaConsignado, valorDevolucao, valorDevolucaoConsignado,
                valorRemessaConsignado, valorEmissaoConsignado, filial)
};

struct EstoqueConsultaOnline {
    std::optional<AzureFilial> filial = {};
    std::optional<AzureProduto> produto = {};
    double precoCusto = 0;
    double precoVarejo = 0;
    double precoAtacado = 0;
    double precoPromocaoVarejo = 0;
    double precoPromocaoAtacado = 0;
    double estoque = 0;
    double estoqueConsignado = 0;
    double estoqueConsignadoValor = 0;
    double estoqueConsignadoQuantidade = 0;

    SOAP_RECORD(EstoqueConsultaOnline, filial, produto, precoCusto, precoVarejo, precoAtacado, precoPromocaoVarejo,
                precoPromocaoAtacado, estoque, estoqueConsignado, estoqueConsignadoValor, estoqueConsignadoQuantidade)
};

struct ConsignadoConsultaOnline {
    std::optional<AzureFilial> filial = {};
    TNillableDateTime dataCaixa = {};
    TOptionalText dataCaixaJson = {};
    int periodo = 0;
    double valorRemessa = 0;
    double quantidadeRemessa = 0;
    double pecasRemessa = 0;
    double valorDevolucao = 0;
    double quantidadeDevolucao = 0;
    double pecasDevolucao = 0;
    double valorVenda = 0;
    double quantidadeVenda = 0;
    double pecasVenda = 0;
    double valorInicial = 0;
    double quantidadeInicial = 0;

    SOAP_RECORD(ConsignadoConsultaOnline, filial, dataCaixa, dataCaixaJson, periodo, valorRemessa, quantidadeRemessa,
                pecasRemessa, valorDevolucao, quantidadeDevolucao, pecasDevolucao, valorVenda, quantidadeVenda,
                pecasVenda, valorInicial, quantidadeInicial)
};

/// The figures of one store, as they are sent in a bundle.
struct MaloteBusiness {
    TOptionalText token = {};
    std::optional<AzureFilial> filial = {};
    std::optional<QList<CaixaConsultaOnLine>> listaCaixa = {};
    std::optional<QList<VendaConsultaOnLine>> listaVenda = {};
    std::optional<QList<EstoqueConsultaOnline>> listaEstoque = {};
    std::optional<QList<AzureProduto>> listaProduto = {};
    std::optional<QList<CaixaConsultaOnLine>> listaGeralCaixa = {};
    std::optional<QList<ConsignadoConsultaOnline>> listaConsignado = {};
    TOptionalText tipoExecucao = {};

    SOAP_RECORD(MaloteBusiness, token, filial, listaCaixa, listaVenda, listaEstoque, listaProduto, listaGeralCaixa,
                listaConsignado, tipoExecucao)
};

struct AzureDataHoraMalote {
    TOptionalText Token = {};
    TOptionalText Contrato = {};
    int Filial = 0;
    TNillableDateTime DataHoraTransmissao = {};
    TNillableDateTime DataHoraRecebimento = {};

    SOAP_RECORD(AzureDataHoraMalote, Token, Contrato, Filial, DataHoraTransmissao, DataHoraRecebimento)
};

struct AzureContratosMaloteJson {
    TOptionalText contrato = {};
    TOptionalText utiliza = {};

    SOAP_RECORD(AzureContratosMaloteJson, contrato, utiliza)
};

struct TorvaleBusiness {
    TOptionalText contrato = {};
    TOptionalText razaoSocial = {};
    TOptionalText apelido = {};
    TOptionalText situacao = {};
    TOptionalText maloteCaixa = {};
    TOptionalText maloteVenda = {};
    TOptionalText maloteEstoque = {};
    TOptionalText maloteProduto = {};
    TOptionalText erro = {};

    SOAP_RECORD(TorvaleBusiness, contrato, razaoSocial, apelido, situacao, maloteCaixa, maloteVenda, maloteEstoque,
                maloteProduto, erro)
};

struct UsuarioConsultaOnLine {
    TOptionalText Token = {};
    TOptionalText Contrato = {};
    int Usuario = 0;
    TOptionalText Senha = {};
    TOptionalText Apelido = {};
    TOptionalText RestricaoFilial = {};
    TOptionalText Erro = {};
    TOptionalText Situacao = {};
    TOptionalText Notificacao = {};

    SOAP_RECORD(UsuarioConsultaOnLine, Token, Contrato, Usuario, Senha, Apelido, RestricaoFilial, Erro, Situacao,
                Notificacao)
};

struct AzureUsuario {
    int codigo = 0;
    TOptionalText senha = {};
    TOptionalText apelido = {};
    TOptionalText restricao = {};
    TOptionalText situacao = {};

    SOAP_RECORD(AzureUsuario, codigo, senha, apelido, restricao, situacao)
};

struct AzureFiltroSelecao {
    TOptionalText token = {};
    std::optional<AzureFilial> filial = {};
    std::optional<AzureUsuario> usuario = {};
    bool pesquisarCor = false;
    std::optional<QList<AzureCor>> listaCor = {};
    bool pesquisarColecao = false;
    std::optional<QList<AzureColecao>> listaColecao = {};
    bool pesquisarGrupo = false;
    std::optional<QList<AzureGrupo>> listaGrupo = {};
    bool pesquisarFilial = false;
    std::optional<QList<AzureFilial>> listaFilial = {};
    bool pesquisarMarca = false;
    std::optional<QList<AzureMarca>> listaMarca = {};

    SOAP_RECORD(AzureFiltroSelecao, token, filial, usuario, pesquisarCor, listaCor, pesquisarColecao, listaColecao,
                pesquisarGrupo, listaGrupo, pesquisarFilial, listaFilial, pesquisarMarca, listaMarca)
};

struct DashboardConsultaOnline {
    double totalMes = 0;
    double pecasMes = 0;
    double totalDia = 0;
    double pecasDia = 0;
    double estoqueGeral = 0;
    double estoqueConsignado = 0;
    double vendasMes = 0;
    double devolucaoMes = 0;
    double consignadoMes = 0;
    double consignadoVendaMes = 0;
    double consignadoDevolucaoMes = 0;
    std::optional<QList<double>> listaVendaSemanal = {};
    double estoqueConsignadoAberto = 0;
    double consignadoAberto = 0;
    double receberAberto = 0;
    std::optional<AzureFilial> filial = {};

    SOAP_RECORD(DashboardConsultaOnline, totalMes, pecasMes, totalDia, pecasDia, estoqueGeral, estoqueConsignado,
                vendasMes, devolucaoMes, consignadoMes, consignadoVendaMes, consignadoDevolucaoMes, listaVendaSemanal,
                estoqueConsignadoAberto, consignadoAberto, receberAberto, filial)
};
