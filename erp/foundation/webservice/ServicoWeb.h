#pragma once

#include "erp/foundation/webservice/Records.h"
#include "platform/net/SoapClient.h"

/// Where the central web service is, and how long a call waits for it.
struct TWebServiceSettings {
    /// The messages' namespace is "http://" and this name, wherever they are sent.
    QString Host = {};
    /// Empty for "/servicoweb.asmx" on the host. An https address here keeps the tokens off the open wire.
    QString Address = {};
    /// The address is that of the service description, which names the real one.
    bool UseWSDL = false;
    /// Long enough for a large bundle that the service takes its time over.
    TTransferOptions Transfer = {.Timeout = std::chrono::minutes(100)};
};

/// The client of the central web service. Its operations are called like member functions:
/// `service.TorvaleOverseerIP(contrato, 1)`. Each thread needs a client of its own. A call that fails raises
/// ENetError (ESoapFault with the service's text); the client neither tries again nor logs.
class servicowebSoap {
    TSoapClient FClient;

public:
    explicit servicowebSoap(const TWebServiceSettings& settings);

    // Address of a branch
    TSoapOperation<QString(QString, qint16)> GetIP{FClient, "GetIP", "contrato", "codfilial"};
    TSoapOperation<int(QString, QString, qint16, qint16, QString)> SetIP{FClient,     "SetIP", "contrato", "ipfilial",
                                                                         "codfilial", "tipo",  "conexao"};
    TSoapOperation<int(QString, QString, qint16)> TorvaleIP{FClient, "TorvaleIP", "contrato", "ipfilial", "codfilial"};
    TSoapOperation<QString(QString, qint16)> TorvaleOverseerIP{FClient, "TorvaleOverseerIP", "contrato", "codfilial"};
    TSoapOperation<QString()> Whois{FClient, "Whois"};
    TSoapOperation<QString()> teste{FClient, "teste"};

    // E-commerce and store services of a contract
    TSoapOperation<QString(QString)> GetServicoEcommerce{FClient, "GetServicoEcommerce", "contrato"};
    TSoapOperation<int(QString, QString)> SetServicoEcommerce{FClient, "SetServicoEcommerce", "contrato",
                                                              "statusservico"};
    TSoapOperation<QString(QString, QString)> GetServicoStore{FClient, "GetServicoStore", "contrato", "codfilial"};
    TSoapOperation<int(QString, QString, QString)> SetServicoStore{FClient, "SetServicoStore", "contrato", "codfilial",
                                                                   "statusservico"};
    TSoapOperation<int(QString, qint16)> SetFilialEcommerce{FClient, "SetFilialEcommerce", "contrato", "Filial"};
    TSoapOperation<int(QString, qint16, qint16)> SetFilialEcommercePlataforma{FClient, "SetFilialEcommercePlataforma",
                                                                              "contrato", "Filial", "Plataforma"};
    TSoapOperation<QList<EcommerceCrm>(QString, QString, QString)> GetFilialEcommerce{
        FClient, "GetFilialEcommerce", "token", "contrato", "Plataforma"};
    TSoapOperation<int(Ecommerce)> SetEcommerce{FClient, "SetEcommerce", "ecommerce"};
    TSoapOperation<QString(MaloteEcommerce)> SetTorvaleMaloteEcommerce{FClient, "SetTorvaleMaloteEcommerce", "malote"};
    TSoapOperation<QString(QByteArray)> SetTorvaleMaloteEcommerceByte{FClient, "SetTorvaleMaloteEcommerceByte",
                                                                      "maloteByte"};
    TSoapOperation<QList<EcommerceProdutoEstoque>(QString, QString, int, int)> GetListaEcommerceProduto{
        FClient, "GetListaEcommerceProduto", "token", "contrato", "ecommerce", "codigoInclusao"};
    TSoapOperation<QList<EcommerceProdutoEstoque>(QString, QString, QString, int, int)> GetListaEcommerceEstoque{
        FClient, "GetListaEcommerceEstoque", "token", "contrato", "filiais", "ecommerce", "codigoAtualizacao"};

    // Program versions
    TSoapOperation<QString(QString, int, int, QString, QString)> GetVersaoAtualizacao{
        FClient, "GetVersaoAtualizacao", "contrato", "codFilial", "codSistema", "versao", "CpfCnpj"};
    TSoapOperation<QString(QString)> GetDescricao{FClient, "GetDescricao", "codSistema"};
    TSoapOperation<QString(QString, QString)> GetDescricaoVersao{FClient, "GetDescricaoVersao", "codSistema", "Versao"};
    TSoapOperation<int(int, QString, QString, QString, QString)> SetVersao{
        FClient, "SetVersao", "codSistema", "versao", "descricao", "versaoBeta", "descricaoBeta"};
    TSoapOperation<int(int, QString, QString, QString, QString, QString, QString)> SetVersaoWindowsOverseer{
        FClient,         "SetVersaoWindowsOverseer", "codSistema",      "versao", "descricao", "versaoBeta",
        "descricaoBeta", "servicoWindows",           "controleOverseer"};
    TSoapOperation<QString(qint16)> GetListaAtualizados{FClient, "GetListaAtualizados", "codSistema"};
    TSoapOperation<int(QString, qint16, QString)> SetListaVersaoMinimaContratos{
        FClient, "SetListaVersaoMinimaContratos", "contrato", "sistema", "versao"};
    TSoapOperation<AzureVersaoSistema(AzureVersaoSistema)> SetVersaoSistema{FClient, "SetVersaoSistema", "versao"};
    TSoapOperation<QList<AzureVersaoSistema>(AzureVersaoSistema)> GetVersaoSistema{FClient, "GetVersaoSistema",
                                                                                   "versao"};
    TSoapOperation<int(AzureVersaoSistema)> RemoveVersaoSistema{FClient, "RemoveVersaoSistema", "versao"};
    TSoapOperation<int(QString, QString, qint16, qint16)> RemoveSistemaFilial{
        FClient, "RemoveSistemaFilial", "token", "contrato", "codfilial", "sistema"};
    TSoapOperation<QList<AzureVersaoSistema>(AzureVersaoSistema)> GetListagemVezovuvo{FClient, "GetListagemVezovuvo",
                                                                                      "parametro"};
    TSoapOperation<QString(QString, QString)> GetVersaoLantix{FClient, "GetVersaoLantix", "token", "contrato"};
    TSoapOperation<TorvaleMobile(QString, QString)> GetCaminhoApp{FClient, "GetCaminhoApp", "contrato", "token"};
    TSoapOperation<int(QString, QString, QString, int)> SetCaminhoApp{FClient,    "SetCaminhoApp", "token",
                                                                      "contrato", "caminho",       "porta"};
    TSoapOperation<QString(QString, int)> SetTorvaleIntegradorWebService{FClient, "SetTorvaleIntegradorWebService",
                                                                         "contrato", "porta"};
    TSoapOperation<TorvaleMobile(QString, QString)> GetTorvaleIntegradorWebService{
        FClient, "GetTorvaleIntegradorWebService", "token", "contrato"};

    // Contracts and customers
    TSoapOperation<int(QString, QString, QString, QString, QString)> CadastraContrato{
        FClient, "CadastraContrato", "contrato", "razao", "apelido", "email", "CpfCnpj"};
    TSoapOperation<QString(qint16)> GetListaTodosClientes{FClient, "GetListaTodosClientes", "codSistema"};

    // FTP and data servers
    TSoapOperation<int(int, QString, QString, QString, QString, QString)> SetServidorFTP{
        FClient, "SetServidorFTP", "sevicoftp", "Host", "Usuario", "UsuarioNFE", "Senha", "Detalhar"};
    TSoapOperation<int()> GetServicoFTP{FClient, "GetServicoFTP"};
    TSoapOperation<QString()> GetServidorFTP{FClient, "GetServidorFTP"};
    TSoapOperation<int(int, QString)> SetServicoDados{FClient, "SetServicoDados", "Servico", "Contrato"};
    TSoapOperation<int(int, QString, QString, QString, QString, QString)> SetServidorDados{
        FClient, "SetServidorDados", "servico", "Host", "Usuario", "UsuarioNFE", "Senha", "Detalhar"};
    TSoapOperation<QString(QString)> GetServidorDados{FClient, "GetServidorDados", "Contrato"};
    TSoapOperation<QString()> GetListaServidorDados{FClient, "GetListaServidorDados"};
    TSoapOperation<QString()> GetListaServicoDados{FClient, "GetListaServicoDados"};
    TSoapOperation<QString(QString, int)> GetServidorDadosPorCodigo{FClient, "GetServidorDadosPorCodigo", "token",
                                                                    "codigoServidor"};

    // Backups and backup stations
    TSoapOperation<int(QString, int, int, QString, QString, QString, QString, QDateTime, int)>
        SetTorvaleBackupValidacao{FClient,
                                  "SetTorvaleBackupValidacao",
                                  "Contrato",
                                  "Filial",
                                  "Validacao",
                                  "Erro",
                                  "CaminhoCompletoBanco",
                                  "VersaoFB",
                                  "Local",
                                  "DataValidacao",
                                  "TamanhoBaseDados"};
    TSoapOperation<int(QString, int, int, QString, QDateTime)> SetTorvaleBackupEnvioZip{
        FClient, "SetTorvaleBackupEnvioZip", "Contrato", "Filial", "TamanhoZip", "Origem", "DataEnvio"};
    TSoapOperation<int(QString, int, int, QString, QDateTime, int)> SetTorvaleBackupEnvioZipSistema{
        FClient,  "SetTorvaleBackupEnvioZipSistema", "Contrato", "Filial", "TamanhoZip", "Origem", "DataEnvio",
        "Sistema"};
    TSoapOperation<QString(QString, int, QString, int, int)> GetListaBackup{
        FClient, "GetListaBackup", "Contrato", "Sistema", "VersaoFB", "Validacao", "Dias"};
    TSoapOperation<AzureEstacaoBackup(AzureEstacaoBackup)> SetAzureEstacaoBackup{FClient, "SetAzureEstacaoBackup",
                                                                                 "parametro"};
    TSoapOperation<QList<AzureEstacaoBackup>(AzureEstacaoBackup)> GetAzureEstacaoBackup{
        FClient, "GetAzureEstacaoBackup", "parametro"};
    TSoapOperation<QString(AzureEstacaoLog)> SetAzureEstacaoLog{FClient, "SetAzureEstacaoLog", "parametro"};
    TSoapOperation<QString(AzureEstacaoBackup)> InativarAzureEstacaoBackup{FClient, "InativarAzureEstacaoBackup",
                                                                           "parametro"};
    TSoapOperation<int(AzureTorvaleBackup)> SetTorvaleBackup{FClient, "SetTorvaleBackup", "backup"};

    // Electronic fiscal documents
    TSoapOperation<QString(QByteArray, QString)> SetXmlNfeCanc{FClient, "SetXmlNfeCanc", "Byte", "Chave"};
    TSoapOperation<QString(QByteArray, QString, int)> SetXmlNfeCCE{FClient, "SetXmlNfeCCE", "Byte", "Chave", "Evento"};
    TSoapOperation<QString(QByteArray, QString)> SetXmlNfeDen{FClient, "SetXmlNfeDen", "Byte", "Chave"};
    TSoapOperation<QString(QByteArray, QString)> SetXmlNfe{FClient, "SetXmlNfe", "Byte", "Chave"};
    TSoapOperation<QByteArray(QString)> GetXmlNfe{FClient, "GetXmlNfe", "Chave"};
    TSoapOperation<void(QList<AzureSimplesNacional>)> SetAzureSimplesNacional{FClient, "SetAzureSimplesNacional",
                                                                              "azureSimplesNacional"};
    TSoapOperation<QList<AzureSimplesNacional>(QString)> GetAzureSimplesNacional{FClient, "GetAzureSimplesNacional",
                                                                                 "token"};
    TSoapOperation<AzureDocumentoFiscal(AzureDocumentoFiscal)> GetAzureDocumentoFiscal{
        FClient, "GetAzureDocumentoFiscal", "parametro"};
    TSoapOperation<QString(AzureBlocoX)> SetAzureBlocoX{FClient, "SetAzureBlocoX", "blocoX"};
    TSoapOperation<QList<AzureBlocoX>(QString)> GetAzureBlocoX{FClient, "GetAzureBlocoX", "token"};
    TSoapOperation<int(QString, QString, qint16, qint16, double)> SetFilialMNF{
        FClient, "SetFilialMNF", "token", "contrato", "Filial", "tipo", "perc"};

    // Sales-representative devices
    TSoapOperation<DispositivoRepresentante(QString, QString, int, QString)> SetDispositivoRepresentante{
        FClient, "SetDispositivoRepresentante", "token", "contrato", "usuario", "versaoUsuario"};
    TSoapOperation<int(QString, QString, QString, int)> SetSituacaoDispositivoRepresentante{
        FClient, "SetSituacaoDispositivoRepresentante", "token", "contrato", "situacao", "usuario"};
    TSoapOperation<QList<DispositivoRepresentante>(QString, QString)> GetDispositivoRepresentante{
        FClient, "GetDispositivoRepresentante", "token", "contrato"};
    TSoapOperation<int(QString, QString, int, int, QString)> SetPlataformaDispositivoRepresentante{
        FClient,     "SetPlataformaDispositivoRepresentante", "token", "contrato", "colaborador", "dispositivo",
        "plataforma"};
    TSoapOperation<DispositivoRepresentante(DispositivoRepresentante)> SetObjetoDispositivoRepresentante{
        FClient, "SetObjetoDispositivoRepresentante", "obj"};

    // Online queries
    TSoapOperation<QString(QList<UsuarioConsultaOnLine>)> SetUsuarioConsultaOnLine{FClient, "SetUsuarioConsultaOnLine",
                                                                                   "Usuarios"};
    TSoapOperation<UsuarioConsultaOnLine(QString, QString, int, QString)> GetUsuarioConsultaOnLine{
        FClient, "GetUsuarioConsultaOnLine", "token", "contrato", "usuario", "senha"};
    TSoapOperation<QString(QList<CaixaConsultaOnLine>)> SetCaixaConsultaOnLine{FClient, "SetCaixaConsultaOnLine",
                                                                               "Caixas"};
    TSoapOperation<QList<CaixaConsultaOnLine>(QString, QString, int, QDateTime, QDateTime)> GetCaixaConsultaOnLine{
        FClient, "GetCaixaConsultaOnLine", "token", "contrato", "usuario", "inicial", "final"};
    TSoapOperation<QList<CaixaConsultaOnLine>(QString, QString, int, QDateTime, QDateTime, int)> GetCaixaGeral{
        FClient, "GetCaixaGeral", "token", "contrato", "usuario", "inicial", "final", "periodo"};
    TSoapOperation<int(QString, QString, QString, QString, QString, QString)> SetContratoConsultaOnLine{
        FClient, "SetContratoConsultaOnLine", "token", "contrato", "caixa", "venda", "estoque", "produto"};
    TSoapOperation<QList<TorvaleBusiness>(QString, QString)> GetContratoConsultaOnLine{
        FClient, "GetContratoConsultaOnLine", "token", "contrato"};
    TSoapOperation<QList<VendaConsultaOnLine>(AzureFiltroSelecao, QDateTime, QDateTime)> GetVendaConsultaOnLine{
        FClient, "GetVendaConsultaOnLine", "filtros", "inicial", "final"};
    TSoapOperation<QList<DashboardConsultaOnline>(AzureFiltroSelecao)> GetDashboardConsultaOnline{
        FClient, "GetDashboardConsultaOnline", "filtros"};
    TSoapOperation<QList<EstoqueConsultaOnline>(AzureFiltroSelecao, QString, int)> GetEstoqueConsultaOnline{
        FClient, "GetEstoqueConsultaOnline", "filtros", "posicaoEstoque", "selectTop"};
    TSoapOperation<AzureFiltroSelecao(AzureFiltroSelecao)> GetTorvaleFiltroSelecao{FClient, "GetTorvaleFiltroSelecao",
                                                                                   "filtros"};
    TSoapOperation<UsuarioConsultaOnLine(QString, QString, QString)> GetUsuarioInsighta{
        FClient, "GetUsuarioInsighta", "token", "contrato", "contraSenha"};

    // Authorisations and identification
    TSoapOperation<QList<Autorizacao>(Autorizacao)> GetAutorizacao{FClient, "GetAutorizacao", "autorizacao"};
    TSoapOperation<Autorizacao(Autorizacao)> SetAutorizacao{FClient, "SetAutorizacao", "autorizacao"};
    TSoapOperation<TorvaleRFID(QString, QString, QString)> GetEmpresaTorvaleRFID{FClient, "GetEmpresaTorvaleRFID",
                                                                                 "documento", "contrato", "token"};

    // Business bundles
    TSoapOperation<QString(MaloteBusiness)> SetTorvaleMaloteBusiness{FClient, "SetTorvaleMaloteBusiness", "malote"};
    TSoapOperation<QString(QByteArray)> SetTorvaleMaloteBusinessByte{FClient, "SetTorvaleMaloteBusinessByte",
                                                                     "maloteByte"};
    TSoapOperation<bool(AzureDataHoraMalote)> SetDataHoraMalote{FClient, "SetDataHoraMalote", "DataHoraMalote"};
    TSoapOperation<QList<AzureDataHoraMalote>(AzureDataHoraMalote)> GetDataHoraMalote{FClient, "GetDataHoraMalote",
                                                                                      "DataHoraMalote"};
    TSoapOperation<QString(QString, QString)> GetAzureUtilizaMaloteJson{FClient, "GetAzureUtilizaMaloteJson", "token",
                                                                        "contrato"};
    TSoapOperation<QList<AzureContratosMaloteJson>(QString)> GetListaAzureUtilizaMaloteJson{
        FClient, "GetListaAzureUtilizaMaloteJson", "token"};
    TSoapOperation<QString(QString, QString, QString)> SetAzureUtilizaMaloteJson{FClient, "SetAzureUtilizaMaloteJson",
                                                                                 "token", "contrato", "maloteJSON"};

    // Daylight-saving time
    TSoapOperation<AzureHorarioVerao(QString)> GetHorarioVerao{FClient, "GetHorarioVerao", "token"};
    TSoapOperation<int(AzureHorarioVerao)> SetHorarioVerao{FClient, "SetHorarioVerao", "horarios"};

    // Gift cards
    TSoapOperation<AzureControleExecucao(AzureRegraCartaoPresente)> SetAzureRegraCartaoPresente{
        FClient, "SetAzureRegraCartaoPresente", "regraCartaoPresente"};
    TSoapOperation<AzureRegraCartaoPresente(AzureRegraCartaoPresente)> GetAzureRegraCartaoPresente{
        FClient, "GetAzureRegraCartaoPresente", "parametro"};
    TSoapOperation<AzureControleExecucao(MaloteCartaoPresente)> SetAzureMovimentoCartaoPresente{
        FClient, "SetAzureMovimentoCartaoPresente", "malote"};
    TSoapOperation<QList<AzureCartaoPresente>(AzureCartaoPresente)> GetAzureMovimentoCartaoPresente{
        FClient, "GetAzureMovimentoCartaoPresente", "parametro"};
    TSoapOperation<AzureCartaoPresente(AzureCartaoPresente)> GetAzureSaldoCartaoPresente{
        FClient, "GetAzureSaldoCartaoPresente", "parametro"};
};
