#pragma once

#include "erp/foundation/Changes.h"

/// What a running vendora is, what time it has, and how long it waits for others.
struct TVendoraOptions {
    QString Versao = {};
    QString Revisao = {};
    /// The local time.
    std::function<QDateTime()> Clock = [] { return QDateTime::currentDateTime(); };
    /// How long a shop may be silent.
    std::chrono::milliseconds ShopTimeout = std::chrono::minutes(1);
    /// The same for the central web service, which takes its time over a large bundle.
    std::chrono::milliseconds CentralTimeout = std::chrono::minutes(5);
    /// For a sale that is still open while changes are read.
    std::chrono::seconds Patience = UsualPatience;
    /// For another installation that is writing an order.
    std::chrono::seconds LockTimeout{60};
    /// For a position that the ERP is changing.
    std::chrono::seconds PositionTimeout{5};
};
