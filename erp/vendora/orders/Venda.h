#pragma once

#include "erp/vendora/orders/Pedido.h"

/// An order as a sale of the head office. Everything here writes in the caller's transaction.
struct TDAOVenda {
    /// A whole sale, whose status and payment have been mapped.
    static void Gerar(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido,
                      const QList<TOrderLine>& lines);

    /// The sales that are still open, with `Codigo` and `Integracao`.
    static QList<TVOPedido> Status(const TIntegration& integration);
    /// Writes only what differs.
    static void Atualizar(const TIntegration& integration, const TOrderRules& rules, const TVOPedido& pedido);
};

/// The day itself, or the Monday after a weekend.
QDate ProximoDiaUtil(QDate day);
