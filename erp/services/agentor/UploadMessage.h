#pragma once

#include "erp/foundation/models/Colaborador.h"
#include "erp/foundation/models/Pedido.h"

#include <array>

/// One line of an order, as the app sends it.
struct TUploadItem {
    int Produto = 0;
    int Grade = 0;
    Currency ValorUnitario;
    std::array<int, SizeCount> Qtde = {};
    Currency Quantidade;
};

/// An order as the app sends it, read into the table models: an array of objects whose keys begin with "CLI" for the
/// customer, "PED" for the head and "PEI" for the items. Nothing is written. A value that is not of its key's kind
/// raises EConvertError.
struct TUploadMessage {
    TUploadMessage(TFirebirdConnection& erp, const QByteArray& json);

    TColaborador Colaborador;
    TCliente Cliente;
    TPedido Pedido;
    QList<TUploadItem> Itens;
    bool HasCliente = false;
    bool HasPedido = false;
    /// What was read, for whoever looks into a problem.
    QStringList Trace;
};
