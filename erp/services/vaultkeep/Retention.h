#pragma once

#include "erp/services/vaultkeep/StepContext.h"

/// Deletes old backups from the cloud, oldest first, as long as their database keeps its minimum number there.
/// A failure is logged and ends the station's turn; what is half deleted still has its manifest and goes next time.
class TRetention {
public:
    explicit TRetention(TStepContext& context) : FContext(context) {}

    void Tick();

private:
    struct TLimits {
        int Days;
        int Total;
    };

    TLimits LimitsOf(const TModelEstacao& estacao) const;
    void ManutencaoAzure(const TModelEstacao& estacao) const;
    /// False when the manifest cannot even be fetched: the backup then stays as it is.
    bool DeleteBackup(const TModelEstacao& estacao, const TCloudFile& manifest) const;

    TStepContext& FContext;
};
