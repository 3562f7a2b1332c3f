#pragma once

// What the ERP has done with imported orders since the mark ECO_UAP, for shops that want to hear of it.

#include "erp/vendora/orders/Integration.h"

struct TItemChange {
    /// The shop's code of the item.
    qint64 Integracao = 0;
    qint64 Fulfilled = 0;
};

struct TOrderChange {
    qint64 Stamp = 0;
    /// The shop's number of the order.
    qint64 Integracao = 0;
    qint64 Status = 0;
    /// In a branch only those that have changed.
    QList<TItemChange> Items = {};
};

/// In the order of the stamps.
using TOrderChanges = TChanges<QList<TOrderChange>>;

TOrderChanges ReadOrderChanges(const TIntegration& integration);
/// Once the shop has the changes up to that one: moves the mark, unless a transaction that is open holds it.
void ConfirmOrderChanges(const TIntegration& integration, const TOrderChanges& changes, const TOrderChange& last);
