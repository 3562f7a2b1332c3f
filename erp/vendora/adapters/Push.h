#pragma once

// Stock and prices for shops that take one position at a time.

#include "erp/vendora/adapters/Silence.h"
#include "erp/vendora/stock/Batch.h"
#include "erp/vendora/stock/Pending.h"

/// The shop no longer has the position, whose link is deleted.
class EPositionGone : public Exception {
public:
    using Exception::Exception;
};

/// The shop did not take the position. The message is the step's whole result text.
class EPositionRefused : public Exception {
public:
    using Exception::Exception;
};

/// Sends one position and says what the shop took; raises when it took nothing.
using TSendPosition = std::function<TTaken(const TStockPosition&)>;

/// One push of a row, in either edition. Making it selects what is due. No transaction is open while the shop is
/// asked, and a position that fails is logged and stays due. It lives for one step, on the service's thread.
class TStockPush {
public:
    TStockPush(TShopSession& session, const TSelection& selection);

    bool IsEmpty() const { return FDue.Rows.isEmpty(); }
    /// Nothing when the shop took all, else the text of the last failure. A shop that has fallen silent ends it.
    std::optional<QString> SendEach(const TSendPosition& send);

    /// Called for each position that was marked as sent at the head office.
    std::function<void(const TStockPosition&)> OnMarked;

private:
    void Send(const TStockPosition& position, const TSendPosition& send);
    void Fail(const TStockPosition& position, const QString& text);

    TShopSession& FSession;
    const TPendingPositions FPending;
    TStockBatch FDue;
    QList<TStockPosition> FFailed;
    std::optional<QString> FLastFailure;
    TSilenceRule FSilence;
    bool FShopIsSilent = false;
};

/// The words by which WooCommerce, Loja Integrada and Tray say that they don't know an id.
inline const QString InvalidIdWords = "Invalid parameter id.";

/// A request about one position. Status 400 with `goneWords` raises EPositionGone, any other but 200 and 201
/// EHttpError.
THttpResponse AskAboutPosition(TShopSession& session, const THttpRequest& request, const QString& goneWords);

/// The position's price, for a shop that is about to send it. That it has none is logged.
const std::optional<TListPrice>& PriceToSend(const TShopSession& session, const TStockPosition& position);

/// "Produto 101 Tamanho 2 na Cor 1".
QString DescribePosition(const TStockPosition& position);

/// The third step of a shop at the head office. `adapter` is its name in the log.
TShopStep StockStep(QString (*run)(TShopSession&), const QString& adapter, const QString& success,
                    const QString& error);
