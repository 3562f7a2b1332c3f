#pragma once

#include "erp/foundation/models/Movimento.h"
#include "erp/vendora/orders/Rules.h"

/// The municipality of an address that the ERP does not know.
inline constexpr int MunicipioNaoInformado = 100000;

enum class TCitySearch { Exact, AlsoBySound };

/// The buyer of an order. All writing happens in the order's transaction; where no rules are given, the caller has
/// cut the texts. A buyer without a document matches nobody.
struct TDAOCliente {
    /// Finds or registers the buyer. Answers the person's code at the head office, and 0 in a branch, which has none.
    static int Cadastrar(const TIntegration& integration, const TOrderRules& rules, const TVOCliente& cliente);

    static std::optional<int> BuscaColaborador(const TIntegration& integration, const TVOCliente& cliente);
    /// The person, the link to the integration's company and, where the rules give an address, the customer's row.
    static int CadastraColaborador(const TIntegration& integration, const TOrderRules& rules,
                                   const TVOCliente& cliente);

    /// A branch has customers only.
    static bool ExisteCliente(const TIntegration& integration, const TVOCliente& cliente);
    static void CadastraCliente(const TIntegration& integration, const TVOCliente& cliente,
                                const QVariant& inscricaoEstadual = QString(""));

    static int ConverteMunicipio(const TIntegration& integration, const TVOEndereco& endereco, TCitySearch search);
};

/// Puts a buyer's phones and mail address into a person or a delivery row.
template <class TModel>
void FillContact(TModel& model, const TVOCliente& cliente)
{
    model.Email = cliente.Email;
    model.DDD = cliente.TelefoneDDD;
    model.Fone = cliente.Telefone;
    model.DDC = cliente.CelularDDD;
    model.Celular = cliente.Celular;
}

template <class TModel>
void FillAddress(TModel& model, const TIntegration& integration, const TVOEndereco& endereco)
{
    model.Endereco = endereco.Rua;
    model.Numero = endereco.Numero;
    model.Complemento = endereco.Complemento;
    model.Bairro = endereco.Bairro;
    model.Cep = endereco.Cep;
    model.Municipio = TDAOCliente::ConverteMunicipio(integration, endereco, TCitySearch::AlsoBySound);
}

// The delivery row of an order and of a sale, from the buyer and the buyer's `Entrega`.

void GravaEntregaPedido(const TIntegration& integration, int pedido, const TVOCliente& cliente);
void GravaEntregaVenda(const TIntegration& integration, int movimento, const TVOCliente& cliente);
