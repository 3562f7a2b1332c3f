#include "bench/support/Comparison.h"
#include "erp/services/gaugeline/Gaugeline.h"
#include "erp/services/gaugeline/Pessoa.h"
#include "erp/services/gaugeline/Titulo.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/http/RecordingServer.h"

#include <QCoreApplication>

namespace {

constexpr int BatchSize = 500;

/// Five to a customer, and every second one is paid. The index is that of a foreign key in the ERP.
void AddBills(TFirebirdConnection& erp, qint64 count)
{
    erp.ExecSQL("execute block (N integer = :BILLS) as begin while (N > 0) do begin "
                "update or insert into COLABORADOR (COL_COD, COL_TIP, COL_INF, COL_RAZ, COL_MUN) "
                "values (1 + :N / 5, 'CPF', lpad(:N, 11, '0'), 'JOÃO ' || :N, 1); "
                "insert into RECEBER (REC_COD, REC_EMP, REC_COL, REC_DTE, REC_DTV, REC_VLR, REC_SLD, REC_FPA, REC_PAR) "
                "values (:N, 1, 1 + :N / 5, current_date, current_date + 30, 99.9, mod(:N, 2) * 99.9, 4, 1); "
                "if (mod(N, 2) = 0) then begin insert into RECEBERBAIXA values (1, :N, current_date); "
                "insert into RECEBERPAGTO values (1, :N, :N, 99.9, 0, 0, 0); end N = N - 1; end end",
                {{"BILLS", count}});
    erp.ExecSQL("create index PAYMENT_BILL on RECEBERPAGTO (PRE_EMP, PRE_REC)");
}

/// The statements of a run, without making its bodies.
void RunStatements(TFirebirdConnection& erp)
{
    const TFirebirdRows changed = ReadChanges(erp, "select max(REC_UAD) from RECEBER where REC_EMP = 1 and REC_UAD > 0",
                                              "select REC_COD, REC_COL, REC_REP, REC_UAD from RECEBER "
                                              "where REC_EMP = 1 and REC_UAD > 0 and REC_UAD <= :UPTO order by REC_UAD",
                                              {})
                                      .Rows;
    for (qint64 start = 0; start < changed.GetRecordCount(); start += BatchSize) {
        TDepsParametro parametro{.RepresentanteIN = {0}};
        qint64 counter = 0;
        for (qint64 index = start; index < std::min(start + BatchSize, changed.GetRecordCount()); ++index) {
            const TFirebirdRow row = changed.Row(index);
            parametro.TituloIN << row.Field(0).AsInt64();
            if (!parametro.ClienteIN.endsWith(row.Field(1).AsInt64()))
                parametro.ClienteIN << row.Field(1).AsInt64();
            counter = row.Field(3).AsInt64();
        }
        for (const TDepsEnumAcao acao : {TDepsEnumAcao::PessoaCliente, TDepsEnumAcao::PessoaRepresentante}) {
            parametro.Acao = acao;
            KeepResult(TDAOPessoa::Select(erp, parametro));
        }
        parametro.Acao = TDepsEnumAcao::TituloPagamento;
        KeepResult(TDAOTitulo::Select(erp, parametro));
        erp.ExecSQL("update EMPRESA set EMP_UATD = :MARK", {{"MARK", counter}});
    }
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TTestFirebird firebird;
    const auto erp = firebird.Connect(firebird.Create(TTestDatabase::Lantix));
    AddBills(*erp, ScaledSize(10'000));
    TRecordingServer api;
    erp->ExecSQL("update EMPRESA set EMP_URLD = :URL", {{"URL", api.Url()}});
    const TTestHome home;
    const auto frame = home.CreateFrame(TEnumSistema::Gaugeline);
    const TServiceThread thread(*frame);

    TDepsEspera espera;
    const auto send = [&] { TDepsRun(thread, *erp, "12342019", UsualPatience, espera).Run(); };
    send();
    const QList<TServerRequest> requests = api.Requests();

    const auto replay = [&] {
        RunStatements(*erp);
        THttpClient client;
        for (const TServerRequest& request : requests)
            client.Execute({.Method = "POST", .Url = api.Url(request.Path), .Body = request.Body});
    };
    const auto resetMark = [&] {
        api.ForgetRequests();
        Assert(erp->ExecSQL("update EMPRESA set EMP_UATD = 0 where EMP_UATD = (select max(REC_UAD) from RECEBER)") == 1,
               "Not all bills were sent");
    };
    Compare({.Name = "gaugeline: 10,000 bills / their statements and bodies",
             .Ours = send,
             .Reference = replay,
             .Prepare = resetMark,
             .Clock = TComparison::TClock::Wall});
}
