#pragma once

#include "erp/services/vaultkeep/StepContext.h"

/// Queues a backup for each station whose schedule names a minute since the last check. That minute is kept in a
/// file, so that none is missed while the service is busy or restarts. It also stops the service when its row says so.
class TSchedule {
public:
    explicit TSchedule(TStepContext& context);

    void Tick();

private:
    /// A reading of the wall clock in whole minutes. It knows no time zone, so that the hour which summer time skips
    /// is checked too, and the one that it repeats only once.
    using TMinute = QDateTime;

    void CheckStation(const TModelEstacao& estacao, const TMinute& now);
    void Queue(const TModelEstacao& estacao) const;
    QString FileName() const;
    TMinute ReadLastCheck() const;

    TStepContext& FContext;
    TMinute FLastCheck;
    /// While one station's run cannot be stored FLastCheck stays behind; the others are not queued twice for that.
    std::map<TChaveEstacao, TMinute> FServedUntil;
};
