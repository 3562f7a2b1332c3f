#include "bench/support/Comparison.h"
#include "erp/foundation/CodeList.h"
#include "erp/services/tallyrun/Ambiente.h"
#include "erp/services/tallyrun/senders/Venda.h"
#include "platform/firebird/Query.h"
#include "platform/net/HttpClient.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/http/RecordingServer.h"

#include <QCoreApplication>

namespace {

constexpr int BatchSize = 250;

/// Each has two items and one instalment, and its code as its GUID. The indexes are those of foreign keys in the ERP.
void AddSales(TFirebirdConnection& erp, qint64 count)
{
    erp.ExecSQL(
        "execute block (N integer = :SALES) as begin while (N > 0) do begin "
        "insert into MOVIMENTO (MOV_COD, MOV_GUID, MOV_MOT, MOV_SIT, MOV_DTE, MOV_DTF, MOV_TOP, MOV_TOT, MOV_DOC) "
        "values (:N, :N, 1, 'A', current_date, current_date, 99.9, 89.9, 'NF ' || :N); "
        "insert into MOVIMENTOITENS (MOI_COD, MOI_MOV, MOI_PRO, MOI_SIT, MOI_DTE, MOI_Q02, MOI_QTD, MOI_PRU) "
        "select :N * 1000 + PRO_COD, :N, PRO_COD, 'A', current_date, 1, 1, PRO_VLR from PRODUTO; "
        "insert into MOVIMENTOPARCELAS (MOP_MOV, MOP_NRO, MOP_DTV, MOP_VLR) values (:N, 1, current_date, 89.9); "
        "insert into MOVIMENTOCLOUD (MVC_GUID) values (:N); N = N - 1; end end",
        {{"SALES", count}});
    RunScript(erp,
              "create index SALE_GUID on MOVIMENTO (MOV_GUID); create index ITEM_SALE on MOVIMENTOITENS (MOI_MOV)");
}

THttpResponse ConfirmAll(const TServerRequest& request)
{
    const QByteArray key = "\"MOV_GUID\":";
    const QByteArray& body = request.Body;
    QByteArrayList elements;
    for (qsizetype at = body.indexOf(key); at >= 0; at = body.indexOf(key, at)) {
        at += key.size();
        elements << R"({"_id":"sent","GUID":)" + body.mid(at, body.indexOf(',', at) - at) + '}';
    }
    return {200, R"({"token":"t","dados":[)" + elements.join(',') + "]}"};
}

/// The statements of one batch, without making a body or reading an answer.
void RunStatements(TFirebirdConnection& erp, qint64 behind)
{
    const QString unsent =
        " from MOVIMENTOCLOUD inner join MOVIMENTO on MOV_GUID = MVC_GUID %1 where MVC_IDMG is null and "
        "MOV_SIT <> 'C' and MOV_MOT = 1 and %2 order by MVC_GUID";
    QList<qint64> codes;
    for (const TFirebirdRow row :
         erp.Open(QString("select first %1 MVC_GUID").arg(BatchSize) + unsent.arg("", "MVC_GUID > :BEHIND"),
                  {{"BEHIND", behind}}))
        codes << row.Field(0).AsInt64();
    KeepResult(erp.Open("select " + TTorvaleApiVenda::SaleColumns +
                            unsent.arg(TTorvaleApiVenda::SaleJoins, "MVC_GUID between :LOWEST and :HIGHEST"),
                        {{"LOWEST", codes.first()}, {"HIGHEST", codes.last()}}));
    KeepResult(erp.Open(TTorvaleApiVenda::SelectItems + InCodes("MOI_MOV", codes)));
    KeepResult(erp.Open(TTorvaleApiVenda::SelectInstalments + InCodes("MOP_MOV", codes)));
    erp.RunInTransaction([&] {
        TFirebirdQuery setId(erp, "update MOVIMENTOCLOUD set MVC_IDMG = :ID where MVC_GUID = :GUID");
        for (const qint64 guid : codes)
            setId.Open({{"ID", "sent"}, {"GUID", guid}});
    });
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TTestFirebird firebird;
    const auto erp = firebird.Connect(firebird.Create(TTestDatabase::Merrant));
    const qint64 batches = ScaledSize(10'000) / BatchSize;
    AddSales(*erp, batches * BatchSize);

    TRecordingServer api(ConfirmAll);
    const TTestHome home;
    home.Set(Setting::ReceivablesProductionAddress, api.Url());
    home.Set(Setting::ReceivablesEmail, "erp@example.invalid");
    home.Set(Setting::ReceivablesPassword, "secret");
    const auto frame = home.CreateFrame(TEnumSistema::Tallyrun);

    const auto send = [&] {
        TStationMemory memory;
        const TStationRun run{*frame, *erp, "12342019", 2, memory};
        for (qint64 batch = 0; batch < batches; ++batch)
            TTorvaleApiVenda(run).Post(BatchSize);
    };
    send();
    const QList<TServerRequest> requests = api.Requests();

    const auto replay = [&] {
        for (qint64 batch = 0; batch < batches; ++batch)
            RunStatements(*erp, batch * BatchSize);
        THttpClient client;
        for (const TServerRequest& request : requests)
            client.Execute({.Method = "POST", .Url = api.Url(request.Path), .Body = request.Body});
    };
    const auto queueAgain = [&] {
        api.ForgetRequests();
        Assert(erp->ExecSQL("update MOVIMENTOCLOUD set MVC_IDMG = null where MVC_IDMG = 'sent'") == batches * BatchSize,
               "Not all sales were sent");
    };
    Compare({.Name = "tallyrun: 10,000 sales / their statements and bodies",
             .Ours = send,
             .Reference = replay,
             .Prepare = queueAgain,
             .Clock = TComparison::TClock::Wall});
}
