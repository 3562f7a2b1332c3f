#pragma once

// The answers about orders, as far as they are read. In a listing, one unreadable order must not fail its page.
// Tray wraps each item of a list in an object of one member.

#include "erp/foundation/json/JsonDTO.h"

namespace Tray {

struct TOrderStatusClass {
    QString id;

    JSON_MESSAGE(id)
};

struct TSummaryClass {
    TLenient<int> id;
    QDateTime modified;
    TOrderStatusClass orderStatus;

    JSON_MESSAGE(id, modified, orderStatus)
};

struct TOrdersClass {
    TSummaryClass order;

    JSON_MESSAGE(order)
};

struct TPagingClass {
    qint64 total = 0, offset = 0, limit = 0;

    JSON_MESSAGE(total, offset, limit)
};

struct TTrayListaPedidos {
    std::optional<TPagingClass> paging;
    std::optional<QList<TOrdersClass>> orders;

    JSON_MESSAGE(paging, orders)
};

struct TCustomerAddressClass {
    QString address, number, complement, neighborhood, city, state, zip_code, active;

    JSON_MESSAGE(address, number, complement, neighborhood, city, state, zip_code, active)
};

struct TCustomerAddressesClass {
    TCustomerAddressClass customerAddress;

    JSON_MESSAGE(customerAddress)
};

struct TCustomerClass {
    QString address, number, complement, neighborhood, city, state, zip_code;
    QString name, cpf, cnpj, email, phone, cellphone;
    QList<TCustomerAddressesClass> customerAddresses;

    JSON_MESSAGE(address, number, complement, neighborhood, city, state, zip_code, name, cpf, cnpj, email, phone,
                 cellphone, customerAddresses)
};

struct TCouponClass {
    QString code;
    Currency discount;

    JSON_MESSAGE(code, discount)
};

struct TPaymentClass_001 {
    QString method, note, value;

    JSON_MESSAGE(method, note, value)
};

struct TPaymentClass {
    TPaymentClass_001 payment;

    JSON_MESSAGE(payment)
};

struct TProductsSoldClass_001 {
    qint64 product_id = 0, variant_id = 0;
    int quantity = 0;
    Currency price;
    QString name;

    JSON_MESSAGE(product_id, variant_id, quantity, price, name)
};

struct TProductsSoldClass {
    TProductsSoldClass_001 productsSold;

    JSON_MESSAGE(productsSold)
};

struct TOrderClass {
    int id = 0;
    QString date, point_sale, store_note, installment, payment_method, payment_method_id;
    Currency total, partial_total, discount, shipment_value, taxes, payment_method_rate;
    TOrderStatusClass orderStatus;
    TCustomerClass customer;
    TCouponClass coupon;
    QList<TPaymentClass> payment;
    QList<TProductsSoldClass> productsSold;

    JSON_MESSAGE(id, date, point_sale, store_note, installment, payment_method, payment_method_id, total, partial_total,
                 discount, shipment_value, taxes, payment_method_rate, orderStatus, customer, coupon, payment,
                 productsSold)
};

struct TTrayPedido {
    std::optional<TOrderClass> order;

    JSON_MESSAGE(order)
};

} // namespace Tray
