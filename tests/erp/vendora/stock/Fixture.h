#pragma once

#include "tests/support/vendora/TestVendora.h"

#include <QRegularExpression>

/// An installation whose one integration is served by a shop that takes all stock.
class TStockSite : public TTestVendora {
public:
    /// Integration 5 at the head office, 8 at the point of sale.
    explicit TStockSite(const QString& shop, TTestDatabase edition = TTestDatabase::Lantix) : TTestVendora(edition)
    {
        const QHash<QString, int> platforms{
            {"nuvende", 8}, {"lojaintegrada", 9}, {"woocommerce", 10}, {"mkommerce", 11}};
        Options.PositionTimeout = std::chrono::seconds(1);
        Shop.Play(RepliesOf(shop));
        Run("delete from ECOMMERCESTATUS");
        Activate(edition == TTestDatabase::Lantix ? 5 : 8,
                 QString("ECO_PLA = %1, ECO_TOK = 'app cred 2', ECO_URL = '%2'")
                     .arg(QString::number(platforms[shop]), Shop.Url(shop == "nuvende" ? "" : "/")));
    }

    /// The requests of one pass that carry stock or prices.
    QStringList Pushed()
    {
        Pass();
        return Shop.TakeRequests().filter(QRegularExpression("^(PUT|POST /editarProduto)"));
    }
    /// The shop's ids of the positions that still have a flag raised.
    QString Pending() const
    {
        return Rows("select ECE_IDI from ECOMMERCEESTOQUE where ECE_ECO = 5 and 'A' in (ECE_STS, ECE_STP) order by 1")
            .join(' ');
    }
    void RaiseAllFlags() const { Run("update ECOMMERCEESTOQUE set ECE_STS = 'A', ECE_STP = 'A'"); }
};
