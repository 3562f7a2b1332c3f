#pragma once

#include "erp/foundation/models/Movimento.h"
#include "erp/vendora/orders/Pedido.h"

/// What the items of a sale add up to.
struct TSaleSums {
    /// Without regard to the quantities, which is what the ERP has always been given as the products' total.
    Currency UnitPrices;
    Currency Goods;
};

/// An order as a sale of the head office. Everything here writes in the caller's transaction.
struct TDAOVenda {
    /// A whole sale, whose status and payment have been mapped.
    static void Gerar(const TIntegration& integration, const TVOPedido& pedido);

    /// What the head is for every shop; the caller adds its own and inserts it.
    static void FillHead(TMovimento& head, const TIntegration& integration, const TVOPedido& pedido, int colaborador);
    /// These two take an inserted head.
    static TSaleSums GravaItens(const TIntegration& integration, const TMovimento& head,
                                const QList<TOrderLine>& lines);
    /// In whole cents; the first instalment takes what does not divide.
    static void GravaParcelas(const TIntegration& integration, const TMovimento& head, Currency total, int parcelas);

    /// The sales that are still open, with `Codigo` and `Integracao`.
    static QList<TVOPedido> Status(const TIntegration& integration);
    static void Atualizar(const TIntegration& integration, const TVOPedido& pedido);
};

/// The day itself, or the Monday after a weekend.
QDate ProximoDiaUtil(QDate day);
