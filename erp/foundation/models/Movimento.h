#pragma once

#include "erp/foundation/models/Properties.h"

enum class TFormaComissao { fcFaturamento, fcLiquidacao, fcConsulta, fcNaoComissionado };
using enum TFormaComissao;
inline const TCodeTable<TFormaComissao> FormaComissaoCodes{
    {{fcFaturamento, 1}, {fcLiquidacao, 2}, {fcConsulta, 3}, {fcNaoComissionado, 4}}, fcFaturamento};

enum class TSituacaoFinanceira { sfNaoGerar, sfAPagar, sfAReceber };
using enum TSituacaoFinanceira;
inline const TCodeTable<TSituacaoFinanceira> SituacaoFinanceiraCodes{
    {{sfNaoGerar, "N"}, {sfAPagar, "P"}, {sfAReceber, "R"}}, sfNaoGerar};

enum class TSituacaoMateriaPrima { smpReservado, smpConfirmado, smpPendente };
using enum TSituacaoMateriaPrima;
inline const TCodeTable<TSituacaoMateriaPrima> SituacaoMateriaPrimaCodes{
    {{smpReservado, "R"}, {smpConfirmado, "C"}, {smpPendente, "P"}}, smpReservado};

enum class TTipoItem { tiProduto, tiMateriaPrima, tiEquipamento };
using enum TTipoItem;
inline const TCodeTable<TTipoItem> TipoItemCodes{{{tiProduto, "P"}, {tiMateriaPrima, "M"}, {tiEquipamento, "E"}},
                                                 tiProduto};

enum class TTipoEstoque { teProprio, teSemEstoque, teMateriaPrima };
using enum TTipoEstoque;
inline const TCodeTable<TTipoEstoque> TipoEstoqueCodes{{{teProprio, "P"}, {teSemEstoque, "N"}, {teMateriaPrima, "M"}},
                                                       teSemEstoque};

/// The head of a movement of stock, such as a sale. Set `Empresa`, `Filial` and `TipoMovimento` before `Sequencial`.
class TMovimento : public TControleMovto {
public:
    enum class TOrigem {
        oriManual,
        oriEcommerce,
        oriTransferenciaEstoque,
        oriRemessaPCP,
        oriGrupoPCP,
        oriEntradaEstoquePCP,
        oriEntradasCompras,
        oriBalanco,
        oriRemessaConserto,
        oriDesmontagemSaida,
        oriDesmontagemEntrada
    };
    using enum TOrigem;
    static inline const TCodeTable<TOrigem> OrigemCodes{{{oriManual, 1},
                                                         {oriEcommerce, 20},
                                                         {oriTransferenciaEstoque, 21},
                                                         {oriRemessaPCP, 13},
                                                         {oriGrupoPCP, 14},
                                                         {oriEntradaEstoquePCP, 12},
                                                         {oriEntradasCompras, 22},
                                                         {oriBalanco, 10},
                                                         {oriRemessaConserto, 23},
                                                         {oriDesmontagemSaida, 24},
                                                         {oriDesmontagemEntrada, 25}},
                                                        oriManual};
    static int OrigemToInt(TOrigem origem) { return OrigemCodes.Number(origem); }
    static TOrigem IntToOrigem(int code) { return OrigemCodes.ValueOf(code); }
    static QString SituacaoMateriaPrimaToStr(TSituacaoMateriaPrima value)
    {
        return SituacaoMateriaPrimaCodes.Text(value);
    }
    static TSituacaoMateriaPrima StrToSituacaoMateriaPrima(const QString& code)
    {
        return SituacaoMateriaPrimaCodes.ValueOf(code);
    }

    explicit TMovimento(TFirebirdConnection& conexao) : TControleMovto(conexao, "MOVIMENTO", "GEN_MOV_COD") {}

    TProperty<int> Codigo{*this, "MOV_COD", GeneratedKey};
    TProperty<int> Empresa{*this, "MOV_EMP"};
    TProperty<int> Filial{*this, "MOV_FIL"};
    TProperty<int> LocalDeposito{*this, "MOV_LCD"};
    TProperty<int> OperacaoComercial{*this, "MOV_OPC"};
    TProperty<int> TipoMovimento{*this, "MOV_MOT"};
    TSequenceProperty Sequencial{*this, "MOV_SEQ", {&Empresa, &Filial, &TipoMovimento}};
    TEnumProperty<TOrigem> Origem{*this, "MOV_ORI", OrigemCodes};
    TProperty<int> Integracao{*this, "MOV_INT"};
    TEnumProperty<TSituacaoMovto> Situacao{*this, "MOV_SIT", SituacaoMovtoCodes};
    TProperty<int> Colaborador{*this, "MOV_COL"};
    TEnumProperty<TTipoColaborador> TipoColaborador{*this, "MOV_TCO", TipoColaboradorCodes};
    TProperty<int> Representante{*this, "MOV_REP"};
    TProperty<int> RepresentantePreposto{*this, "MOV_PRR"};
    TProperty<QDateTime> Emissao{*this, "MOV_DTE"};
    TProperty<QDateTime> Faturamento{*this, "MOV_DTF", IfPositive};
    TProperty<QString> Documento{*this, "MOV_DOC"};
    TProperty<Currency> TotalProdutos{*this, "MOV_TOP"};
    TProperty<Currency> Total{*this, "MOV_TOT"};
    TProperty<int> NumeroParcelas{*this, "MOV_NRP"};
    TEnumProperty<TConfirma> ComEntrada{*this, "MOV_CEN", ConfirmaCodes};
    TProperty<int> EmpresaPauta{*this, "MOV_EPT"};
    TProperty<int> CondicaoPagto{*this, "MOV_CDP"};
    TProperty<int> FormaPagto{*this, "MOV_FPA"};
    TProperty<QString> CFOP{*this, "MOV_CFO"};
    TProperty<int> Banco{*this, "MOV_BCO"};
    TProperty<Currency> PercAcrescimo{*this, "MOV_PAC"};
    TProperty<Currency> Acrescimo{*this, "MOV_ACR"};
    TProperty<Currency> PercOutrosAcrescimos{*this, "MOV_POU"};
    TProperty<Currency> OutrosAcrescimos{*this, "MOV_OUT"};
    TProperty<Currency> PercDesconto{*this, "MOV_PDE"};
    TProperty<Currency> Desconto{*this, "MOV_DES"};
    TEnumProperty<TSituacaoFrete> SituacaoFrete{*this, "MOV_SFR", SituacaoFreteCodes};
    TProperty<Currency> PercFreteReal{*this, "MOV_PFR"};
    TProperty<Currency> FreteReal{*this, "MOV_VFR"};
    TProperty<Currency> PercComissaoFrete{*this, "MOV_PCF"};
    TProperty<Currency> ComissaoFrete{*this, "MOV_VCF"};
    TProperty<Currency> PercFreteNota{*this, "MOV_PFN"};
    TProperty<Currency> FreteNota{*this, "MOV_VFN"};
    TProperty<Currency> PercFreteSubTributaria{*this, "MOV_PFS"};
    TProperty<Currency> FreteSubTributaria{*this, "MOV_VFS"};
    TProperty<Currency> PercFreteConhecimento{*this, "MOV_PFC"};
    TProperty<Currency> FreteConhecimento{*this, "MOV_VFC"};
    TEnumProperty<TSituacaoFinanceira> SituacaoFinanceiraFrete{*this, "MOV_SFF", SituacaoFinanceiraCodes};
    TProperty<int> ColaboradorFrete{*this, "MOV_COF"};
    TProperty<QDateTime> DataVencimentoFrete{*this, "MOV_DVF", IfPositive};
    TProperty<int> FormaPagtoFrete{*this, "MOV_FPF"};
    TProperty<Currency> PercFreteTransporte{*this, "MOV_PFT"};
    TProperty<Currency> FreteTransporte{*this, "MOV_VFT"};
    TProperty<Currency> BaseComissaoRepresentante{*this, "MOV_BCR"};
    TProperty<Currency> PercComissaoRepresentante{*this, "MOV_PCR"};
    TProperty<int> Transportador{*this, "MOV_TRA"};
    TProperty<QString> ColaboradorPlaca{*this, "MOV_CLP"};
    TProperty<QString> MotoristaTranspostador{*this, "MOV_MTR"};
    TProperty<QString> Obs1{*this, "MOV_OB1"};
    TProperty<QString> Obs2{*this, "MOV_OB2"};
    TProperty<QString> Obs3{*this, "MOV_OB3"};
    TProperty<QString> Obs4{*this, "MOV_OB4"};
    TProperty<QString> Obs5{*this, "MOV_OB5"};
    TProperty<int> Usuario{*this, "MOV_USU"};
    TProperty<Currency> PercServicos{*this, "MOV_PSE"};
    TProperty<Currency> Servicos{*this, "MOV_SER"};
    TProperty<QString> FreteNotaTotalPedidos{*this, "MOV_FNP"};
    TProperty<QString> CategoriaFiscal{*this, "MOV_CGF"};
    TProperty<int> FormaPagtoAdicional{*this, "MOV_FPC"};
    TProperty<Currency> TotalAdicional{*this, "MOV_TOA"};
    TProperty<Currency> PercAdicional{*this, "MOV_POA"};
    TProperty<Currency> TotalProdutosAdicional{*this, "MOV_TOD"};
    TEnumProperty<TTipoItemNF> TipoItemNF{*this, "MOV_NFI", TipoItemNFCodes};
    TEnumProperty<TConfirma> CobrancaAdicional{*this, "MOV_CBA", ConfirmaCodes};
    TProperty<int> LocalProducao{*this, "MOV_COP"};
    TProperty<QString> ConsumidorFinal{*this, "MOV_CSM"};
    TEnumProperty<TFormaComissao> FormaComissao{*this, "MOV_FPR", FormaComissaoCodes};
    TProperty<Currency> PercDescontoAdicional{*this, "MOV_PDA"};
    TProperty<Currency> DescontoAdicional{*this, "MOV_DAD"};
    TProperty<Currency> PercDescontoEspecial{*this, "MOV_PDS"};
    TProperty<Currency> DescontoEspecial{*this, "MOV_DSP"};
    TEnumProperty<TConfirma> DescontoProgressivo{*this, "MOV_DPR", ConfirmaCodes};
    TProperty<int> FilialDestino{*this, "MOV_FID"};
    TProperty<int> LocalDepositoDestino{*this, "MOV_LDD"};
    TProperty<int> Periodo{*this, "MOV_PER"};
    TProperty<int> Caixa{*this, "MOV_MCX"};
    TProperty<int> Guia{*this, "MOV_GUI"};
    TProperty<int> AdminCartao{*this, "MOV_ADC"};
    TProperty<int> TipoCartao{*this, "MOV_TCT"};
    TProperty<QString> StatusTransfEntrada{*this, "MOV_STS"};
    TProperty<QDateTime> DataOrigemTransfFilial{*this, "MOV_OFD", IfPositive};
    TProperty<int> PeriodoOrigemTransfFilial{*this, "MOV_OFP"};
    TProperty<int> LanctoOrigemTransfFilial{*this, "MOV_OFM"};
    TProperty<QString> TipoPauta{*this, "MOV_VAV"};
    TEnumProperty<TConfirma> RecebimentoFatura{*this, "MOV_REB", ConfirmaCodes};
    TEnumProperty<TConfirma> CalculaCustoPadrao{*this, "MOV_CCT", ConfirmaCodes};
    TProperty<int> ConvenioCobranca{*this, "MOV_CVC"};
    TProperty<QDateTime> PrevisaoEntrega{*this, "MOV_DTP", IfPositive};
    TEnumProperty<TConfirma> AcertoGuia{*this, "MOV_DAG", ConfirmaCodes};
    TEnumProperty<TSituacaoMateriaPrima> SitMatPrimaAlmoxarifado{*this, "MOV_SMA", SituacaoMateriaPrimaCodes};
    TProperty<QDateTime> DataBaixaComissaoGuia{*this, "MOV_DBG", IfPositive};
    TProperty<Currency> PercComissaoGuia{*this, "MOV_PCG"};
    TProperty<int> CondicaoPagtoAdicional{*this, "MOV_CPA"};
    TProperty<int> NotaFiscal{*this, "MOV_NFS"};
    TProperty<int> FretePagarPlano{*this, "MOV_FPP"};
    TProperty<QString> DocumentoFretePagar{*this, "MOV_DCF"};
    TProperty<QDateTime> DataHoraSaidaTransferencia{*this, "MOV_RTE", IfPositive};
    TProperty<int> Pagar{*this, "MOV_PAG"};
    TEnumProperty<TConfirma> RecebimentoFaturaFrete{*this, "MOV_REBF", ConfirmaCodes};
    TProperty<QString> DocumentoAdicional{*this, "MOV_DCA"};
    TProperty<int> Carga{*this, "MOV_CAR"};
    TProperty<int> COO{*this, "MOV_ECF"};
    TEnumProperty<TConfirma> CalculaAutomaticoValorDif{*this, "MOV_CAVD", ConfirmaCodes};
    TProperty<int> Colecao{*this, "MOV_CLO"};
    TProperty<QString> AutorizacaoTecVeviRevo{*this, "MOV_ATT"};
    TProperty<int> MovimentoPDV{*this, "MOV_PDV"};
    TEnumProperty<TStatusEcommerce> StatusEcommerce{*this, "MOV_ECS", StatusEcommerceCodes};
    TProperty<int> Integracao2{*this, "MOV_INT2"};
    TProperty<QString> Observacao{*this, "MOV_OBS"};

private:
    static inline const TCodeTable<TTipoItemNF> TipoItemNFCodes{
        {{tinfNormal, "N"}, {tinfValorDiferenciado, "S"}, {tinfCategoriaValor, "C"}, {tinfCategoriaQtde, "Q"}},
        tinfNormal};
    static inline const TCodeTable<TStatusEcommerce> StatusEcommerceCodes{
        {{sePendente, 1}, {seAprovado, 2}, {seCancelado, 3}}, seNaoRegistrado};
};

/// One product of a movement. Without `Emissao` it moves no stock.
class TMovimentoItens : public TControleMovto {
public:
    static QString TipoItemToStr(TTipoItem value) { return TipoItemCodes.Text(value); }
    static TTipoItem StrToTipoItem(const QString& code) { return TipoItemCodes.ValueOf(code); }
    static QString EstoqueToStr(TTipoEstoque value) { return TipoEstoqueCodes.Text(value); }
    static TTipoEstoque StrToTipoEstoque(const QString& code)
    {
        return TipoEstoqueCodes.Find(code).value_or(teProprio);
    }

    explicit TMovimentoItens(TFirebirdConnection& conexao) : TControleMovto(conexao, "MOVIMENTOITENS", "GEN_MOI_COD") {}

    TProperty<int> Codigo{*this, "MOI_COD", GeneratedKey};
    TProperty<int> Movimento{*this, "MOI_MOV"};
    TProperty<int> Empresa{*this, "MOI_EMP"};
    TProperty<int> Produto{*this, "MOI_PRO"};
    TProperty<int> Filial{*this, "MOI_FIL"};
    TProperty<int> LocalDeposito{*this, "MOI_LCD"};
    TProperty<QDateTime> Emissao{*this, "MOI_DTE"};
    TProperty<int> Grade{*this, "MOI_GRD", IfPositive};
    TSizeProperties<int> Qtde{*this, "MOI_Q"};
    TProperty<double> Quantidade{*this, "MOI_QTD"};
    TProperty<Currency> ValorUnitario{*this, "MOI_PRU"};
    TProperty<Currency> ValorComissao{*this, "MOI_PRC"};
    TProperty<QString> Obs1{*this, "MOI_OB1"};
    TProperty<QString> Obs2{*this, "MOI_OB2"};
    TProperty<QString> Obs3{*this, "MOI_OB3"};
    TEnumProperty<TTipoItem> TipoItem{*this, "MOI_TIP", TipoItemCodes};
    TEnumProperty<TSituacaoMovto> Situacao{*this, "MOI_SIT", SituacaoMovtoCodes};
    TEnumProperty<TTipoEstoque> TipoEstoque{*this, "MOI_ETQ", TipoEstoqueCodes};
    TProperty<int> Origem{*this, "MOI_ORI", IfPositive};
    TProperty<int> CertClassificacao{*this, "MOI_CER", IfPositive};
    TProperty<Currency> PercAliquotaIPI{*this, "MOI_IPP", IfPositive};
    TProperty<Currency> ValorAliquotaIPI{*this, "MOI_IPV", IfPositive};
    TProperty<Currency> PrecoNFItem{*this, "MOI_PNF", IfPositive};
    TProperty<int> ItemPedidoVenda{*this, "MOI_PEI", IfPositive};
    TProperty<Currency> AliquotaICMS{*this, "MOI_ICP", IfPositive};
    TProperty<Currency> ReducaoBaseICMS{*this, "MOI_RED", IfPositive};
    TProperty<int> Pagar{*this, "MOI_PAG", IfPositive};
    TProperty<int> MovimentoProducaoItens{*this, "MOI_MPI", IfPositive};
    TProperty<int> ItemXML{*this, "MOI_ITE", IfPositive};
    TProperty<QString> CST{*this, "MOI_CST"};
    TProperty<Currency> ValorBaseICMS{*this, "MOI_BAS", IfPositive};
    TProperty<Currency> ValorICMS{*this, "MOI_ICV", IfPositive};
    TProperty<int> MovimentoItens{*this, "MOI_MOI", IfPositive};
    TEnumProperty<TConfirma> PecaoPromocional{*this, "MOI_PMO", ConfirmaCodes};
    TProperty<int> OrdemProducao{*this, "MOI_POP", IfPositive};
    TProperty<int> ConsumoGrade{*this, "MOI_TAM"};
    TEnumProperty<TConfirma> ReservaEstoque{*this, "MOI_RES", ConfirmaCodes};
    TProperty<int> Parte_OrdemProducao{*this, "MOI_PRT", IfPositive};
    TProperty<int> Encaixe_OrdemProducao{*this, "MOI_ECX", IfPositive};
    TProperty<int> ItemFicha{*this, "MOI_FTI"};
    TProperty<Currency> ValorMovimento{*this, "MOI_VLM", IfPositive};
    TProperty<Currency> ValorCusto{*this, "MOI_CUS", IfPositive};
    TEnumProperty<TConfirma> CalculaCustoPadrao{*this, "MOI_CCT", ConfirmaCodes};
};

/// The delivery address of a movement.
class TMovimentoEntrega : public TControleMovto {
public:
    explicit TMovimentoEntrega(TFirebirdConnection& conexao) : TControleMovto(conexao, "MOVIMENTOENTREGA") {}

    TProperty<int> Movimento{*this, "MET_MOV", Key};
    TProperty<QString> Inscricao{*this, "MET_INF"};
    TProperty<QString> Nome{*this, "MET_NOM", UpperCased};
    TProperty<QString> Endereco{*this, "MET_END", UpperCased};
    TProperty<int> Numero{*this, "MET_NRO"};
    TProperty<QString> Complemento{*this, "MET_CPL", UpperCased};
    TProperty<QString> Bairro{*this, "MET_BAI", UpperCased};
    TProperty<int> Municipio{*this, "MET_MUN"};
    TProperty<QString> Cep{*this, "MET_CEP"};
    TProperty<QString> DDD{*this, "MET_DDD"};
    TProperty<QString> Fone{*this, "MET_FON"};
    TProperty<QString> DDF{*this, "MET_DDF"};
    TProperty<QString> Comercial{*this, "MET_FAX"};
    TProperty<QString> DDC{*this, "MET_DDC"};
    TProperty<QString> Celular{*this, "MET_CEL"};
    TProperty<QString> Email{*this, "MET_EMA"};
};

/// One instalment of a movement.
class TMovimentoParcelas : public TControleMovto {
public:
    explicit TMovimentoParcelas(TFirebirdConnection& conexao) : TControleMovto(conexao, "MOVIMENTOPARCELAS") {}

    TProperty<int> Movimento{*this, "MOP_MOV", Key};
    TProperty<int> Parcela{*this, "MOP_NRO", Key};
    TProperty<QDateTime> Emissao{*this, "MOP_DTE"};
    TProperty<QDateTime> Vencimento{*this, "MOP_DTV"};
    TProperty<Currency> Valor{*this, "MOP_VLR"};
    TEnumProperty<TTipoDoc> TipoDocumento{*this, "MOP_TIP", TipoDocCodes};
    TProperty<int> FormaPagto{*this, "MOP_FPA", IfPositive};
};
