#pragma once

// An order as every shop hands it to the ERP. Texts have their whole length here; Cut gives what fits the columns.

#include "erp/foundation/models/Pedido.h"

/// How many characters of a buyer's texts are kept.
struct TTextWidths {
    int Nome = 49;
    int Apelido = 14;
    int Email = 49;
    int Telefone = 9;
    int Rua = 39;
    int Bairro = 19;
    int Complemento = 19;
};

struct TVOPedidoStatus {
    /// As the shop calls it.
    QString Id = {};
    QString Descricao = {};
    TStatusEcommerce StatusORM = seErro;
    TSituacaoPedido SituacaoORM = spErro;

    /// "X" for a situation without a code.
    QString GetSituacaoAsString() const;
    QString DescribeUnmapped() const { return "Status Ecommerce '" + Id + "' não cadastrado, verifique!"; }
};

struct TVOPagamento {
    int Id = 0;
    /// The payment form as the shop calls it.
    QString Descricao = {};
    int QuantidadeParcela = 0;
    Currency ValorPago = {};
    QString Observacao = {};
    /// The ERP's payment form, 0 for none, and its payment condition.
    int ORMForma = 0;
    int ORMCondicao = 0;

    int GetQuantidadeParcela() const { return std::max(QuantidadeParcela, 1); }
    QString GetDescricao() const { return Descricao.left(49); }
    QString GetDescricaoORM() const { return Descricao.toUpper(); }
    QString GetObservacao() const { return Observacao.left(59); }
};

struct TVOEndereco {
    QString Rua = {};
    int Numero = 0;
    QString Bairro = {};
    QString Complemento = {};
    QString Cep = {};
    QString Estado = {};
    QString Cidade = {};
    int Pais = 1;
    /// The official number of the municipality, where the shop knows it.
    QString IBGE = {};

    void SetCep(const QString& text);
    /// 0 for a text that is no number, such as "s/n".
    void SetNumero(const QString& text);
    TVOEndereco Cut(const TTextWidths& widths) const;
};

struct TVOCliente {
    /// CPF or CNPJ, digits only.
    QString Documento = {};
    /// Where the shop says which of the two it is; otherwise its length does.
    QString TipoDocumento = {};
    QString RG = {};
    QString Email = {};
    QDateTime Nascimento = {};
    QDateTime Cadastro = {};
    QString InscricaoEstadual = {};
    QString InscricaoMunicipal = {};
    QString Nome = {};
    QString Apelido = {};
    QString Telefone = {};
    QString TelefoneDDD = {};
    QString Celular = {};
    QString CelularDDD = {};
    TVOEndereco Endereco = {};
    TVOEndereco Entrega = {};
    TVOEndereco Cobranca = {};
    /// Where the buyer usually has goods sent, if the shop tells that apart from this order's address.
    std::optional<TVOEndereco> EntregaHabitual = {};
    int Privilegio = 0;

    void SetDocumento(const QString& text);
    QString GetTipoDocumento() const;
    /// "S" for a company.
    QString GetContribuinte() const { return GetTipoDocumento() == "CPF" ? "N" : "S"; }
    /// The first two digits are the area code, which counts only with a number behind it.
    void SetTelefoneDDD(const QString& text);
    void SetCelularDDD(const QString& text);
    TVOCliente Cut(const TTextWidths& widths) const;
};

struct TVOPedidoItem {
    /// The shop's code of the product; for some shops it is the ERP's composed code.
    QString ProdutoComposto = {};
    QString ProdutoCodigo = {};
    /// The shop's id of the product in this size; 0 for none.
    qint64 Integracao = 0;
    int Quantidade = 0;
    /// Of one piece.
    Currency Valor = {};
    /// What was asked for, where that is not `Quantidade`.
    std::optional<int> Solicitada = {};
    /// From a shop that knows the ERP's code of the product and the position of the size.
    int ProdutoErp = 0;
    int TamanhoErp = 0;

    /// For log and mail.
    QString Describe() const;
};

/// A shop knows a seller by the ERP's code or by the nickname, if at all.
struct TVOVendedor {
    std::optional<int> Codigo = {};
    QString Apelido = {};
};

struct TVOPedido {
    /// The shop's number of the order.
    int Integracao = 0;
    /// The ERP's code of the order or sale, once it has one.
    int Codigo = 0;
    bool IsSale = false;
    QDate Emissao = {};
    Currency Total = {};
    Currency Desconto = {};
    /// That of a coupon.
    Currency DescontoAdicional = {};
    Currency Acrescimo = {};
    Currency PercentualDesconto = {};
    Currency PercentualDescontoAdicional = {};
    Currency PercentualAcrescimo = {};
    Currency Frete = {};
    QString Observacao = {};
    TVOPedidoStatus Status = {};
    TVOPagamento Pagamento = {};
    TVOCliente Cliente = {};
    QList<TVOPedidoItem> Items = {};
    TVOVendedor Vendedor = {};

    // Only the maker's store has these.

    /// Of the user who entered the order.
    QString DocumentoOrigem = {};
    int Filial = 0;
    int FilialEntrega = 0;
    int PreVenda = 0;

    TSituacaoFrete GetSituacaoFrete() const { return Frete > Currency() ? sftPago : sftAPagar; }

    // For these two an empty text is today, and an unreadable one raises EConvertError.

    /// "dd/mm/yyyy".
    void SetEmissaoStrToDate(const QString& text);
    /// The day in UTC, if the text names a zone.
    void SetEmissaoISO8601ToDate(const QString& text);
    void SetEmissaoUnixToDate(qint64 seconds);
};

/// A buyer's date as "dd/mm/yyyy", in ISO 8601 or in seconds since 1970; invalid when it is none of these.
QDateTime ReadBuyerDate(const QString& text);

/// Raises EConvertError for a text that is no number.
Currency ReadAmount(const QString& text);
Currency FromCents(qint64 cents);
/// `part` in percent of `whole`, halves rounded to even; 0 when the whole is 0.
Currency Percentual(Currency part, Currency whole);
/// The same with halves rounded away from zero.
Currency PercentualComercial(Currency part, Currency whole);
