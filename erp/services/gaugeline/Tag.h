#pragma once

#include "erp/foundation/json/JsonMessage.h"

/// Puts a person or a bill into one of the service's categories, or with "S" takes it out.
struct TDepsTag {
    QString codigoSistemaGestao;
    QString desassociar = "N";

    JSON_MESSAGE(codigoSistemaGestao, desassociar)
};
