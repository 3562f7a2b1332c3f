#pragma once

#include "erp/foundation/LogTorvale.h"
#include "erp/vendora/Options.h"
#include "erp/vendora/orders/Trace.h"
#include "erp/vendora/values/Ecommerce.h"
#include "platform/firebird/Query.h"

#include <map>

/// No further order can be written in this pass, whichever it is.
class EStepEnded : public Exception {
public:
    using Exception::Exception;
};

/// One integration in its ERP database: its settings, and statements that know whose rows they mean.
/// It lives for one run on the service's thread. Failures raise.
class TIntegration {
public:
    TIntegration(TFirebirdConnection& erp, TVOEcommerce settings, const TVendoraOptions& options, TLogTorvale& log)
        : Erp(erp), Settings(std::move(settings)), Options(options), FLog(log)
    {}
    virtual ~TIntegration() = default;

    TFirebirdConnection& Erp;
    TVOEcommerce Settings;
    const TVendoraOptions& Options;

    QDateTime Now() const { return Options.Clock(); }
    QDate Today() const { return Now().date(); }
    /// Into the program's log.
    void Log(const QString& message) const { FLog.Registra(message); }
    /// Tells how far an import has come, for a shop that logs this.
    virtual void Trace(TOrderEvent, const QString& /*value*/ = {}) const {}

    // In these statements :ECO is the integration and :EMP its company. Each is prepared once in a run.

    TFirebirdRows Open(const QString& sql, const TFirebirdParams& params = {}) const;
    qint64 ExecSQL(const QString& sql, const TFirebirdParams& params = {}) const;
    /// The first value of the first row.
    std::optional<int> FindInteger(const QString& sql, const TFirebirdParams& params = {}) const;
    /// " and COLUMN = :EMP" at the head office; nothing in a branch, whose tables have no such column.
    QString AndCompany(const QString& column) const;
    /// With :ECO and :EMP, for a statement that runs elsewhere.
    TFirebirdParams WithKey(const TFirebirdParams& params) const;

    /// One transaction that first locks the integration's row, so that installations which serve the same database
    /// take turns. Raises EStepEnded when the lock is not granted.
    void RunLocked(const std::function<void()>& work) const;
    /// One transaction for a position. False when the ERP is changing that position just then, which is no failure.
    bool RunUnlessBusy(const std::function<void()>& work) const;

private:
    TFirebirdQuery& Prepared(const QString& sql) const;

    TLogTorvale& FLog;
    mutable std::map<QString, TFirebirdQuery> FPrepared;
};
