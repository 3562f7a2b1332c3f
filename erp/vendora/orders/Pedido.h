#pragma once

// Orders in the two shapes that the ERP's editions have. Everything here writes in the caller's transaction.

#include "erp/vendora/orders/Rules.h"

/// The item rows of one order at the head office, where all sizes of a product share a row.
class TOrderItemRows {
public:
    /// The head has been inserted.
    TOrderItemRows(const TIntegration& integration, const TPedido& head) : FIntegration(integration), FHead(head) {}

    /// `identifier` is appended to the row's PEI_IDE, by which the shop's item is found again.
    void Add(const TOrderLine& line, const QString& identifier);

private:
    void Begin(TPedidoItens& row, const TOrderLine& line) const;

    const TIntegration& FIntegration;
    const TPedido& FHead;
    std::map<int, TPedidoItens> FRows;
};

struct TDAOPedido {
    /// These write a whole order, whose status and payment have been mapped.
    static void Matriz(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido,
                       const QList<TOrderLine>& lines);
    static void Filial(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido,
                       const QList<TOrderLine>& lines);

    /// What the head office's head is for every shop; the caller adds its own and inserts it.
    static void FillHead(TPedido& head, const TIntegration& integration, const TVOPedido& pedido, int colaborador);

    /// Inserts a branch's head: the given columns, with a new code and this integration. Answers the code.
    static int InsertBranchHead(const TIntegration& integration, const TFirebirdParams& columns);
    static void InsertBranchItem(const TIntegration& integration, int pedido, const TOrderLine& line);

    /// The orders that are still open, with `Codigo` and `Integracao`.
    static QList<TVOPedido> Status(const TIntegration& integration);
    /// Writes only what differs.
    static void Atualizar(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido);
};

/// From rows that hold the ERP's code and the shop's number.
QList<TVOPedido> OpenOrdersOf(const TFirebirdRows& rows, TEnumTipoImportacao kind);

struct TDAOProvider {
    static int GeraCodigo(const TIntegration& integration, const QString& generator);
};
