#pragma once

#include "erp/services/tallyrun/KeyList.h"

/// The objects that the receivables API takes. The lists inside a receivable and a sale are written by their senders.
namespace Keys {

extern const TKeyList Receber;
extern const TKeyList Cheque;
extern const TKeyList Colaborador;
extern const TKeyList Ocorrencia;
extern const TKeyList Venda;
extern const TKeyList Itens;
extern const TKeyList Parcelas;
extern const TKeyList CategoriaFinanceira;
extern const TKeyList Saldo;

} // namespace Keys
