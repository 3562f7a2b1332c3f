#pragma once

// A shop is one folder here, one constant description, and one line in Shops.cpp. The passes know nothing else of it.

#include "erp/vendora/IntegrationRow.h"
#include "erp/vendora/LogEcommerce.h"
#include "erp/vendora/orders/Integration.h"
#include "platform/net/HttpClient.h"

/// All that the steps of one run work with: the integration and its database, the logs, and the one client whose
/// connection they share. A shop's `Open` makes it, or a class derived from it; it belongs to the service's thread.
class TShopSession : public TIntegration {
public:
    explicit TShopSession(const TIntegrationRow& row);

    const TIntegrationRow& Row;
    TLogEcommerce LogEcommerce;
    /// Gives up when the shop is silent or the service is stopped.
    THttpClient Http;

    bool Stopping() const { return Row.Stopping(); }
    /// Into the program's log and the error mail.
    void Report(const QString& message) const;
};

struct TShopStep {
    /// Gives the result text. A failure that it raises counts as a failed result with the failure's message.
    QString (*Run)(TShopSession&);
    /// Empty: any result is only logged.
    QString Success = {};
    QString LogStart = {};
    /// These three stand before the result. Without `LogError` a failure is reported as unexpected.
    QString LogSuccess = {};
    QString LogError = {};
    QString MailError = {};
    /// The index of the earlier step that must have succeeded.
    int Needs = -1;
};

using TRunSteps = std::function<void(TShopSession&)>;

struct TShop {
    TEnumPlataforma Platform;
    /// Logged around a run at the head office.
    QString Begin = {};
    QString End = {};
    std::vector<TShopStep> Garment = {};
    std::vector<TShopStep> PointOfSale = {};
    /// Makes a session, prepares its client, and calls `runSteps` with it.
    void (*Open)(const TIntegrationRow& row, const TRunSteps& runSteps);
};

/// By ECO_PLA; null for a platform that has no shop here.
const TShop* FindShop(int platform);

/// Runs the steps for the row's edition. Failures are logged and mailed.
void RunShop(const TShop& shop, const TIntegrationRow& row);
