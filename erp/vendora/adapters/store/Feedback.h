#pragma once

#include "erp/vendora/adapters/store/Session.h"

namespace Store {

struct TManutencaoStatusPedidoItens {
    qint64 codigo = 0, status = 0;

    JSON_MESSAGE(codigo, status)
};

inline const QString StatusOperation = "Erro na atualização dos status!\r";

/// Raises unless the store takes them.
void AtualizaStatusPedido(TStoreSession& store, const QList<TManutencaoStatusPedidoItens>& statuses);

} // namespace Store
