#pragma once

// Orders in the two shapes that the ERP's editions have. Everything here writes in the caller's transaction.

#include "erp/vendora/orders/Mappings.h"

/// An order that the ERP cannot take until somebody has mapped its payment form or linked its items.
class EOrderRefused : public Exception {
public:
    using Exception::Exception;
};

/// The lines of an order that the head office can take; raises EOrderRefused otherwise.
QList<TOrderLine> RequireLines(const TIntegration& integration, const TVOPedido& pedido);

/// The item rows of one order at the head office, where all sizes of a product share a row.
class TOrderItemRows {
public:
    /// The head has been inserted.
    TOrderItemRows(const TIntegration& integration, const TPedido& head)
        : FErp(integration.Erp), FPedido(head.Codigo), FEmpresa(head.Empresa)
    {}

    bool Has(int produto) const { return FRows.contains(produto); }
    /// `identifier` is appended to the row's PEI_IDE, by which the shop's item is found again.
    void Add(const TOrderLine& line, const QString& identifier);

private:
    TFirebirdConnection& FErp;
    int FPedido;
    int FEmpresa;
    std::map<int, TPedidoItens> FRows;
};

struct TDAOPedido {
    /// These write a whole order, whose status and payment have been mapped.
    static void Matriz(const TIntegration& integration, const TVOPedido& pedido);
    static void Filial(const TIntegration& integration, const TVOPedido& pedido);

    /// What the head office's head is for every shop; the caller adds its own and inserts it.
    static void FillHead(TPedido& head, const TIntegration& integration, const TVOPedido& pedido, int colaborador);

    /// Inserts a branch's head: the given columns, with a new code and this integration. Answers the code.
    static int InsertBranchHead(const TIntegration& integration, const TFirebirdParams& columns);
    static TFirebirdParams BranchColumns(const TVOPedido& pedido, const TVOCliente& cliente);
    static void InsertBranchItem(const TIntegration& integration, int pedido, const TOrderLine& line);

    /// The orders that are still open, with `Codigo` and `Integracao`.
    static QList<TVOPedido> Status(const TIntegration& integration);
    static void Atualizar(const TIntegration& integration, const TVOPedido& pedido);
};

/// From rows that hold the ERP's code and the shop's number.
QList<TVOPedido> OpenOrdersOf(const TFirebirdRows& rows);

struct TDAOProvider {
    static int GeraCodigo(const TIntegration& integration, const QString& generator);
};
