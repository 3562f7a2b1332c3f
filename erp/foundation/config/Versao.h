#pragma once

#include "erp/foundation/config/ConfigDatabase.h"

namespace Setting {
/// The receivables cloud server, which one migration writes into the stations.
inline const TSettingKey ReceivablesHost{"Receivables", "Host"};
} // namespace Setting

/// Builds the schema of the configuration database step by step. No program owns the file: each brings it up
/// to the last step that it knows when it starts, and leaves a file of a later build alone.
class TControllerVersaoSistema {
public:
    explicit TControllerVersaoSistema(const TConfigDatabase& database) : FDatabase(database) {}

    /// A step is applied whole and once, also when several programs start together. One that fails is
    /// reported, ends the run with false, and is tried again at the next start.
    [[nodiscard]] bool AtualizarBancoDados() const;
    int versaoAtual() const;

private:
    void RunStep(int number) const;

    const TConfigDatabase& FDatabase;
};
