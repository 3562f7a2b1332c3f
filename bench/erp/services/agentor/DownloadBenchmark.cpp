#include "bench/support/Comparison.h"
#include "erp/services/agentor/ServerMethods.h"
#include "platform/net/HttpClient.h"
#include "tests/support/erp/TestHome.h"

#include <QCoreApplication>

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TTestFirebird firebird;
    const QString path = firebird.Create(TTestDatabase::Lantix);
    const auto erp = firebird.Connect(path);
    const qint64 products = ScaledSize(50'000);
    erp->ExecSQL("execute block (N integer = :MODELS) as begin while (N > 0) do begin "
                 "insert into MODELO values (1, 100 + :N, lpad(:N, 5, '0'), 'CALÇA JEANS ' || :N, 1); "
                 "insert into EMPRESAPAUTAMODELOARTIGO (EPM_EMP, EPM_PAT, EPM_MDL, EPM_PRV) values (1, 1, 100 + :N, :N "
                 "/ 100.00); "
                 "N = N - 1; end end",
                 {{"MODELS", products / 5 + 1}});
    erp->ExecSQL(
        "execute block (N integer = :PRODUCTS) as begin while (N > 0) do begin "
        "insert into PRODUTO (PRO_EMP, PRO_COD, PRO_MDL, PRO_CCP, PRO_UND, PRO_COR, PRO_GRD, PRO_G01, PRO_G02, "
        "PRO_G03) values (1, 1000 + :N, 101 + :N / 5, lpad(:N, 7, '0'), 'PC', 1, 1, 'S', 'S', 'S'); N = N - 1; end end",
        {{"PRODUCTS", products}});
    RunScript(*erp, "insert into REPRESENTANTEEMPRESAPAUTA values (1, 1, 3, 1, 'S');"
                    "create index PRODUTO_MODELO on PRODUTO (PRO_EMP, PRO_MDL)");

    TTestHome home;
    home.AddProgram(TEnumSistema::Agentor);
    home.AddStation(firebird.Server(), path, {{"REPRESENTANTE", "S"}});
    const auto frame = home.CreateFrame(TEnumSistema::Agentor);
    TServerMethods1 methods(*frame, UsualPatience);
    const TCredentials login{"app", "transport"};
    // One thread, which is then connected as those of a running server are.
    const TRestServer server({.ClassName = "TServerMethods1", .Login = login, .Threads = 1}, methods.Published());

    for (const TQueryMethod& method : CatalogueMethods()) {
        if (method.Name != "GetProduto" && method.Name != "GetPautaProduto")
            continue;
        const auto download = [&] {
            THttpClient client;
            client.BasicAuthentication = login;
            const QString url = "http://127.0.0.1:%1/datasnap/rest/TServerMethods1/%2/3/0";
            const THttpResponse reply = client.Execute({"GET", url.arg(server.GetPort()).arg(method.Name)});
            Assert(reply.Body.count(',') > products, "The products did not arrive");
        };
        const TFirebirdParams params{{"Representante", 3}, {"UAP", 0}, {"UPTO", std::numeric_limits<int>::max()}};
        Compare({.Name = "agentor: " + method.Name + " of 50,000 products over HTTP / its rows",
                 .Ours = download,
                 .Reference = [&] { KeepResult(erp->Open(method.Sql, params)); },
                 .Clock = TComparison::TClock::Wall});
    }
}
