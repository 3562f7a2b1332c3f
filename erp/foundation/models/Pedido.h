#pragma once

#include "erp/foundation/models/Properties.h"

enum class TTipoPedido { tpPedidoCliente, tpPedidoFilial, tpEstoque, tpAmostra };
using enum TTipoPedido;
inline const TCodeTable<TTipoPedido> TipoPedidoCodes{
    {{tpPedidoCliente, 1}, {tpPedidoFilial, 2}, {tpEstoque, 3}, {tpAmostra, 4}}, tpPedidoCliente};

enum class TSituacaoPedido { spDigitacao, spAnalise, spAprovado, spReprovado, spCancelado, spErro };
using enum TSituacaoPedido;
inline const TCodeTable<TSituacaoPedido> SituacaoPedidoCodes{
    {{spDigitacao, "D"}, {spAnalise, "N"}, {spAprovado, "A"}, {spReprovado, "R"}, {spCancelado, "I"}}, spDigitacao};

enum class TAtualizaEstEcommerce { taeNao, taeSim, taeCancelado };
using enum TAtualizaEstEcommerce;
inline const TCodeTable<TAtualizaEstEcommerce> AtualizaEstEcommerceCodes{
    {{taeNao, "N"}, {taeSim, "S"}, {taeCancelado, "C"}}, taeCancelado};

/// The integration row of the maker's own store, whose orders have more states than those of other shops.
inline constexpr int StoreEcommerce = 900;

/// The head of an order at the head office; a new one is pending. Set `Empresa` before `Sequencial`, and
/// `Ecommerce` before `StatusEcommerce`, whose codes depend on it.
class TPedido : public TControleMovto {
public:
    enum class TOrigem {
        oriPedManual,
        oriPedRepresentante,
        oriPedRepAndroid,
        oriPedRepiOS,
        oriPedRepWeb,
        oriPedEcommerce
    };
    using enum TOrigem;
    static inline const TCodeTable<TOrigem> OrigemCodes{{{oriPedManual, 1},
                                                         {oriPedRepresentante, 2},
                                                         {oriPedRepAndroid, 3},
                                                         {oriPedRepiOS, 4},
                                                         {oriPedRepWeb, 5},
                                                         {oriPedEcommerce, 20}},
                                                        oriPedManual};
    static int OrigemToInt(TOrigem origem) { return OrigemCodes.Number(origem); }
    static TOrigem IntToOrigem(int code) { return OrigemCodes.ValueOf(code); }
    static QString StatusEcommerceToStr(TStatusEcommerce status)
    {
        return status == seAprovado ? "A" : status == seCancelado ? "C" : "P";
    }

    explicit TPedido(TFirebirdConnection& conexao) : TControleMovto(conexao, "PEDIDO", "GEN_PED_COD")
    {
        StatusEcommerce = sePendente;
    }

    TProperty<int> Codigo{*this, "PED_COD", GeneratedKey};
    TProperty<int> Empresa{*this, "PED_EMP"};
    TProperty<int> Filial{*this, "PED_FIL"};
    TSequenceProperty Sequencial{*this, "PED_SEQ", {&Empresa}};
    TEnumProperty<TTipoPedido> TipoPedido{*this, "PED_TPE", TipoPedidoCodes};
    TEnumProperty<TOrigem> Origem{*this, "PED_ORI", OrigemCodes};
    TProperty<int> Colaborador{*this, "PED_COL", IfPositive};
    TProperty<int> Representante{*this, "PED_REP", IfPositive};
    TProperty<QDateTime> Emissao{*this, "PED_DTE", IfPositive};
    TProperty<Currency> Quantidade{*this, "PED_QTD"};
    TProperty<QDateTime> PrevisaoEntrega{*this, "PED_DTP", IfPositive};
    TProperty<QString> Documento{*this, "PED_DOC"};
    TProperty<Currency> TotalProdutos{*this, "PED_TOP"};
    TProperty<Currency> TotalPedido{*this, "PED_TOT"};
    TProperty<int> Pauta{*this, "PED_EPT", IfPositive};
    TProperty<int> CondicaoPagto{*this, "PED_CDP", IfPositive};
    TProperty<int> FormaPagto{*this, "PED_FPA", IfPositive};
    TProperty<Currency> PercAcrescimo{*this, "PED_PAC"};
    TProperty<Currency> PercDesconto{*this, "PED_PDE"};
    TProperty<Currency> Desconto{*this, "PED_DES"};
    TProperty<Currency> PercDescontoAdicional{*this, "PED_PDA"};
    TProperty<Currency> DescontoAdicional{*this, "PED_DAD"};
    TProperty<QString> Obs1{*this, "PED_OB1"};
    TProperty<QString> Obs2{*this, "PED_OB2"};
    TProperty<QString> Obs3{*this, "PED_OB3"};
    TProperty<QString> Obs4{*this, "PED_OB4"};
    TProperty<QString> Obs5{*this, "PED_OB5"};
    TProperty<QString> CategoriaFiscal{*this, "PED_CGF"};
    TProperty<QDateTime> DataInclusao{*this, "PED_UDI"};
    TProperty<int> Usuario{*this, "PED_USU"};
    TProperty<int> Integracao{*this, "PED_INT"};
    TEnumProperty<TSituacaoPedido> Situacao{*this, "PED_STS", SituacaoPedidoCodes};
    TEnumProperty<TStatusEcommerce> StatusEcommerce{*this, "PED_ECS", [this] { return &StatusCodes(); }};
    TProperty<int> FilialSolicitante{*this, "PED_FIS"};
    TEnumProperty<TTipoColaborador> TipoColaborador{*this, "PED_TCO", TipoColaboradorCodes};
    TProperty<Currency> PercComissao{*this, "PED_PCR"};
    TProperty<Currency> QtdeProducao{*this, "PED_QTP"};
    TProperty<Currency> QtdeEstoque{*this, "PED_QTR"};
    TProperty<Currency> QtdeEmpacotada{*this, "PED_QTC"};
    TProperty<Currency> QtdeEntrgue{*this, "PED_QTE"};
    TProperty<Currency> TotalDiferenciado{*this, "PED_TOD"};
    TProperty<int> FormaPagtoAdicional{*this, "PED_FPC", IfPositive};
    TProperty<int> Banco{*this, "PED_BCO", IfPositive};
    TProperty<Currency> Acrescimo{*this, "PED_ACR"};
    TProperty<Currency> PercOutrosAcrescimos{*this, "PED_POU"};
    TProperty<Currency> OutrosAcrescimos{*this, "PED_OUT"};
    TProperty<Currency> PercDescontoEspecial{*this, "PED_PDS"};
    TProperty<Currency> DescontoEspecial{*this, "PED_DSP"};
    TProperty<QString> DescontoProgressivo{*this, "PED_DPR"};
    TProperty<int> Transportador{*this, "PED_TRA", IfPositive};
    TEnumProperty<TSituacaoFrete> SituacaoFrete{*this, "PED_SFR", SituacaoFreteCodes};
    TProperty<Currency> PercDescontoCatFiscal{*this, "PED_POA"};
    TEnumProperty<TTipoItemNF> TipoItemNF{*this, "PED_NFI", TipoItemNFCodes};
    TProperty<QString> CobrancaAdicional{*this, "PED_CBA"};
    TProperty<QString> ObsProducao{*this, "PED_OPB"};
    TProperty<QString> ObsFinanceira{*this, "PED_OF1"};
    TProperty<QString> Marca{*this, "PED_MCA"};
    TProperty<QString> ObservacaoStatus{*this, "PED_OST"};
    TProperty<int> CondicaoPagtoAdicional{*this, "PED_CPA", IfPositive};
    TProperty<int> ConvenioCobranca{*this, "PED_CVC", IfPositive};
    TProperty<int> RedeContratoCartao{*this, "PED_CTC", IfPositive};
    TProperty<int> BandeiraCartao{*this, "PED_BAN", IfPositive};
    TProperty<int> FormaComissao{*this, "PED_FPR", IfPositive};
    TProperty<Currency> ValorFrete{*this, "PED_VFR"};
    TEnumProperty<TConfirma> AtualizaEstEcommerce{*this, "PED_ECO", ConfirmaCodes};
    TProperty<int> RepDispositivo{*this, "PED_RDS", IfPositive};
    TProperty<int> Ecommerce{*this, "PED_ECM", IfPositive};
    TProperty<int> IdFinalizacao{*this, "PED_IDF", IfPositive};
    TProperty<QString> Producao{*this, "PED_PCP"};
    TJoinedProperty Obs{*this, "PED_OBS", {&Obs1, &Obs2, &Obs3, &Obs4, &Obs5}};
    TProperty<int> PreVenda{*this, "PED_PVD", IfNotNegative};
    TProperty<QString> PackUtilizado{*this, "PED_PAK"};

private:
    static inline const TCodeTable<TTipoItemNF> TipoItemNFCodes{
        {{tinfNormal, "N"}, {tinfValorDiferenciado, "S"}, {tinfCategoriaValor, "C"}}, tinfNormal};
    static inline const TCodeTable<TStatusEcommerce> ShopStatusCodes{
        {{sePendente, 1}, {seAprovado, 2}, {seCancelado, 3}}, seFechado};
    static inline const TCodeTable<TStatusEcommerce> StoreStatusCodes{{{seFechado, 2},
                                                                       {seCancelado, 3},
                                                                       {seImportado, 4},
                                                                       {seImportadoCancelado, 5},
                                                                       {seAprovado, 6},
                                                                       {seAprovadoParcial, 7},
                                                                       {seReprovado, 8},
                                                                       {seReprovadoCliente, 9},
                                                                       {seFaturado, 10}},
                                                                      seImportado};

    const TCodeTable<TStatusEcommerce>& StatusCodes() const
    {
        return Ecommerce == StoreEcommerce ? StoreStatusCodes : ShopStatusCodes;
    }
};

/// One product of an order, with quantity, price and requested quantity for each of its sizes.
class TPedidoItens : public TControleMovto {
public:
    explicit TPedidoItens(TFirebirdConnection& conexao) : TControleMovto(conexao, "PEDIDOITENS", "GEN_PEI_COD") {}

    TProperty<int> Codigo{*this, "PEI_COD", GeneratedKey};
    TProperty<int> Pedido{*this, "PEI_PED"};
    TProperty<int> Empresa{*this, "PEI_EMP"};
    TProperty<int> Produto{*this, "PEI_PRO"};
    TProperty<int> Grade{*this, "PEI_GRD"};
    TSizeProperties<int> Qtde{*this, "PEI_Q"};
    TProperty<Currency> Quantidade{*this, "PEI_QTD"};
    TProperty<Currency> ValorUnitario{*this, "PEI_PRU"};
    TEnumProperty<TAtualizaEstEcommerce> AtualizaEstEcommerce{*this, "PEI_ECO", AtualizaEstEcommerceCodes};
    TProperty<QString> Observacao{*this, "PEI_OBS"};
    TProperty<QString> PrecoPorTamanho{*this, "PEI_PDT"};
    TSizeProperties<Currency> Valor{*this, "PEI_V"};
    TProperty<QString> IDEcommerce{*this, "PEI_IDE"};
    TProperty<int> Usuario{*this, "PEI_USU"};
    TSizeProperties<int> Sol{*this, "PEI_S"};
    TProperty<Currency> QuantidadeSolicitada{*this, "PEI_STA"};
};

/// The delivery address of an order.
class TPedidoEntrega : public TControleMovto {
public:
    explicit TPedidoEntrega(TFirebirdConnection& conexao) : TControleMovto(conexao, "PEDIDOENTREGA") {}

    TProperty<int> Pedido{*this, "PET_PED", Key};
    TProperty<QString> Inscricao{*this, "PET_INF"};
    TProperty<QString> Nome{*this, "PET_NOM"};
    TProperty<QString> Endereco{*this, "PET_END"};
    TProperty<int> Numero{*this, "PET_NRO"};
    TProperty<QString> Complemento{*this, "PET_CPL"};
    TProperty<QString> Bairro{*this, "PET_BAI"};
    TProperty<int> Municipio{*this, "PET_MUN"};
    TProperty<QString> Cep{*this, "PET_CEP"};
    TProperty<QString> DDD{*this, "PET_DDD"};
    TProperty<QString> Fone{*this, "PET_FON"};
    TProperty<QString> DDF{*this, "PET_DDF"};
    TProperty<QString> Comercial{*this, "PET_FAX"};
    TProperty<QString> DDC{*this, "PET_DDC"};
    TProperty<QString> Celular{*this, "PET_CEL"};
    TProperty<QString> Email{*this, "PET_EMA"};
};
