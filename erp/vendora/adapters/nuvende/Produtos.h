#pragma once

// The answers about products, as far as they are read, and the body that replaces a product.

#include "erp/foundation/json/JsonDTO.h"

namespace Nuvende {

struct TProduct_Configuration_AttributesListDTO {
    qint64 id = 0;
    int store_product_configuration_attribute_default_id = 0;

    JSON_MESSAGE(id, store_product_configuration_attribute_default_id)
};

struct TProduct_Configuration_Attribute_OptionsListDTO {
    qint64 store_product_configuration_attribute_id = 0;
    QString value;

    JSON_MESSAGE(store_product_configuration_attribute_id, value)
};

/// One size of a product.
struct TChildrenListDTO {
    TLenient<qint64> id;
    QString sku;
    QList<TProduct_Configuration_Attribute_OptionsListDTO> product_configuration_attribute_options;

    JSON_MESSAGE(id, sku, product_configuration_attribute_options)
};

struct TNuvendeProdutoListDataDTO {
    QList<TProduct_Configuration_AttributesListDTO> product_configuration_attributes;
    QList<TChildrenListDTO> children;

    JSON_MESSAGE(product_configuration_attributes, children)
};

struct TProdutoItemsDTO {
    int current_page = 0, last_page = 0;
    std::optional<QList<TNuvendeProdutoListDataDTO>> data;

    JSON_MESSAGE(current_page, last_page, data)
};

struct TNuvendeProdutoListDTO {
    std::optional<TProdutoItemsDTO> items;

    JSON_MESSAGE(items)
};

struct TProduct_CategoriesProDTO {
    qint64 id = 0;

    JSON_MESSAGE(id)
};

struct TProdutoDataDTO {
    qint64 id = 0, store_product_brand_id = 0, sale_value = 0, business_value = 0;
    QString name, code, sku, ean, description;
    int net_weight = 0, gross_weight = 0, length = 0, height = 0, width = 0;
    bool allow_negative_stock = false, can_have_additional_notes = false;
    bool is_online = false, is_featured = false, is_active = false;
    QList<TProduct_CategoriesProDTO> product_categories;

    JSON_MESSAGE(id, store_product_brand_id, sale_value, business_value, name, code, sku, ean, description, net_weight,
                 gross_weight, length, height, width, allow_negative_stock, can_have_additional_notes, is_online,
                 is_featured, is_active, product_categories)
};

struct TNuvendeProdutoDTO {
    std::optional<TProdutoDataDTO> data;

    JSON_MESSAGE(data)
};

struct TProduct_Advanced_PricesManDTO {
    bool display_actual_price = false;
    QString from = {};
    qint64 price = 0;
    int target_person_type = 0;
    QString to = {};

    JSON_MESSAGE(display_actual_price, from, price, target_person_type, to)
};

struct TNuvendeProdutoManDTO {
    bool allow_negative_stock = false;
    qint64 business_value = 0;
    int can_have_additional_notes = 0;
    QList<qint64> categories = {};
    QString code = {};
    qint64 cost_value = 0;
    QString description = {}, ean = {};
    int gross_weight = 0, height = 0, is_active = 0, is_featured = 0, is_online = 0, length = 0;
    QString name = {};
    int net_weight = 0;
    QList<TProduct_Advanced_PricesManDTO> product_advanced_prices = {};
    /// Always empty: each size is sent as a product of its own.
    QList<int> product_variants = {};
    qint64 quantity = 0, sale_value = 0;
    QString sku = {};
    qint64 store_product_brand_id = 0;
    QList<int> tags = {};
    int width = 0;

    JSON_MESSAGE(allow_negative_stock, business_value, can_have_additional_notes, categories, code, cost_value,
                 description, ean, gross_weight, height, is_active, is_featured, is_online, length, name, net_weight,
                 product_advanced_prices, product_variants, quantity, sale_value, sku, store_product_brand_id, tags,
                 width)
};

} // namespace Nuvende
