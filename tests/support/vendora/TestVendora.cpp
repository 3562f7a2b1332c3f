#include "tests/support/vendora/TestVendora.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

using namespace std::chrono_literals;

struct TTestVendora::TRunning {
    TRunning(const TTestHome& home, const TVendoraOptions& options)
        : Frame(home.CreateFrame(TEnumSistema::Vendora)), Thread(*Frame), Vendora(Thread, options)
    {}

    std::unique_ptr<TServiceFrame> Frame;
    TServiceThread Thread;
    TVendora Vendora;
};

struct TTestVendora::TServedRow {
    TServedRow(const TTestVendora& site, int integration)
        : Frame(site.Home.CreateFrame(TEnumSistema::Vendora)), Mail(*Frame, site.Options),
          Rows(site.Erp->Open("select * from ECOMMERCE where ECO_COD = :ECO", {{"ECO", integration}})),
          Row{{*Frame, site.Options, Mail, Estacao, *site.Erp, Memory, Central,
               site.FEdition == TTestDatabase::Lantix ? TEdition::Garment : TEdition::PointOfSale},
              Rows.Row(0)}
    {}

    std::unique_ptr<TServiceFrame> Frame;
    TErrorMail Mail;
    TModelEstacao Estacao;
    TStationMemory Memory;
    TCentralSilence Central;
    TFirebirdRows Rows;
    TIntegrationRow Row;
};

QByteArray RepliesOf(const QString& shop)
{
    return ReadFileBytes(SHOP_REPLIES "/" + shop + "/replies");
}

TTestVendora::TTestVendora(TTestDatabase edition)
    : Path(Firebird.Create(edition)), Options{.Versao = "21.010.01",
                                              .Revisao = "23959",
                                              .Clock = [this] { return Now; },
                                              .Patience = 1s},
      FEdition(edition)
{
    Central.StoreIn(Home.Settings());
    Central.Handle("GetServidorDadosPorCodigo", [](const TCentralCall& call) {
        const bool asksForSender = call.Parameter<int>("codigoServidor") == 4;
        return QString(asksForSender ? "4;robot@maker.example;key" : "5;ana@maker.example, bia@maker.example");
    });
    const TMailServer relay = Relay.Server();
    Home.Set(Setting::MailRelay, relay.Host);
    Home.Set(Setting::MailPort, QString::number(relay.Port));
    Home.Set(Setting::MailAccount, relay.Account.UserName);
    Home.Set(Setting::MailAuthority, relay.Options.CertificateAuthorityFile);

    const bool atHeadOffice = edition == TTestDatabase::Lantix;
    Home.AddProgram(TEnumSistema::Vendora);
    Home.AddStation(Firebird.Server(), Path, {{"FILIAL", atHeadOffice ? 1 : 2}, {"ECOMMERCE", "S"}});
    Run(Format("update ECOMMERCE set %s = 'I'", atHeadOffice ? "ECO_STS" : "ECO_SIT"));
}

TTestVendora::~TTestVendora() = default;

void TTestVendora::Activate(int integration, const QString& assignments)
{
    const QString where = Format(" where ECO_COD = %d", integration);
    Erp->ExecSQL(Format("update ECOMMERCE set %s = 'A', ECO_URL = '%s'",
                        FEdition == TTestDatabase::Lantix ? "ECO_STS" : "ECO_SIT", Shop.Url()) +
                 where);
    if (!assignments.isEmpty())
        Erp->ExecSQL("update ECOMMERCE set " + assignments + where);
}

void TTestVendora::Pass()
{
    FEarlierLines = FRunning ? Home.Log(TEnumSistema::Vendora).size() : 0;
    if (!FRunning)
        FRunning = std::make_unique<TRunning>(Home, Options);
    FRunning->Vendora.TimerTimer();
}

void TTestVendora::Restart()
{
    FRunning.reset();
}

const TIntegrationRow& TTestVendora::RowOf(int integration)
{
    FServedRow = std::make_unique<TServedRow>(*this, integration);
    return FServedRow->Row;
}

void TTestVendora::Run(const QString& script) const
{
    for (const QString& statement : script.split(';', Qt::SkipEmptyParts))
        Erp->ExecSQL(statement);
}

QStringList TTestVendora::Rows(const QString& sql) const
{
    const TFirebirdRows rows = Erp->Open(sql);
    QStringList lines;
    for (const TFirebirdRow row : rows) {
        QStringList values;
        for (qsizetype column = 0; column < rows.GetColumns().size(); ++column) {
            const TFirebirdField field = row.Field(column);
            const bool hasDecimals = rows.GetColumns()[column].Decimals > 0;
            values << (field.IsNull() ? "-" : hasDecimals ? field.AsCurrency().ToString() : field.AsString());
        }
        lines << values.join(' ');
    }
    return lines;
}

QStringList TTestVendora::Mails() const
{
    QStringList texts;
    for (const TRelayedMail& mail : Relay.Mails())
        texts << mail.Body().section("\r\rErro: ", 1).section(" -> ", 1);
    return texts;
}
