#pragma once

// The maker's own store, which sells for several brands. A row is served once for each brand of the station's
// contract; its flags and marks are shared by all of them.

#include "erp/vendora/adapters/References.h"

namespace Store {

extern const TShop Shop;

inline const QString PedidosStoreImportados = "Importacao pedidos realizada com sucesso!";

/// The steps for one brand; each logs in once and gives its result text. Only a failed login raises.
/// Unless they say otherwise they serve both editions.
struct TStoreAtualizacao {
    enum class TOrders { Write, OnlyList };

    static QString ImportaReferenciasStore(TShopSession& session)
    {
        return ImportaReferenciasStore(session, TReferences::OnlyNew);
    }
    static QString ImportaReferenciasStore(TShopSession& session, TReferences wanted);
    static QString ImportaPedidosStore(TShopSession& session) { return ImportaPedidosStore(session, TOrders::Write); }
    /// Orders that are only listed are neither written nor confirmed.
    static QString ImportaPedidosStore(TShopSession& session, TOrders use);
    /// Tells the store the status of its orders, and how much of them is fulfilled.
    static QString AtualizaPedidosStore(TShopSession& session);
    static QString AtualizaEstoqueStoreMatrizN(TShopSession& session);
    static QString AtualizaEstoquePDV(TShopSession& session);
    /// At the point of sale: leaves a notification for each user who asks for access.
    static QString VerificaSolicitacaoCliente(TShopSession& session);
    /// At the head office: one order for each branch, of what it has asked for in the pre-sale. No pass calls it.
    static QString EndpointPedidoAgrupado(TShopSession& session);
};

} // namespace Store
