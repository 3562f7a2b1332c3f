#pragma once

#include "erp/vendora/orders/Rules.h"

namespace Store {

// The store's codes for what a branch confirms.

inline constexpr int StatusImported = 4;
inline constexpr int StatusImportedBefore = 5;

/// Where the store's orders are written differently from those of other shops: they have no payment, and name the
/// ERP's own products. It lives for one order.
class TStoreRules : public TOrderRules {
public:
    /// At the head office, a buyer who is new is registered from what the store says about these users.
    explicit TStoreRules(QList<TVOCliente> users = {});

    void MapPayment(const TIntegration&, TVOPagamento&) const override {}
    TFoundItems FindItems(const TIntegration& integration, const QList<TVOPedidoItem>& items) const override;
    int FindBuyer(const TIntegration& integration, const TVOCliente& cliente) const override;
    std::optional<TVOEndereco> CustomerAddress(const TVOCliente& cliente) const override { return cliente.Entrega; }

    void FillOrder(TPedido& head, const TIntegration& integration, const TVOPedido& pedido) const override;
    QString Identifier(const TOrderLine& line) const override;
    TFirebirdParams BranchColumns(const TVOPedido& pedido) const override;

private:
    void ImportaClientesStore(const TIntegration& integration, const TVOCliente& cliente) const;

    const QList<TVOCliente> FUsers;
};

} // namespace Store
