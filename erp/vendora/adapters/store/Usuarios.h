#pragma once

#include "erp/vendora/adapters/store/Pedidos.h"
#include "erp/vendora/adapters/store/Session.h"
#include "erp/vendora/values/Pedido.h"

namespace Store {

TVOCliente ToCliente(const TStoreSession& store, const TUsuario& user);

/// The brand's users with that document; none for an empty one.
QList<TVOCliente> AskForBuyer(TStoreSession& store, const QString& documento);

} // namespace Store
