#pragma once

#include <QDate>
#include <QList>

/// What became of an order of a shop's listing.
enum class TOrderFate {
    /// Its status is not one that is imported, and it will be listed again when that changes.
    Unwanted,
    InTheErp,
    /// It is waiting for a status that is imported, or for somebody to map its payment form or link an item.
    MayStillCome,
    Failed
};

struct TListedDay {
    /// The day by which the shop lists the order; invalid when that is unreadable.
    QDate Day;
    TOrderFate Fate;
};

/// How long an order that may still come is kept in the listing.
inline constexpr int DaysToWaitForAnOrder = 10;

/// The day from which the next pass lists: that of the newest order in the ERP, but not past today or an order
/// that is still to be imported, and never before `last`, which may be invalid.
QDate NextImportDate(QDate last, QDate today, const QList<TListedDay>& orders);
