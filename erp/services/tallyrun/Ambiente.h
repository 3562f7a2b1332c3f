#pragma once

#include "erp/foundation/LanGroup.h"

namespace Setting {
inline const TSettingKey ReceivablesProductionAddress{"Receivables", "ProductionAddress"};
inline const TSettingKey ReceivablesTestAddress{"Receivables", "TestAddress"};
/// A development server on the maker's network.
inline const TSettingKey ReceivablesLanAddress{"Receivables", "LanAddress"};
/// A development server on this computer.
inline const TSettingKey ReceivablesLocalAddress{"Receivables", "LocalAddress"};
/// The domain of the service's account. It is not asked of the system, which would answer with the host's name.
inline const TSettingKey AccountDomain{"Network", "AccountDomain"};
} // namespace Setting

struct TUrl {
    /// Without a "/" at its end.
    QString url;
    /// The LAN group, in upper case.
    QString Dominio;
    TAmbienteStore Ambiente;
};

/// Chooses the receivables API by the settings and the marker files, and keeps the maker's own computers from sending
/// a customer's data to it.
class TLibAcessTorvaleAPI {
public:
    explicit TLibAcessTorvaleAPI(const TSettings& settings) : FSettings(settings) {}

    /// Where the next request goes. Raises when that address is not set.
    TUrl CanAcess() const;
    /// Whether this computer may serve the contract. Raises for an empty one.
    bool CanAcessMongo(const QString& contrato) const;

    static QString GetDescricaoAmbiente(TAmbienteStore ambiente);
    static bool Ledgerweb(const QString& value) { return value == "S"; }

private:
    const TSettings& FSettings;
};
