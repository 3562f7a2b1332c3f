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
    mutable TLogEcommerce LogEcommerce;
    /// Gives up when the shop is silent or the service is stopped.
    THttpClient Http;
    /// A refusal may repeat the request, and is logged and mailed: these are struck out of it.
    QByteArrayList Secrets;
    /// What Trace writes into `LogEcommerce`.
    TOrderTexts OrderTexts;

    /// The shop's answer, whatever its status.
    THttpResponse Send(const THttpRequest& request);
    /// For a shop's words that did not come as a refusal of `Send`.
    QString WithoutSecrets(QString text) const;
    /// Of the last request, as "200 - OK"; "0 - " when it got no answer.
    QString LastStatus() const { return QString::number(FLastStatus) + " - " + FLastReason; }

    bool Stopping() const { return Row.Stopping(); }
    /// Into the program's log and the error mail.
    void Report(const QString& message) const;
    void Trace(TOrderEvent event, const QString& value = {}) const override;

private:
    int FLastStatus = 0;
    QString FLastReason;
};

inline const QString ServiceIsEnding = "O serviço está sendo encerrado";

struct TShopStep {
    /// Gives the result text. A failure that it raises counts as a failed result with the failure's message.
    QString (*Run)(TShopSession&);
    /// Empty: any result is only logged.
    QString Success = {};
    QString LogStart = {};
    /// The texts of success, log and mail stand before the result. Without `LogError` a failed result is only logged,
    /// and a failure that is raised is reported as unexpected.
    QString LogSuccess = {};
    QString LogError = {};
    QString MailError = {};
    /// The index of the step before it that must have succeeded.
    int Needs = -1;
    /// For a step that a row can switch off.
    bool (*IsWanted)(const TIntegrationRow&) = nullptr;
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
    /// After one call without an answer the other steps wait for the next pass, which begins with them. For a shop
    /// whose calls may take so long that several in a row would hold up all others.
    bool OneSilenceEndsRun = false;
    /// The maker's own store sends its heartbeat from the head office. At the point of sale it sends none, and is
    /// served from the maker's offices too, where it has test servers.
    bool IsMakersOwn = false;
};

/// By ECO_PLA; null for a platform that has no shop here.
const TShop* FindShop(int platform);
/// The values of ECO_PLA whose rows a pass selects in that edition, as a list for SQL.
QString SelectedPlatforms(TEdition edition);

/// Runs the steps for the row's edition. Failures are logged and mailed.
void RunShop(const TShop& shop, const TIntegrationRow& row);
