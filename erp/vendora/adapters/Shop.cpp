#include "erp/vendora/adapters/Shop.h"

namespace {

void LogIfAny(const TIntegrationRow& row, const QString& message)
{
    if (!message.isEmpty())
        row.Log(message);
}

bool RunStep(const TShopStep& step, TShopSession& session)
{
    const TIntegrationRow& row = session.Row;
    LogIfAny(row, step.LogStart);
    QString result;
    try {
        result = step.Run(session);
        if (step.Success.isEmpty() || result == step.Success) {
            LogIfAny(row, step.LogSuccess + result);
            return true;
        }
    } catch (const std::exception& failure) {
        result = ExceptionMessage(failure);
    }
    if (step.LogError.isEmpty()) {
        row.ReportUnexpected(result, row.Url());
    } else {
        row.Log(step.LogError + result);
        row.EnviaEmailErro(step.MailError + result);
    }
    return false;
}

void RunSteps(const std::vector<TShopStep>& steps, TShopSession& session)
{
    QList<bool> succeeded;
    for (const TShopStep& step : steps) {
        const bool mayRun = !session.Stopping() && (step.Needs < 0 || succeeded.value(step.Needs));
        succeeded << (mayRun && RunStep(step, session));
    }
}

} // namespace

TShopSession::TShopSession(const TIntegrationRow& row)
    : TIntegration(row.Erp, row.ReadSettings(), row.Options, row.Frame.GetLog()), Row(row),
      LogEcommerce(row.Frame.GetSettings().GetHome()),
      Http({.Timeout = row.Options.ShopTimeout, .IsCancelled = [&row] { return row.Stopping(); }})
{}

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
        shop.Open(row, [&](TShopSession& session) { RunSteps(steps, session); });
    } catch (const std::exception& failure) {
        row.ReportUnexpected(ExceptionMessage(failure), row.Url());
    }
    if (atHeadOffice)
        LogIfAny(row, shop.End);
}
