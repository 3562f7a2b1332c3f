#pragma once

#include "erp/services/tallyrun/MethodTable.h"

/// Sends the sales of a branch, with their items and instalments. Cancelled ones are never sent.
class TTorvaleApiVenda : public TMethodTable {
public:
    explicit TTorvaleApiVenda(const TStationRun& run) : TMethodTable(run, "venda") {}

    bool Post(int quantidade) const;

    static const QString SaleColumns, SaleJoins;
    /// Both end where the condition on the sales follows.
    static const QString SelectItems, SelectInstalments;

private:
    QByteArray Body(const TFirebirdRows& sales) const;
};
