#pragma once

#include "erp/vendora/orders/Mappings.h"

class TMovimento;

/// An order that the ERP cannot take until somebody has mapped its payment form or linked its items.
class EOrderRefused : public Exception {
public:
    using Exception::Exception;
};

/// Where a buyer's texts are cut in each row that holds them.
struct TBuyerWidths {
    TTextWidths Person = {};
    /// At the head office and in a branch.
    TTextWidths Customer = {};
    TTextWidths OrderDelivery = {};
    TTextWidths SaleDelivery = {.Rua = 59, .Complemento = 0};
};

/// As wide as the columns of a person are.
inline constexpr TTextWidths ColumnWidths{
    .Nome = 50, .Apelido = 15, .Email = 50, .Telefone = 10, .Rua = 40, .Bairro = 20, .Complemento = 20};

/// What the items of a sale add up to.
struct TSaleSums {
    /// Without regard to the quantities, which is what the ERP has always been given as the products' total.
    Currency UnitPrices;
    Currency Goods;
};

/// The points at which the one writer of orders asks the shop. This class has the answers of most shops; one that
/// differs derives from it. All of it runs in the order's transaction, so it asks no shop. Failures raise.
class TOrderRules {
public:
    explicit TOrderRules(const TBuyerWidths& widths = {}) : Widths(widths) {}
    virtual ~TOrderRules() = default;

    const TBuyerWidths Widths;

    // Before anything is written. Payment and items may raise EOrderRefused; unknown items that are answered are left
    // out.

    virtual void MapPayment(const TIntegration& integration, TVOPagamento& pagamento) const;
    virtual TFoundItems FindItems(const TIntegration& integration, const QList<TVOPedidoItem>& items) const;
    virtual QString DescribeUnmappedSale(const TVOPedidoStatus& status) const { return status.DescribeUnmapped(); }

    /// Finds or registers the buyer. Answers the person's code at the head office, and 0 in a branch.
    virtual int FindBuyer(const TIntegration& integration, const TVOCliente& cliente) const;
    /// For a new person's row as a customer; without one there is no such row.
    virtual std::optional<TVOEndereco> CustomerAddress(const TVOCliente& cliente) const;

    // An order of the head office. The head comes with what all shops share.

    virtual void FillOrder(TPedido& head, const TIntegration& integration, const TVOPedido& pedido) const;
    virtual bool HasOrderDelivery(const TVOCliente& /*cliente*/) const { return true; }
    /// For PEI_IDE, by which the shop's item is found again.
    virtual QString Identifier(const TOrderLine& line) const;

    // A sale.

    virtual void FillSale(TMovimento& head, const TIntegration& integration, const TVOPedido& pedido) const;
    virtual bool HasInstalments(const TVOPedido& pedido, const TSaleSums& sums) const;
    virtual void FillSaleTotals(TMovimento& head, const TVOPedido& pedido, const TSaleSums& sums) const;

    /// The head of an order of a branch.
    virtual TFirebirdParams BranchColumns(const TVOPedido& pedido) const;

    // When an open order or sale gets the shop's status.

    /// Otherwise only the kind that the integration imports now follows the shop.
    virtual bool UpdatesBothKinds() const { return false; }
    virtual void FillOrderSituation(TPedido& head, const TVOPedidoStatus& status) const;
    virtual void FillSaleSituation(TMovimento& head, const TVOPedidoStatus& status) const;
};

inline const TOrderRules UsualRules;
