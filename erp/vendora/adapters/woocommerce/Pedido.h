#pragma once

// The answers about orders, as far as they are read. In a listing, one unreadable order must not fail its page.

#include "erp/foundation/json/JsonDTO.h"

namespace WooCommerce {

struct TItemDTO {
    TLenient<int> id;
    TLenient<Currency> total, discount_total;
    QString status, date_created;

    JSON_MESSAGE(id, total, discount_total, status, date_created)
};

struct TShippingDTO {
    QString address_1, address_2, number, neighborhood, city, state, postcode;

    JSON_MESSAGE(address_1, address_2, number, neighborhood, city, state, postcode)
};

/// The buyer, with the fields that Brazilian shops add.
struct TBillingDTO {
    QString address_1, address_2, number, neighborhood, city, state, postcode;
    QString first_name, last_name, persontype, cpf, cnpj, rg, ie, birthdate;
    QString email, phone, cellphone;

    JSON_MESSAGE(address_1, address_2, number, neighborhood, city, state, postcode, first_name, last_name, persontype,
                 cpf, cnpj, rg, ie, birthdate, email, phone, cellphone)
};

struct TLine_ItemsDTO {
    qint64 variation_id = 0;
    int quantity = 0;
    Currency price;

    JSON_MESSAGE(variation_id, quantity, price)
};

struct TMeta_DataDTO {
    QString key, value;

    JSON_MESSAGE(key, value)
};

struct TWooCommercePedidoDTO {
    int id = 0;
    QString date_created, status, customer_note, payment_method;
    Currency total, shipping_total, discount_total;
    TBillingDTO billing;
    TShippingDTO shipping;
    QList<TLine_ItemsDTO> line_items;
    QList<TMeta_DataDTO> meta_data;

    JSON_MESSAGE(id, date_created, status, customer_note, payment_method, total, shipping_total, discount_total,
                 billing, shipping, line_items, meta_data)
};

using TWooCommerceListagemPedidoDTO = QList<TItemDTO>;

} // namespace WooCommerce
