#pragma once

#include "erp/vendora/adapters/tray/Connection.h"
#include "tests/support/vendora/TestVendora.h"

/// An order for a test that needs many; by default a pending one that the test database can take.
struct TTrayOrder {
    int Id;
    QString Modified = "2026-03-02";
    int Status = 1;
    QString Payment = R"("payment_method":"boleto","payment_method_id":"80","installment":"3")";
    QString Items = R"({"ProductsSold":{"product_id":"90","variant_id":"901","quantity":"1","price":"100.00"}})";
    QString Customer = R"("name":"Ana","cpf":"123.456.789-09","cnpj":"")";
    /// Further members of the order.
    QString Members = R"("total":"100.00","partial_total":"100.00","coupon":[])";

    QString Summary() const
    {
        return QString(R"("id":"%1","modified":"%2 10:00:00","OrderStatus":{"id":"%3"})")
            .arg(QString::number(Id), Modified, QString::number(Status));
    }
    QString Detail() const
    {
        return QString(R"({"Order":{%1,"date":"2026-03-02","estimated_delivery_date":"0000-00-00",%2,)"
                       R"("ProductsSold":[%3],"Customer":{%4},%5,}})")
            .arg(Summary(), Payment, Items, Customer, Members);
    }
};

/// An installation whose one integration is served by Tray. Status 1 is pending, 2 paid and 3 cancelled.
class TTraySite : public TTestVendora {
public:
    /// Integration 5 imports orders, 6 sales; 7 is at the point of sale.
    explicit TTraySite(int integration)
        : TTestVendora(integration == 7 ? TTestDatabase::Merrant : TTestDatabase::Lantix)
    {
        Now = QDateTime({2026, 3, 2}, {12, 0});
        Home.Set(Setting::TrayConsumerKey, "secret-key");
        Home.Set(Setting::TrayConsumerSecret, "secret-secret");
        Home.Set(Setting::TrayPartnerCode, "secret-partner");
        Shop.Play(RepliesOf("tray"));
        Activate(integration, "ECO_PLA = 7, ECO_TOK = 'secret-code', ECO_URL = '" + Shop.Url("") + "'");
        const QString key = (integration == 7 ? "" : "1, ") + QString::number(integration);
        for (const QString status : {"'1', '', 'P', 'N', 'S'", "'2', '', 'A', null, 'S'", "'3', '', 'C', 'I', 'N'"})
            Run("insert into ECOMMERCESTATUS values (" + key + ", " + status + ')');
    }

    /// The shop has these orders, and lists them whatever day it is asked for.
    void Offer(const QList<TTrayOrder>& orders, qsizetype perPage = 50)
    {
        QString replies;
        for (qsizetype offset = 0; offset < orders.size(); offset += perPage) {
            QStringList summaries;
            for (const TTrayOrder& order : orders.mid(offset, perPage))
                summaries << R"({"Order":{)" + order.Summary() + "}}";
            replies += QString("> GET /orders?*&limit=50&page=%1\n< 200\n\n").arg(offset / perPage + 1) +
                       QString(R"({"paging":{"total":%1,"offset":%2,"limit":%3},"Orders":[%4]})"
                               "\n")
                           .arg(orders.size())
                           .arg(offset)
                           .arg(perPage)
                           .arg(summaries.join(','));
        }
        for (const TTrayOrder& order : orders) {
            replies += QString("> GET /orders/%1/complete?access_token=secret-token\n< 200\n\n%2\n")
                           .arg(QString::number(order.Id), order.Detail());
        }
        Shop.Play(replies.toUtf8());
    }
    void PassWith(const QList<TTrayOrder>& orders)
    {
        Offer(orders);
        Pass();
    }
    /// The requests of one pass that begin with that text, without the token.
    QStringList Sent(const QString& start)
    {
        Shop.TakeRequests();
        Pass();
        QStringList requests = Shop.TakeRequests().replaceInStrings("?access_token=secret-token", "");
        requests.removeIf([&](const QString& request) { return !request.startsWith(start); });
        return requests;
    }
};
