#pragma once

// The two loops over a shop's orders. One order that fails is logged and mailed, and the others follow. Only what
// would fail them all ends a step: a silent shop, EStepEnded, or the end of the service.

#include "erp/vendora/adapters/Shop.h"
#include "erp/vendora/orders/Controllers.h"

inline const QString PedidosImportados = "Importação pedidos realizada com sucesso!";
inline const QString StatusAtualizados = "Status pedidos atualizados com sucesso!";

/// How Tray and the store begin the text of an import that failed.
inline const QString ImportOperation = "Erro na importação dos pedidos!\r";

/// Which orders a shop is to list.
struct TOrderFilter {
    /// Without a valid day, those of all times.
    QDate Since = {};
    /// As the shop calls it; empty for any. Tray's listing has no such filter.
    QString Status = {};
};

struct TOrderPage {
    /// With `Integracao`, `Status` and, as `Emissao`, the day by which the shop lists them.
    QList<TVOPedido> Orders = {};
    /// What to ask for next, in the shop's own counting; 0 after the last page.
    int Next = 0;
    /// How many orders all pages have together; 0 when the shop does not say.
    int Total = 0;
};

/// What a shop supplies for its orders. Its functions raise when they fail.
struct TOrderSource {
    /// The first page is asked for with 0.
    TOrderPage (*ListPage)(TShopSession& session, const TOrderFilter& filter, int next);
    TVOPedido (*Fetch)(TShopSession& session, int numero);
    /// The shop lists by the day of creation: an order that is paid later does not come up again by itself.
    bool ListsByCreation = false;
    const TOrderRules* Rules = &UsualRules;
    /// A row that imports neither orders nor sales is no failure.
    bool MayImportNothing = false;
    QString Imported = PedidosImportados;
    QString (*ImportFailed)(const TShopSession&, const std::exception&) = [](auto&, auto&) {
        return QString("Erro ao importar pedidos!");
    };
    /// These get the order's number.
    QString SaleNotUpdated = "Status do pedido %d não atualizado";
    QString OrderNotUpdated = SaleNotUpdated;
};

/// Imports what the shop lists in a status that is wanted, and moves the integration's date.
QString ImportOrders(TShopSession& session, const TOrderSource& source);
/// Gives each open order the status that it has in the shop. Raises what ends the step.
QString UpdateOrderStatus(TShopSession& session, const TOrderSource& source);

/// Writes an order once, and reports the items that it lacks. False when it stood in the ERP already.
bool SaveOrder(TShopSession& session, const TDAOPedidoStatus& statuses, const TOrderRules& rules,
               const TVOPedido& pedido);
/// Runs the work for one order. False when it failed and was reported as "<subject> -> <cause>".
bool AttemptOrder(TShopSession& session, const QString& subject, const std::function<void()>& work);

// The first two steps of a shop at the head office. `adapter` and `platform` are its names in the log.

TShopStep StatusStep(QString (*run)(TShopSession&), const QString& adapter, const QString& platform);
TShopStep ImportStep(QString (*run)(TShopSession&), const QString& adapter, const QString& platform);
