#include "erp/vendora/orders/ImportDate.h"

QDate NextImportDate(QDate last, QDate today, const QList<TListedDay>& orders)
{
    // An invalid date lies before all others.
    QDate newest;
    QDate limit = today;
    for (const auto& [day, fate] : orders) {
        const bool isAwaited = fate == TOrderFate::MayStillCome && day.daysTo(today) <= DaysToWaitForAnOrder;
        if (fate == TOrderFate::InTheErp)
            newest = std::max(newest, day);
        else if (fate == TOrderFate::Failed || isAwaited)
            limit = std::min(limit, day);
    }
    return std::max(last, std::min(newest, limit));
}
