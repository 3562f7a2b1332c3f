#pragma once

#include "erp/foundation/webservice/CommonRecords.h"

// Backups, program versions, devices and authorisations.

/// A station as the central service knows it. `situacao` is "A" while it is registered for cloud backup, else "I".
struct AzureEstacaoBackup {
    TOptionalText token = {};
    TOptionalText erro = {};
    std::optional<AzureFilial> filial = {};
    int plataforma = 0;
    TOptionalText situacao = {};
    TOptionalText mac = {};
    TOptionalText maquina = {};
    TOptionalText ipLocal = {};

    SOAP_RECORD(AzureEstacaoBackup, token, erro, filial, plataforma, situacao, mac, maquina, ipLocal)
};

struct AzureEstacaoLog {
    TOptionalText token = {};
    std::optional<AzureFilial> filial = {};
    int sistema = 0;
    qint64 discoLocal = 0;
    TOptionalText log = {};
    TOptionalText dataTransmissao = {};

    SOAP_RECORD(AzureEstacaoLog, token, filial, sistema, discoLocal, log, dataTransmissao)
};

/// The report of one backup run. Sizes are bytes; `validacao` is 1 when the run met an error.
struct AzureTorvaleBackup {
    TOptionalText token = {};
    std::optional<AzureFilial> filial = {};
    int sistema = 0;
    qint64 tamanhoLivre = 0;
    qint64 tamanhoBanco = 0;
    qint64 tamanhoArquivo = 0;
    TOptionalText log = {};
    TNillableDateTime dataTransmissao = {};
    TOptionalText caminhoBanco = {};
    TOptionalText maquina = {};
    int validacao = 0;
    TOptionalText localBackup = {};
    TNillableDateTime dataValidacao = {};
    TOptionalText versaoFirebirdBasica = {};
    TOptionalText versaoFirebirdCompleta = {};

    SOAP_RECORD(AzureTorvaleBackup, token, filial, sistema, tamanhoLivre, tamanhoBanco, tamanhoArquivo, log,
                dataTransmissao, caminhoBanco, maquina, validacao, localBackup, dataValidacao, versaoFirebirdBasica,
                versaoFirebirdCompleta)
};

/// A program of the central list. `servicoWindows` is "S" for one that runs as a service.
struct AzureVersaoSistema {
    TOptionalText token = {};
    int sistema = 0;
    TOptionalText versao = {};
    TOptionalText descricao = {};
    QDateTime data = {};
    int quantidade = 0;
    TOptionalText versaoFiltro = {};
    TOptionalText erro = {};
    TOptionalText servicoWindows = {};

    SOAP_RECORD(AzureVersaoSistema, token, sistema, versao, descricao, data, quantidade, versaoFiltro, erro,
                servicoWindows)
};

struct AzureHorarioVerao {
    TOptionalText dataInicial = {};
    TOptionalText dataFinal = {};
    TOptionalText token = {};

    SOAP_RECORD(AzureHorarioVerao, dataInicial, dataFinal, token)
};

struct TorvaleMobile {
    TOptionalText situacao = {};
    TOptionalText path = {};
    int porta = 0;

    SOAP_RECORD(TorvaleMobile, situacao, path, porta)
};

struct TorvaleRFID {
    TOptionalText contrato = {};
    TOptionalText razao = {};
    TOptionalText apelido = {};
    TOptionalText documento = {};

    SOAP_RECORD(TorvaleRFID, contrato, razao, apelido, documento)
};

/// A device of a sales representative. `situacao` is "A" while the representative is active.
struct DispositivoRepresentante {
    TOptionalText contrato = {};
    int usuario = 0;
    TOptionalText situacao = {};
    QDateTime dataSincronismo = {};
    TOptionalText erro = {};
    TOptionalText versaoUsuario = {};
    int dispositivoRepresentante = 0;
    TOptionalText token = {};
    TOptionalText plataforma = {};

    SOAP_RECORD(DispositivoRepresentante, contrato, usuario, situacao, dataSincronismo, erro, versaoUsuario,
                dispositivoRepresentante, token, plataforma)
};

struct Autorizacao {
    TOptionalText token = {};
    TOptionalText contrato = {};
    int filial = 0;
    TOptionalText filialNome = {};
    int codigo = 0;
    QDateTime data = {};
    int funcionario = 0;
    TOptionalText funcionarioNome = {};
    int tipo = 0;
    TOptionalText status = {};
    TOptionalText descricao = {};
    TOptionalText mac = {};
    QDateTime liberacao = {};
    int usuario = 0;
    TOptionalText usuarioNome = {};
    TOptionalText resposta = {};
    TOptionalText erro = {};
    TNillableDateTime periodoInicial = {};
    TNillableDateTime periodoFinal = {};

    SOAP_RECORD(Autorizacao, token, contrato, filial, filialNome, codigo, data, funcionario, funcionarioNome, tipo,
                status, descricao, mac, liberacao, usuario, usuarioNome, resposta, erro, periodoInicial, periodoFinal)
};
