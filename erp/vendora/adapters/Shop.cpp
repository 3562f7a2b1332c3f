#include "erp/vendora/adapters/Shop.h"

#include "erp/vendora/adapters/Endpoint.h"

namespace {

enum class TStepEnd { Succeeded, Failed, Unanswered };

void LogIfAny(const TIntegrationRow& row, const QString& message)
{
    if (!message.isEmpty())
        row.Log(message);
}

void ReportFailure(const TShopStep& step, const TIntegrationRow& row, const QString& result)
{
    row.Log(step.LogError + result);
    if (!step.MailError.isEmpty())
        row.EnviaEmailErro(step.MailError + result);
}

TStepEnd RunStep(const TShopStep& step, TShopSession& session)
{
    const TIntegrationRow& row = session.Row;
    LogIfAny(row, step.LogStart);
    QString result;
    try {
        result = step.Run(session);
    } catch (const std::exception& failure) {
        const QString message = session.WithoutSecrets(ExceptionMessage(failure));
        if (step.LogError.isEmpty())
            row.ReportUnexpected(message, row.Url());
        else
            ReportFailure(step, row, message);
        return IsSilence(failure) ? TStepEnd::Unanswered : TStepEnd::Failed;
    }
    const bool succeeded = step.Success.isEmpty() || result == step.Success;
    if (succeeded)
        LogIfAny(row, step.LogSuccess + result);
    else
        ReportFailure(step, row, result);
    return succeeded ? TStepEnd::Succeeded : TStepEnd::Failed;
}

void RunSteps(const TShop& shop, const std::vector<TShopStep>& steps, TShopSession& session)
{
    QHash<int, size_t>& firstSteps = session.Row.Memory.FirstStep;
    const size_t first = firstSteps.take(session.Settings.ID);
    std::vector<bool> succeeded(steps.size());
    for (size_t done = 0; done < steps.size() && !session.Stopping(); ++done) {
        const size_t index = (first + done) % steps.size();
        const TShopStep& step = steps[index];
        Assert(step.Needs < int(index), "A step comes before the one that it needs");
        const bool mayRun = step.Needs < 0 || succeeded[size_t(step.Needs)];
        if (!mayRun || (step.IsWanted && !step.IsWanted(session.Row)))
            continue;
        const TStepEnd end = RunStep(step, session);
        succeeded[index] = end == TStepEnd::Succeeded;
        if (end == TStepEnd::Unanswered && shop.OneSilenceEndsRun) {
            firstSteps.insert(session.Settings.ID, (index + 1) % steps.size());
            return session.Log("A loja não respondeu: o próximo ciclo começa pelos passos que faltam.");
        }
    }
}

} // namespace

TShopSession::TShopSession(const TIntegrationRow& row)
    : TIntegration(row.Erp, row.ReadSettings(), row.Options, row.Frame.GetLog()), Row(row),
      LogEcommerce(row.Frame.GetSettings().GetHome()),
      Http({.Timeout = row.Options.ShopTimeout, .IsCancelled = [&row] { return row.Stopping(); }})
{}

THttpResponse TShopSession::Send(const THttpRequest& request)
{
    FLastStatus = 0;
    FLastReason.clear();
    THttpResponse response = Http.Send(request);
    FLastStatus = response.Status;
    FLastReason = response.Reason;
    for (const QByteArray& secret : Secrets) {
        if (response.Status > 201 && !secret.isEmpty())
            response.Body.replace(secret, "***");
    }
    return response;
}

QString TShopSession::WithoutSecrets(QString text) const
{
    for (const QByteArray& secret : Secrets) {
        if (!secret.isEmpty())
            text.replace(QString::fromUtf8(secret), "***");
    }
    return text;
}

void TShopSession::Trace(TOrderEvent event, const QString& value) const
{
    if (const auto lines = OrderTexts.find(event); lines != OrderTexts.end()) {
        for (QString line : lines->second)
            LogEcommerce.Log(line.replace("%s", value));
    }
}

void TShopSession::Report(const QString& message) const
{
    Log(message);
    Row.EnviaEmailErro(message);
}

void RunShop(const TShop& shop, const TIntegrationRow& row)
{
    const bool atHeadOffice = row.Edition == TEdition::Garment;
    const std::vector<TShopStep>& steps = atHeadOffice ? shop.Garment : shop.PointOfSale;
    if (steps.empty())
        return;
    if (atHeadOffice)
        LogIfAny(row, shop.Begin);
    try {
        shop.Open(row, [&](TShopSession& session) { RunSteps(shop, steps, session); });
    } catch (const std::exception& failure) {
        row.ReportUnexpected(ExceptionMessage(failure), row.Url());
    }
    if (atHeadOffice)
        LogIfAny(row, shop.End);
}
