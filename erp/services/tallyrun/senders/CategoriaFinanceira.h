#pragma once

#include "erp/services/tallyrun/MethodTable.h"

/// Sends the financial categories of the head office. They are not in the outbox: each company's EMP_UACF marks how
/// far their change counters were accepted.
class TTorvaleApiCategoriaFinanceira : public TMethodTable {
public:
    explicit TTorvaleApiCategoriaFinanceira(const TStationRun& run) : TMethodTable(run, "categoriafinanceira") {}

    bool Post(int quantidade) const;
    /// The API's own text about one category.
    QString get(int codigo) const;
};

/// Sends what each customer owes, by origin, and reads that back for one customer.
class TTorvaleApiCategoriaFinanceiraSaldo : public TMethodTable {
public:
    explicit TTorvaleApiCategoriaFinanceiraSaldo(const TStationRun& run) : TMethodTable(run, "categoriafinanceirasaldo")
    {}

    bool Post(int quantidade) const;

    /// Of the customer that `get` asks for.
    QString Tipo, Inscricao;
    /// The API's own text. It also fills the three totals.
    QString get();
    Currency TotalReceber, TotalCheque, TotalConsignado;
};
