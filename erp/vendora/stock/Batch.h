#pragma once

// Stock and prices of the point of sale for shops that take them directly, at most ECO_QRT positions in a pass.

#include "erp/vendora/adapters/Shop.h"

namespace Setting {
/// "PYG" has no decimals.
inline const TSettingKey CurrencySymbol{"Ecommerce", "CurrencySymbol", "R$"};
} // namespace Setting

/// One product in one size.
struct TStockPosition {
    int Produto = 0;
    /// What the shop knows it by: the model's code where the ERP counts by models, else the product's.
    int Modelo = 0;
    int Cor = 0;
    /// 0 for a product without sizes.
    int Tamanho = 0;
    /// The branch, as its database numbers itself.
    int Propriedade = 0;
    qint64 Stamp = 0;
    Currency Preco = {};
    Currency Promocao = {};
    /// Whole pieces, less the reserve and what open orders hold; may be negative.
    qint64 Quantidade = 0;
};

/// In the order of the stamps.
using TStockBatch = TChanges<QList<TStockPosition>>;

/// Selects the positions that are due and, if there are any, hands them to `send`, whose text is logged.
QString AtualizaEstoqueLote(TShopSession& session, QString (*send)(TShopSession&, const TStockBatch&));
/// The step around a function that calls AtualizaEstoqueLote.
TShopStep BatchStep(QString (*run)(TShopSession&));

/// Once the shop has the batch: unlinks the positions that it refused and moves the mark, in one transaction.
void ConfirmBatch(const TShopSession& session, const TStockBatch& batch, const QList<TStockPosition>& refused = {});

/// With a point, and the decimals of the installation's currency.
QString FormataValor(const TSettings& settings, Currency amount);
