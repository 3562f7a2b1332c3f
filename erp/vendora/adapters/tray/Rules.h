#pragma once

#include "erp/vendora/orders/Rules.h"

namespace Tray {

/// Where Tray's orders are written differently from those of other shops. It has no state.
class TTrayRules : public TOrderRules {
public:
    TTrayRules();

    void MapPayment(const TIntegration& integration, TVOPagamento& pagamento) const override;
    TFoundItems FindItems(const TIntegration& integration, const QList<TVOPedidoItem>& items) const override;
    QString DescribeUnmappedSale(const TVOPedidoStatus& status) const override;
    std::optional<TVOEndereco> CustomerAddress(const TVOCliente& cliente) const override;

    void FillOrder(TPedido& head, const TIntegration& integration, const TVOPedido& pedido) const override;
    bool HasOrderDelivery(const TVOCliente& cliente) const override { return !cliente.Entrega.Rua.isEmpty(); }
    QString Identifier(const TOrderLine& line) const override;

    void FillSale(TMovimento& head, const TIntegration& integration, const TVOPedido& pedido) const override;
    bool HasInstalments(const TVOPedido& pedido, const TSaleSums& sums) const override;
    void FillSaleTotals(TMovimento& head, const TVOPedido& pedido, const TSaleSums& sums) const override;

    TFirebirdParams BranchColumns(const TVOPedido& pedido) const override;

    bool UpdatesBothKinds() const override { return true; }
    void FillOrderSituation(TPedido& head, const TVOPedidoStatus& status) const override;
    void FillSaleSituation(TMovimento& head, const TVOPedidoStatus& status) const override;
};

/// The lines of the shop's log for the form in which that integration writes its orders.
TOrderTexts TextsFor(const TVOEcommerce& settings);

} // namespace Tray
