#pragma once

#include "erp/services/tallyrun/MethodTable.h"

/// Sends the sales of a branch, with their items and instalments. Cancelled ones are never sent.
class TTorvaleApiVenda : public TMethodTable {
public:
    explicit TTorvaleApiVenda(const TStationRun& run) : TMethodTable(run, "venda") {}

    bool Post(int quantidade) const;

private:
    QByteArray Body(const TFirebirdRows& sales) const;
};
