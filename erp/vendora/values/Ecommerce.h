#pragma once

#include <QString>

/// The values of ECOMMERCE.ECO_PLA.
enum class TEnumPlataforma {
    Nenhum,
    Magento,
    Mooving,
    Dafiti,
    NitroStore,
    Idealize,
    TorvaleStore,
    Tray,
    Nuvende,
    LojaIntegrada,
    WooCommerce,
    MKommerce
};

/// What a shop's orders become in the ERP.
enum class TEnumTipoImportacao { Nenhum, Venda, Pedido };

/// The settings of one integration: a row of ECOMMERCE.
struct TVOEcommerce {
    int ID = 0;
    int Empresa = 1;
    int Filial = 1;
    /// The database is of the point-of-sale edition, whatever its branch is numbered.
    bool PontoDeVenda = false;
    QString URL = {};
    QString Token = {};
    QString Usuario = {};
    int FilialFaturamento = 1;
    int Pauta = 0;
    int PautaAuxiliar = 0;
    int Transportador = 0;
    int Representante = 0;
    int OperacaoComercial = 0;
    TEnumTipoImportacao TipoImportacao = TEnumTipoImportacao::Pedido;
    TEnumPlataforma Plataforma = TEnumPlataforma::Nenhum;
    int QuantidadeRegistroTransmitir = 250;
    QString SincronizaPauta = {};   ///< "S" to send prices
    QString SincronizaEstoque = {}; ///< "S" to send stock
    int UltimaAtualizacaoEtqOnline = 0;
    int UltimaPublicacaoProOnline = 0;
    /// The one invoice to send, whether it was sent before or not; 0 for all that are pending.
    int NotaFiscal = 0;

    bool ImportsSales() const { return TipoImportacao == TEnumTipoImportacao::Venda; }
    bool SendsPrices() const { return SincronizaPauta == u'S'; }
    bool SendsStock() const { return SincronizaEstoque == u'S'; }

    /// The head office's tables have a company column, and another shape of orders.
    bool isMatriz() const { return Filial < 2 && !PontoDeVenda; }

    void SetTipoImportacao(const QString& letter)
    {
        using enum TEnumTipoImportacao;
        TipoImportacao = letter == "V" ? Venda : letter == "P" ? Pedido : Nenhum;
    }
    void SetPlataforma(int number)
    {
        Plataforma = TEnumPlataforma(number >= 1 && number <= int(TEnumPlataforma::MKommerce) ? number : 0);
    }
};
