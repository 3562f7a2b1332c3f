#pragma once

#include "erp/vendora/adapters/Shop.h"
#include "erp/vendora/stock/Position.h"

/// Which of the shop's ids a request needs. A position that lacks one is not selected.
enum class TNeededIds { None, OfSize, OfSizeAndProduct };

/// Where the shops' selections differ.
struct TSelection {
    TNeededIds Ids = TNeededIds::OfSize;
    /// Also the prices of the list ECO_PTA.
    bool SecondList = false;
    /// The list ECO_PPD stands in for a missing ECO_PAT.
    bool FallbackList = false;
    bool PromotionDates = false;
    bool PricesPerSize = false;
    /// Otherwise at most ECO_QRTE positions.
    bool Unlimited = false;
    /// For a shop that leaves the flag of a kind that is switched off as it is.
    bool OnlyKindsSwitchedOn = false;
};

/// Which flags of a position are settled.
struct TTaken {
    bool Stock = true;
    bool Price = true;
};
inline constexpr TTaken TakesAll;

/// The head office's positions whose stock or price waits to be sent. It lives for one push, on the service's
/// thread. Failures of the database raise.
class TPendingPositions {
public:
    TPendingPositions(const TShopSession& session, const TSelection& selection);

    /// By product and size, going round from behind the last one tried, so that those which fail block no others.
    QList<TStockPosition> Select() const;
    void ResumeAfter(const TStockPosition& position) const;

    /// False when the position has changed since it was read, or is being changed: then it stays pending.
    bool MarkSent(const TStockPosition& position, TTaken taken = {}) const;

private:
    QList<TStockPosition> SelectWhere(const QString& range, TPositionKey bound) const;
    QString PendingCondition() const;
    void ReadPrices(const TFirebirdRow& row, TStockPosition& position) const;
    bool HasSamePrices(const TStockPosition& position) const;

    const TShopSession& FSession;
    const TSelection FSelection;
    /// The price columns and all that follows them, up to the condition for this integration.
    const QString FPricesAndSource;
};
