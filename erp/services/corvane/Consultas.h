#pragma once

// What a bundle asks of the ERP's database. The two editions have other columns in tables of the same name,
// so each has its own statements; their results have the same columns.

#include "platform/firebird/Connection.h"

enum class TEdicao {
    Lantix, ///< garment retail: one database for all companies and stores
    Merrant ///< point of sale: one store
};

/// The store that a bundle is about.
struct TLoja {
    TEdicao Edicao;
    QString Contrato;
    int Empresa;
    int Filial;
    /// Which cash registers count: "A" or "R".
    QString TipoCaixa;
};

/// The ERP numbers its changes with a counter. Those up to `UltimaAtualizacao` have been sent.
struct TMarca {
    qint64 UltimaAtualizacao = 0;
    qint64 Generator = 0;
    /// Prices are kept for each model instead of each product.
    bool PrecoPorModelo = false;
};

/// What has changed in a store since its mark; cash registers older than 90 days are left out.
struct TMovimentos {
    TFirebirdRows Caixa;
    TFirebirdRows Geral;
    TFirebirdRows Venda;
    TFirebirdRows Estoque;
    TFirebirdRows Consignado;
};

/// Empty for a store that the database does not have.
std::optional<TMarca> LerMarca(TFirebirdConnection& erp, const TLoja& loja);
void GravarMarca(TFirebirdConnection& erp, const TLoja& loja, qint64 generator);
/// What all money is divided by; never 0.
Currency LerCotacao(TFirebirdConnection& erp, const TLoja& loja);
TMovimentos LerMovimentos(TFirebirdConnection& erp, const TLoja& loja, const TMarca& marca);
