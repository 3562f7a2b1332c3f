#pragma once

#include "erp/vendora/orders/Rules.h"

#include <QHash>

struct TControllerEcommerce {
    /// The day from which the shop is asked; invalid for a row without any date.
    static QDate buscarUltimaImportacao(const TIntegration& integration);
    static void atualizarUltimaImportacao(const TIntegration& integration, QDate day);
};

struct TSavedOrder {
    /// False for one that stood in the ERP already.
    bool IsNew = false;
    /// Names the items that the order was written without, as its observation does.
    QString LeftOut = {};
};

/// The code of a cancelled order or sale, in PED_ECS and MOV_ECS.
inline constexpr int CancelledInTheErp = 3;

/// Orders as whatever the integration imports them: sales, orders of the head office, or orders of a branch.
/// An integration that imports nothing raises EStepEnded at the first order that it is given.
struct TControllerPedido {
    /// Which of the shop's numbers in that range stand in the ERP, each with the code of its status.
    static QHash<qint64, int> importados(const TIntegration& integration, qint64 lowest, qint64 highest);
    /// The frame around writing any order: one locked transaction, in which `write` runs unless the order stands in
    /// the ERP already. Answers whether it ran.
    static bool gravarUmaVez(const TIntegration& integration, qint64 numero, const std::function<void()>& write);

    /// Maps status and payment, and writes the order once. Raises EOrderRefused, or whatever the database refuses.
    static TSavedOrder salvar(const TIntegration& integration, const TDAOPedidoStatus& statuses, TVOPedido pedido,
                              const TOrderRules& rules = UsualRules);

    /// What was imported and is still open, with `Codigo`, `IsSale` and `Integracao`.
    static QList<TVOPedido> status(const TIntegration& integration, const TOrderRules& rules = UsualRules);
    /// Gives the order or sale of that `Codigo` the shop's status.
    static void atualizar(const TIntegration& integration, const TDAOPedidoStatus& statuses, TVOPedido pedido,
                          const TOrderRules& rules = UsualRules);

    static void RequireImportKind(const TIntegration& integration);
};
