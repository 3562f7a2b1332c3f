#include "erp/vendora/adapters/Orders.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "erp/vendora/adapters/KeptNumber.h"
#include "erp/vendora/adapters/Silence.h"
#include "erp/vendora/orders/ImportDate.h"
#include "platform/rtl/Format.h"

#include <QSet>

namespace {

/// Fetches the orders of one step.
class TOrderFetcher {
public:
    TOrderFetcher(TShopSession& session, const TOrderSource& source)
        : FSession(session), FSource(source), FSilence(session)
    {}

    TVOPedido Fetch(int numero)
    {
        if (numero == 0)
            throw EConvertError("O pedido não tem número");
        TVOPedido pedido = FSilence.Ask([&] { return FSource.Fetch(FSession, numero); });
        if (pedido.Integracao != numero)
            throw EConvertError("A resposta da loja não é este pedido");
        return pedido;
    }

private:
    TShopSession& FSession;
    const TOrderSource& FSource;
    TSilenceRule FSilence;
};

/// One run of the import.
class TOrderImport {
public:
    TOrderImport(TShopSession& session, const TOrderSource& source)
        : FSession(session), FSource(source), FStatuses(session), FFetcher(session, source),
          FEndsEarlySince(session, "ListaIncompleta")
    {}

    void Run()
    {
        const QDate last = TControllerEcommerce::buscarUltimaImportacao(FSession);
        const TListing listing = List(last);
        FSession.Trace(TOrderEvent::Listed, QString::number(listing.Orders.size()));
        if (listing.Orders.isEmpty())
            return;
        FSession.Trace(TOrderEvent::Beginning);
        if (FSource.MayImportNothing && FSession.Settings.TipoImportacao == TEnumTipoImportacao::Nenhum)
            return;

        const bool isComplete = SettleAll(listing, last);
        // Stock and prices don't wait for a home folder that cannot be written.
        FSession.Row.Frame.GetLog().Attempt([&] { isComplete ? FEndsEarlySince.Keep({}) : AwaitUnlisted(); });
        const QDate next = NextDate(last);
        FSession.Trace(TOrderEvent::BeforeImportDate);
        if (next != last)
            TControllerEcommerce::atualizarUltimaImportacao(FSession, next);
        FSession.Trace(TOrderEvent::AfterImportDate);
    }

private:
    struct TListing {
        QList<TVOPedido> Orders;
        /// Of several pages, each named the same total: no order was deleted while they were read.
        bool IsWhole;
        /// A page came empty that cannot be: the one before had announced it, or an earlier list had orders there.
        bool EndedEarly;
    };

    TListing List(QDate since) const
    {
        QList<TVOPedido> listed;
        QSet<int> numbers, totals;
        for (int next = 0;;) {
            const TOrderPage page = FSource.ListPage(FSession, {.Since = since}, next);
            totals << page.Total;
            const qsizetype known = numbers.size();
            // An order that comes in meanwhile pushes another one onto the following page too.
            for (const TVOPedido& order : page.Orders) {
                if (order.Integracao == 0 || !numbers.contains(order.Integracao))
                    listed << order;
                numbers << order.Integracao;
            }
            if (page.Orders.isEmpty() || page.Next == 0)
                return {.Orders = listed,
                        .IsWhole = next == 0 || (totals.size() == 1 && !totals.contains(0)),
                        .EndedEarly = page.Orders.isEmpty() && (next != 0 || !FSettled.isEmpty())};
            if (numbers.size() == known)
                throw Exception("A loja repete a mesma página de pedidos");
            next = page.Next;
        }
    }

    /// The day from which the next pass lists.
    QDate NextDate(QDate last) const { return NextImportDate(last, FSession.Today(), FDays); }

    /// Answers whether all orders of the days to be left behind have been listed.
    bool SettleAll(TListing listing, QDate last)
    {
        for (;;) {
            Settle(listing.Orders);
            const QDate next = NextDate(last);
            if (next == last || listing.IsWhole || listing.EndedEarly)
                return !listing.EndedEarly;
            // When an order is deleted while a list is read, the first one of the following page moves up to a page
            // that was read before. So the days to be left behind are read again until they bring nothing new.
            listing = List(last);
            listing.Orders.removeIf(
                [&](const TVOPedido& order) { return FSettled.contains(order.Integracao) || order.Emissao >= next; });
            if (listing.Orders.isEmpty())
                return !listing.EndedEarly;
        }
    }

    /// A list that ended early may lack orders that are older than all it shows, and the next pass may get them. So the
    /// date stays. Where this lasts for ten days, the shop counts more orders than it lists. The date then moves, but
    /// not past the orders that were still awaited when this began: the service may have been off since.
    void AwaitUnlisted()
    {
        const qint64 today = FSession.Today().toJulianDay();
        const qint64 since = std::min(FEndsEarlySince.Get().value_or(today), today);
        const bool isGivenUp = today - since >= DaysToWaitForAnOrder;
        const QDate limit = isGivenUp ? QDate::fromJulianDay(since - DaysToWaitForAnOrder) : QDate();
        FDays.append({limit, TOrderFate::Failed});
        if (isGivenUp || !FEndsEarlySince.Get())
            FSession.Log("A loja listou menos pedidos do que anunciou.");
        FEndsEarlySince.Keep(isGivenUp ? today : since);
    }

    void Settle(const QList<TVOPedido>& listed)
    {
        const QHash<qint64, int> inTheErp = FindInTheErp(listed);
        LogUnmappedStatuses(listed, inTheErp);
        LogPaidButCancelled(listed, inTheErp);
        for (const TVOPedido& order : listed) {
            FDays.append({order.Emissao, inTheErp.contains(order.Integracao) ? TOrderFate::InTheErp : Import(order)});
            FSettled << order.Integracao;
        }
    }

    QHash<qint64, int> FindInTheErp(const QList<TVOPedido>& listed) const
    {
        const auto [lowest, highest] = std::ranges::minmax_element(listed, {}, &TVOPedido::Integracao);
        return TControllerPedido::importados(FSession, std::max(lowest->Integracao, 1), highest->Integracao);
    }

    /// One line for each status, since a shop may have hundreds of such orders in every pass.
    void LogUnmappedStatuses(const QList<TVOPedido>& listed, const QHash<qint64, int>& inTheErp) const
    {
        std::map<QString, QStringList> orders;
        for (const TVOPedido& order : listed) {
            if (!FStatuses.HasRow(order.Status.Id) && !inTheErp.contains(order.Integracao))
                orders[order.Status.DescribeUnmapped()] << QString::number(order.Integracao);
        }
        for (const auto& [reason, numbers] : orders)
            FSession.Log(reason + " Pedidos não importados: " + numbers.join(", "));
    }

    /// Whether the shop or the office has cancelled such an order can't be told, so a person must decide.
    void LogPaidButCancelled(const QList<TVOPedido>& listed, const QHash<qint64, int>& inTheErp) const
    {
        QStringList numbers;
        for (const TVOPedido& order : listed) {
            if (inTheErp.value(order.Integracao) == CancelledInTheErp &&
                FStatuses.ConverterParaORM(order.Status.Id) == seAprovado)
                numbers << QString::number(order.Integracao);
        }
        if (!numbers.isEmpty())
            FSession.Log("Pedidos pagos na loja, mas cancelados no ERP: " + numbers.join(", "));
    }

    TOrderFate Import(const TVOPedido& listed)
    {
        // Even one that is cancelled may still come: shops cancel by themselves what a bank confirms days later.
        if (!FStatuses.IsImported(listed.Status.Id))
            return FSource.ListsByCreation ? TOrderFate::MayStillCome : TOrderFate::Unwanted;
        TControllerPedido::RequireImportKind(FSession);
        FSession.Trace(TOrderEvent::Fetching, QString::number(listed.Integracao));
        TOrderFate fate = TOrderFate::Failed;
        AttemptOrder(FSession, Format("Pedido %d não importado", listed.Integracao), [&] {
            try {
                SaveOrder(FSession, FStatuses, *FSource.Rules, FFetcher.Fetch(listed.Integracao));
                fate = TOrderFate::InTheErp;
            } catch (const EOrderRefused&) {
                fate = TOrderFate::MayStillCome;
                throw;
            }
        });
        return fate;
    }

    TShopSession& FSession;
    const TOrderSource& FSource;
    const TDAOPedidoStatus FStatuses;
    TOrderFetcher FFetcher;
    QList<TListedDay> FDays;
    QSet<int> FSettled;
    /// The Julian day of the first list that ended early, if none has been complete since. The count begins anew when
    /// the date moves all the same.
    TKeptNumber FEndsEarlySince;
};

} // namespace

QString ImportOrders(TShopSession& session, const TOrderSource& source)
{
    try {
        TOrderImport(session, source).Run();
        return source.Imported;
    } catch (const std::exception& failure) {
        session.Log("Importação interrompida -> " + ExceptionMessage(failure));
        session.Trace(TOrderEvent::Interrupted);
        return source.ImportFailed(session, failure);
    }
}

QString UpdateOrderStatus(TShopSession& session, const TOrderSource& source)
{
    const TDAOPedidoStatus statuses(session);
    TOrderFetcher fetcher(session, source);
    for (const TVOPedido& open : TControllerPedido::status(session, *source.Rules)) {
        AttemptOrder(session, Format(open.IsSale ? source.SaleNotUpdated : source.OrderNotUpdated, open.Integracao),
                     [&] {
                         TVOPedido current = open;
                         current.Status = fetcher.Fetch(open.Integracao).Status;
                         TControllerPedido::atualizar(session, statuses, current, *source.Rules);
                     });
    }
    return StatusAtualizados;
}

bool SaveOrder(TShopSession& session, const TDAOPedidoStatus& statuses, const TOrderRules& rules,
               const TVOPedido& pedido)
{
    const TSavedOrder saved = TControllerPedido::salvar(session, statuses, pedido, rules);
    if (!saved.LeftOut.isEmpty())
        session.Report(Format("Pedido %d: %s", pedido.Integracao, saved.LeftOut));
    return saved.IsNew;
}

bool AttemptOrder(TShopSession& session, const QString& subject, const std::function<void()>& work)
{
    if (session.Stopping())
        throw EStepEnded(ServiceIsEnding);
    try {
        work();
        return true;
    } catch (const EStepEnded&) {
        throw;
    } catch (const std::exception& failure) {
        if (IsSilence(failure))
            throw;
        session.Report(subject + " -> " + ExceptionMessage(failure));
        return false;
    }
}

TShopStep StatusStep(QString (*run)(TShopSession&), const QString& adapter, const QString& platform)
{
    return {.Run = run,
            .Success = StatusAtualizados,
            .LogStart = "Inicio " + adapter + ".AtualizaStatus",
            .LogError = "Erro na AtualizaStatus " + platform + " -> ",
            .MailError = "Erro ao AtualizaStatus " + platform + " -> "};
}

TShopStep ImportStep(QString (*run)(TShopSession&), const QString& adapter, const QString& platform)
{
    const QString error = "Erro na ImportaPedidos " + platform + " -> ";
    return {.Run = run,
            .Success = PedidosImportados,
            .LogStart = "Inicio " + adapter + ".ImportaPedidos",
            .LogError = error,
            .MailError = error,
            .Needs = 0};
}
