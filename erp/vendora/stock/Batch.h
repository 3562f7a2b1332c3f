#pragma once

// Stock and prices of the point of sale for shops that take them directly, at most ECO_QRT positions in a pass.

#include "erp/vendora/adapters/Shop.h"
#include "erp/vendora/stock/Position.h"

namespace Setting {
/// "PYG" has no decimals.
inline const TSettingKey CurrencySymbol{"Ecommerce", "CurrencySymbol", "R$"};
} // namespace Setting

/// In the order of the stamps, unless an open change holds the mark.
using TStockBatch = TChanges<QList<TStockPosition>>;

enum class TBatchOf { AllPositions, LinkedPositions };

/// What is due; all of it when ECO_QRT is 0. While a change is open the mark has to stay, so the batches go round
/// from behind the last position tried.
TStockBatch SelectBatch(const TShopSession& session, TBatchOf positions);
/// To be called with the last position of the batch that was tried.
void ContinueBehind(const TShopSession& session, const TStockPosition& tried);

/// Selects the positions that are due and, if there are any, hands them to `send`, whose text is logged.
QString AtualizaEstoqueLote(TShopSession& session, QString (*send)(TShopSession&, const TStockBatch&));
/// The step around a function that calls AtualizaEstoqueLote.
TShopStep BatchStep(QString (*run)(TShopSession&));

/// Once the shop has the batch: unlinks the positions that it refused and moves the mark, in one transaction.
void ConfirmBatch(const TShopSession& session, const TStockBatch& batch, const QList<TStockPosition>& refused = {});
/// Moves the mark past the batch. Those that failed get a new stamp, so that they come last in the next pass.
void ConfirmBatchAndRequeue(const TShopSession& session, const TStockBatch& batch, const QList<TStockPosition>& failed);

/// With a point, and the decimals of the installation's currency.
QString FormataValor(const TSettings& settings, Currency amount);
