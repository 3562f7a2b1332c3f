#pragma once

#include "erp/vendora/Vendora.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/http/FakeShop.h"
#include "tests/support/http/MailRelay.h"

/// The file "replies" in a shop's folder of tests/erp/vendora/adapters.
QByteArray RepliesOf(const QString& shop);

/// An installation of vendora with all its peers: one station (branch 1 at the head office, 2 at the point of sale),
/// the central service, the mail relay and a shop. Every integration has the shop's address; none is active until a
/// test says so.
class TTestVendora {
public:
    explicit TTestVendora(TTestDatabase edition = TTestDatabase::Lantix);
    ~TTestVendora();

    /// Makes the integration active, and sets more of its columns: "ECO_PLA = 8".
    void Activate(int integration, const QString& assignments = {});
    /// One whole pass. All passes are those of one running service, until it is restarted.
    void Pass();
    void Restart();
    /// The row as a pass would hand it to its shop, for operations that no pass calls. It lives until the next call.
    const TIntegrationRow& RowOf(int integration);

    /// Statements with ";" between them.
    void Run(const QString& script) const;
    /// Each row's values with blanks between them, null as "-".
    QStringList Rows(const QString& sql) const;
    QString Value(const QString& sql) const { return Rows(sql).join('\n'); }

    /// What the program has logged in the last pass.
    QStringList Log() const { return Home.Log(TEnumSistema::Vendora).mid(FEarlierLines); }
    QStringList LogLinesWith(const QString& text) const { return Log().filter(text); }
    /// What each mail says has failed.
    QStringList Mails() const;

    TTestFirebird Firebird;
    const QString Path;
    const std::unique_ptr<TFirebirdConnection> Erp = Firebird.Connect(Path);
    TTestHome Home;
    TFakeCentralService Central;
    TMailRelay Relay;
    TFakeShop Shop;
    /// What the service's clock shows.
    QDateTime Now{{2024, 3, 25}, {12, 0}};
    /// Like the settings of `Home`, these are read at the first pass after a start.
    TVendoraOptions Options;

private:
    struct TRunning;
    struct TServedRow;

    const TTestDatabase FEdition;
    std::unique_ptr<TRunning> FRunning;
    std::unique_ptr<TServedRow> FServedRow;
    qsizetype FEarlierLines = 0;
};
