#pragma once

#include <QList>
#include <QString>

/// An order for a test that needs many; by default a paid one that the test database can take.
struct TWooOrder {
    int Id;
    QString Day = "2024-03-20";
    QString Status = "processing";
    QString Payment = "pix";
    QString Items = R"({"variation_id":901,"quantity":1,"price":44})";
    QString Billing = R"("first_name":"Ana","persontype":"F","cpf":"12345678909")";
    /// Further members of the order.
    QString Members = R"("total":"44.00")";

    QString Summary() const
    {
        return QString(R"("id":%1,"status":"%2","date_created":"%3T10:00:00")").arg(QString::number(Id), Status, Day);
    }
    QString Detail() const
    {
        return QString(R"({%1,"payment_method":"%2","line_items":[%3],"billing":{%4},%5})")
            .arg(Summary(), Payment, Items, Billing, Members);
    }
};

/// The replies of a shop that has these orders, and lists them whatever day it is asked for.
inline QByteArray WooReplies(const QList<TWooOrder>& orders, qsizetype perPage = 25)
{
    QString replies;
    const qsizetype pages = std::max<qsizetype>((orders.size() + perPage - 1) / perPage, 1);
    for (qsizetype page = 1; page <= pages; ++page) {
        QStringList summaries;
        for (const TWooOrder& order : orders.mid((page - 1) * perPage, perPage))
            summaries << '{' + order.Summary() + '}';
        replies += QString("> GET /orders?*&page=%1\n< 200\nx-wp-totalpages: %2\n\n[%3]\n")
                       .arg(page)
                       .arg(pages)
                       .arg(summaries.join(','));
    }
    for (const TWooOrder& order : orders)
        replies += QString("> GET /orders/%1\n< 200\n\n%2\n").arg(order.Id).arg(order.Detail());
    return replies.toUtf8();
}
