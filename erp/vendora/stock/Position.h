#pragma once

#include "platform/firebird/Rows.h"

/// How long a promotion lasts that has no last day.
inline constexpr int PromotionDays = 365;

/// What a price list says about a product.
struct TListPrice {
    Currency Preco = {};
    /// 0 without a promotion.
    Currency Promocao = {};
    /// Invalid where the promotion has no such day, or the shop takes none.
    QDate PromoInicio = {};
    QDate PromoFim = {};

    bool HasPromotion() const { return Promocao > Currency(); }
    bool operator==(const TListPrice&) const = default;
};

inline std::optional<TListPrice> PriceOf(const TFirebirdField& preco, const TFirebirdField& promocao)
{
    return preco.IsNull() ? std::nullopt : std::optional(TListPrice{preco.AsCurrency(), promocao.AsCurrency()});
}

/// The flags and the quantity of a position at the head office, as they were read.
struct TPositionState {
    QString StockFlag = {};
    QString PriceFlag = {};
    Currency Stock = {};

    bool IsStockPending() const { return StockFlag == u'A'; }
    bool IsPricePending() const { return PriceFlag == u'A'; }
};

/// One product in one size.
struct TStockPosition {
    int Produto = 0;
    /// The model's code where the ERP counts by models, else the product's.
    int Modelo = 0;
    /// The model's composed code.
    QString Referencia = {};
    int Cor = 0;
    int Grade = 0;
    /// 0 for a product without sizes.
    int Tamanho = 0;
    /// The branch, as its database numbers itself.
    int Propriedade = 0;
    /// The shop's ids of this size and of the product; 0 for none.
    qint64 Integracao = 0;
    qint64 IntegracaoProduto = 0;
    /// Whole pieces, less the reserve and what open orders hold; may be negative.
    qint64 Quantidade = 0;
    /// Missing when nobody has entered a price, which is not a price of 0.
    std::optional<TListPrice> Price = {};
    std::optional<TListPrice> SecondPrice = {};

    /// Only at the point of sale.
    qint64 Stamp = 0;
    /// Only at the head office.
    TPositionState State = {};
};
