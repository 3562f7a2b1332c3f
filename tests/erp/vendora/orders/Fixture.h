#pragma once

#include "tests/erp/vendora/adapters/woocommerce/Orders.h"
#include "tests/support/vendora/TestVendora.h"

/// The head office with a WooCommerce shop whose stock is up to date, so that a pass asks only about orders.
class TOrdersFixture : public testing::Test, public TTestVendora {
protected:
    using TTestVendora::Run;

    /// Integration 5 imports orders, 6 sales.
    explicit TOrdersFixture(int integration) : FIntegration(integration)
    {
        Activate(integration);
        Run("update ECOMMERCEESTOQUE set ECE_STS = 'S', ECE_STP = 'S'");
    }

    void PassWith(const QList<TWooOrder>& orders)
    {
        Shop.Play(WooReplies(orders));
        Pass();
    }
    QString ImportDate() const
    {
        return Value(QString("select ECO_DUI from ECOMMERCE where ECO_COD = %1").arg(FIntegration));
    }
    QString Orders() const { return Rows("select PED_INT from PEDIDO order by 1").join(' '); }
    bool ImportSucceeded() const { return Log().contains("Importação pedidos realizada com sucesso!"); }

private:
    int FIntegration;
};
