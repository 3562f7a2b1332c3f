#pragma once

// The answers about orders, as far as they are read. In a listing, one unreadable order must not fail its page.

#include "erp/foundation/json/JsonDTO.h"

namespace Nuvende {

struct TSummaryDTO {
    TLenient<int> id, total, discount_total;
    QString status, created_at, additional_information, type_payment;

    JSON_MESSAGE(id, total, discount_total, status, created_at, additional_information, type_payment)
};

struct TItemsDTO {
    std::optional<QList<TSummaryDTO>> data;
    int to = 0, total = 0;

    JSON_MESSAGE(data, to, total)
};

struct TNuvendeListagemPedidoDTO {
    std::optional<TItemsDTO> items;

    JSON_MESSAGE(items)
};

struct TStateDTO {
    QString uf;

    JSON_MESSAGE(uf)
};

struct TCityDTO {
    QString name, ibge_code;
    TStateDTO state;

    JSON_MESSAGE(name, ibge_code, state)
};

struct TAddressDTO {
    QString street, number, neighborhood, complement, zip_code;
    TCityDTO city;

    JSON_MESSAGE(street, number, neighborhood, complement, zip_code, city)
};

struct TCustomerDTO {
    QString first_name, last_name, document, rg, state_inscription, municipal_inscription;
    QString birth_date, created_at, email, telephone, cellphone;
    QList<TAddressDTO> main_address;

    JSON_MESSAGE(first_name, last_name, document, rg, state_inscription, municipal_inscription, birth_date, created_at,
                 email, telephone, cellphone, main_address)
};

struct TPivotDTO {
    int quantity = 0;

    JSON_MESSAGE(quantity)
};

struct TProductsDTO {
    qint64 id = 0, sale_value = 0;
    QString code, sku;
    TPivotDTO pivot;

    JSON_MESSAGE(id, sale_value, code, sku, pivot)
};

struct TShippingDTO {
    qint64 price = 0;

    JSON_MESSAGE(price)
};

struct TCouponDTO {
    QString code;

    JSON_MESSAGE(code)
};

struct TDataDTO {
    int id = 0, discount_type = 0, sale_payment_condition = 0;
    qint64 total = 0, subtotal = 0, discount_total = 0, interest_amount = 0;
    QString status, created_at, additional_information, type_payment, interest_rate, coupon_code;
    TCouponDTO coupon;
    TShippingDTO shipping;
    TCustomerDTO customer;
    TAddressDTO address;
    QList<TProductsDTO> products;

    JSON_MESSAGE(id, discount_type, sale_payment_condition, total, subtotal, discount_total, interest_amount, status,
                 created_at, additional_information, type_payment, interest_rate, coupon_code, coupon, shipping,
                 customer, address, products)
};

struct TNuvendePedidoDTO {
    std::optional<TDataDTO> data;

    JSON_MESSAGE(data)
};

} // namespace Nuvende
