#include "erp/vendora/adapters/Push.h"

#include "erp/vendora/adapters/Endpoint.h"
#include "platform/rtl/Format.h"

namespace {

void Unlink(const TShopSession& session, const TStockPosition& position)
{
    session.Erp.RunInTransaction(
        [&] {
            session.ExecSQL("delete from ECOMMERCEESTOQUE where ECE_ECO = :ECO and ECE_IDI = :IDI" +
                                session.AndCompany("ECE_EMP"),
                            {{"IDI", position.Integracao}});
        },
        {.LockTimeout = session.Options.PositionTimeout});
}

/// Deletes the link of a position that is gone, which then counts as refused.
TTaken SendOrUnlink(const TShopSession& session, const TStockPosition& position, const TSendPosition& send)
{
    try {
        return send(position);
    } catch (const EPositionGone&) {
        Unlink(session, position);
        throw EPositionRefused(DescribePosition(position) +
                               " foi apagado do ECOMMERCEESTOQUE, porque foi apagado do site.");
    }
}

QString FailureText(const TStockPosition& position, const std::exception& failure)
{
    if (dynamic_cast<const EPositionRefused*>(&failure))
        return ExceptionMessage(failure);
    if (const auto* refusal = dynamic_cast<const EHttpError*>(&failure))
        return DescribeRefusal(*refusal, TRefusalLayout::Aligned);
    return "Erro ao AtualizaEstoqueValor Modelo --> " + position.Referencia +
           " Error message : " + ExceptionMessage(failure);
}

} // namespace

TStockPush::TStockPush(TShopSession& session, const TSelection& selection)
    : FSession(session), FPending(session, selection), FSilence(session)
{
    const TVOEcommerce& settings = session.Settings;
    if (!settings.SendsStock() && !settings.SendsPrices())
        return;
    if (!settings.PontoDeVenda)
        FDue.Rows = FPending.Select();
    else if (settings.QuantidadeRegistroTransmitir > 0)
        FDue = SelectBatch(session, TBatchOf::LinkedPositions);
}

std::optional<QString> TStockPush::SendEach(const TSendPosition& send)
{
    qsizetype tried = 0;
    while (tried < FDue.Rows.size() && !FShopIsSilent && !FSession.Stopping())
        Send(FDue.Rows.at(tried++), send);
    if (tried < FDue.Rows.size() && FSession.Stopping())
        FLastFailure = ServiceIsEnding;

    FDue.Rows.resize(tried);
    if (tried > 0 && FSession.Settings.PontoDeVenda) {
        ContinueBehind(FSession, FDue.Rows.last());
        ConfirmBatchAndRequeue(FSession, FDue, FFailed);
    } else if (tried > 0) {
        FPending.ResumeAfter(FDue.Rows.last());
    }
    return FLastFailure;
}

void TStockPush::Send(const TStockPosition& position, const TSendPosition& send)
{
    try {
        const TTaken taken = FSilence.Ask([&] { return SendOrUnlink(FSession, position, send); });
        if (!FSession.Settings.PontoDeVenda && FPending.MarkSent(position, taken) && OnMarked)
            OnMarked(position);
    } catch (const std::exception& failure) {
        FShopIsSilent = IsSilence(failure);
        Fail(position, FailureText(position, failure));
    }
}

void TStockPush::Fail(const TStockPosition& position, const QString& text)
{
    FFailed << position;
    FLastFailure = text;
    FSession.Log(DescribePosition(position) + " não enviado -> " + text);
    // The program's log cuts its lines.
    FSession.LogEcommerce.Log(text);
}

THttpResponse AskAboutPosition(TShopSession& session, const THttpRequest& request, const QString& goneWords)
{
    THttpResponse response = session.Send(request);
    if (response.Status == 400 && DecodificaUnicode(response.Body).contains(goneWords))
        throw EPositionGone(goneWords);
    return RequireAccepted(std::move(response));
}

const std::optional<TListPrice>& PriceToSend(const TShopSession& session, const TStockPosition& position)
{
    if (!position.Price)
        session.Log(DescribePosition(position) + " não tem preço na pauta: o preço não é enviado.");
    return position.Price;
}

QString DescribePosition(const TStockPosition& position)
{
    return Format("Produto %d Tamanho %d na Cor %d", position.Produto, position.Tamanho, position.Cor);
}

TShopStep StockStep(QString (*run)(TShopSession&), const QString& adapter, const QString& success, const QString& error)
{
    return {.Run = run,
            .Success = success,
            .LogStart = "Inicio " + adapter + ".AtualizaEcommerce",
            .LogSuccess = adapter + ".AtualizaEcommerce --> ",
            .LogError = error,
            .MailError = error,
            .Needs = 1};
}
