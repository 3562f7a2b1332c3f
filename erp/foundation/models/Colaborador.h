#pragma once

#include "erp/foundation/models/Properties.h"

/// A person or company, in whatever role.
class TColaborador : public TControleMovto {
public:
    explicit TColaborador(TFirebirdConnection& conexao) : TControleMovto(conexao, "COLABORADOR") {}

    TProperty<int> Codigo{*this, "COL_COD", CountedKey};
    TProperty<QString> Apelido{*this, "COL_APE", UpperCased};
    TProperty<QString> RazaoSocial{*this, "COL_RAZ", UpperCased};
    TProperty<QString> NomeFantasia{*this, "COL_NMF", UpperCased};
    TEnumProperty<TTipoInscricao> Tipo{*this, "COL_TIP", TipoInscricaoCodes};
    TProperty<QString> Inscricao{*this, "COL_INF"};
    TProperty<QString> InscricaoEstadual{*this, "COL_INE"};
    TProperty<QString> InscricaoMunicipal{*this, "COL_INM", UpperCased};
    TProperty<QDateTime> DataNascFundacao{*this, "COL_DTI", IfPositive};
    TProperty<QString> Endereco{*this, "COL_END", UpperCased};
    TProperty<int> Numero{*this, "COL_NRO", IfPositive};
    TProperty<QString> Complemento{*this, "COL_CPL", UpperCased};
    TProperty<QString> Bairro{*this, "COL_BAI", UpperCased};
    TProperty<int> Municipio{*this, "COL_MUN"};
    TProperty<QString> Cep{*this, "COL_CEP"};
    TProperty<QString> DDD{*this, "COL_DDD"};
    TProperty<QString> Fone{*this, "COL_FON"};
    TProperty<QString> DDF{*this, "COL_DDF"};
    TProperty<QString> Fax{*this, "COL_FAX"};
    TProperty<QString> DDC{*this, "COL_DDC"};
    TProperty<QString> Celular{*this, "COL_CEL"};
    TProperty<QString> Email{*this, "COL_EMA"};
    TProperty<QString> WebSite{*this, "COL_WEB"};
    TProperty<QString> Contato{*this, "COL_CON", UpperCased};
    TProperty<QString> CaixaPostal{*this, "COL_CXP", UpperCased};
    TProperty<int> Ramal{*this, "COL_RAM", IfPositive};
    TProperty<QString> Contribuinte{*this, "COL_ICM", UpperCased};
    TProperty<QString> TituloEleitor{*this, "COL_TIE", UpperCased};
    TProperty<QString> CarteiraMotorista{*this, "COL_CNH", UpperCased};
    TProperty<QDateTime> VectoCarteiraMotorista{*this, "COL_DCH", IfPositive};
    TProperty<int> AtividadeComericial{*this, "COL_ATC", IfPositive};
    TProperty<QString> PIS{*this, "COL_PIS", UpperCased};
    TProperty<QDateTime> DataUltimaAtualizacao{*this, "COL_DTU"};
    TProperty<QString> Suframa{*this, "COL_ISF", UpperCased};
    TProperty<int> Pais{*this, "COL_PAI"};
    TProperty<QString> OptanteSimplesNacional{*this, "COL_OSF", UpperCased};
    TProperty<int> GrupoClientes{*this, "COL_GRC", IfPositive};
    TProperty<QString> GeracaoNotaFiscal{*this, "COL_GNF", UpperCased};
    TProperty<int> UltimaAtualizacao{*this, "COL_UAC"};
    TProperty<double> Latitude{*this, "COL_LAT"};
    TProperty<double> Longitude{*this, "COL_LNG"};
    TProperty<QString> TipoCordenadaGeo{*this, "COL_TCG"};
    TProperty<QString> ConsumidorFinal{*this, "COL_ICF"};
};

/// A person's link to one of the ERP's companies.
class TColaboradorEmpresa : public TControleMovto {
public:
    explicit TColaboradorEmpresa(TFirebirdConnection& conexao) : TControleMovto(conexao, "COLABORADOREMPRESA") {}

    TProperty<int> Empresa{*this, "COE_EMP", Key};
    TProperty<int> Codigo{*this, "COE_COL", Key};
};

/// A person as the customer of a company, with the addresses for delivery and billing.
class TCliente : public TControleMovto {
public:
    explicit TCliente(TFirebirdConnection& conexao) : TControleMovto(conexao, "CLIENTE") {}

    TProperty<int> Empresa{*this, "CLI_EMP", Key};
    TProperty<int> Codigo{*this, "CLI_COL", Key};
    TProperty<QString> EntregaEndereco{*this, "CLI_EEN"};
    TProperty<int> EntregaNumero{*this, "CLI_ENU"};
    TProperty<QString> EntregaComplemento{*this, "CLI_ECP"};
    TProperty<QString> EntregaBairro{*this, "CLI_EBA"};
    TProperty<int> EntregaMunicipio{*this, "CLI_EMU", IfNotZero};
    TProperty<QString> EntregaCep{*this, "CLI_ECE"};
    TProperty<QString> CobrancaEndereco{*this, "CLI_CEN"};
    TProperty<int> CobrancaNumero{*this, "CLI_CNU"};
    TProperty<QString> CobrancaComplemento{*this, "CLI_CCP"};
    TProperty<QString> CobrancaBairro{*this, "CLI_CBA"};
    TProperty<int> CobrancaMunicipio{*this, "CLI_CMU", IfNotZero};
    TProperty<QString> CobrancaCep{*this, "CLI_CCE"};
    TProperty<QString> PracaPagamento{*this, "CLI_CPP"};
    TProperty<QString> Observacao1{*this, "CLI_OB1"};
    TProperty<QString> Observacao2{*this, "CLI_OB2"};
    TProperty<QString> Observacao3{*this, "CLI_OB3"};
    TProperty<int> CategoriaFinanceira{*this, "CLI_CTF"};
    TEnumProperty<TResponsavel> Responsavel{*this, "CLI_RES", ResponsavelCodes};
    TProperty<int> CartaoFidelidade{*this, "CLI_CFD"};
    TProperty<int> NumeroCro{*this, "CLI_CRO"};
    TProperty<int> LimiteRemessaEmAberto{*this, "CLI_LRA"};
};
