#include "erp/vendora/orders/Integration.h"

TFirebirdRows TIntegration::Open(const QString& sql, const TFirebirdParams& params) const
{
    return Prepared(sql).Open(WithKey(params));
}

qint64 TIntegration::ExecSQL(const QString& sql, const TFirebirdParams& params) const
{
    return Prepared(sql).ExecSQL(WithKey(params));
}

std::optional<int> TIntegration::FindInteger(const QString& sql, const TFirebirdParams& params) const
{
    const TFirebirdRows rows = Open(sql, params);
    return rows.IsEmpty() ? std::nullopt : std::optional(rows.Row(0).Field(0).AsInteger());
}

QString TIntegration::AndCompany(const QString& column) const
{
    return Settings.isMatriz() ? " and " + column + " = :EMP" : QString();
}

void TIntegration::RunLocked(const std::function<void()>& work) const
{
    const auto lockAndWork = [&] {
        try {
            Open("select ECO_COD from ECOMMERCE where ECO_COD = :ECO" + AndCompany("ECO_EMP") + " with lock");
        } catch (const EFirebirdError& failure) {
            throw EStepEnded("Não foi possível bloquear a integração: " + failure.Message(), std::current_exception());
        }
        work();
    };
    Erp.RunInTransaction(lockAndWork, {.LockTimeout = Options.LockTimeout});
}

bool TIntegration::RunUnlessBusy(const std::function<void()>& work) const
{
    try {
        Erp.RunInTransaction(work, {.LockTimeout = Options.PositionTimeout});
        return true;
    } catch (const EFirebirdError& failure) {
        if (!failure.IsLockConflict())
            throw;
        return false;
    }
}

TFirebirdQuery& TIntegration::Prepared(const QString& sql) const
{
    return FPrepared.try_emplace(sql, Erp, sql).first->second;
}

TFirebirdParams TIntegration::WithKey(const TFirebirdParams& params) const
{
    return params + TFirebirdParams{{"ECO", Settings.ID}, {"EMP", Settings.Empresa}};
}
