#pragma once

#include "erp/foundation/models/Properties.h"

/// A customer's link to a representative, with the terms that hold between the two.
class TClienteRepresentante : public TControleMovto {
public:
    explicit TClienteRepresentante(TFirebirdConnection& conexao) : TControleMovto(conexao, "CLIENTEREPRESENTANTE") {}

    TProperty<int> Empresa{*this, "CLR_EMP", Key};
    TProperty<int> Filial{*this, "CLR_FIL", Key};
    TProperty<int> Cliente{*this, "CLR_CLI", Key};
    TProperty<int> Representante{*this, "CLR_REP", Key};
    TProperty<Currency> PercentualComissao{*this, "CLR_PER", IfPositive};
    TProperty<int> Pauta{*this, "CLR_PAT", IfPositive};
    TProperty<int> CondicaoPagto{*this, "CLR_CDP", IfPositive};
    TProperty<int> FormaPagto{*this, "CLR_FPA", IfPositive};
    TProperty<int> FormaPagtoAdicional{*this, "CLR_FPC", IfPositive};
    TProperty<QString> CategoriaFiscal{*this, "CLR_CGF"};
};
