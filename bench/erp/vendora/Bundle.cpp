#include "erp/vendora/stock/Bundle.h"

#include "bench/erp/vendora/Benchmarks.h"
#include "bench/support/Comparison.h"
#include "tests/support/vendora/TestVendora.h"

void CompareBundle()
{
    const QString upload = "SetTorvaleMaloteEcommerceByte";
    TTestVendora site(TTestDatabase::Merrant);
    site.Activate(8);
    site.Erp->ExecSQL(
        "execute block (N integer = :POSITIONS) as begin while (N > 0) do begin "
        "if (mod(N, 2) = 0) then insert into PRODUTO (PRO_COD, PRO_GRD, PRO_Q01, PRO_Q02) "
        "values (1000 + :N / 2, 1, mod(:N, 41), mod(:N, 17)); "
        "insert into ECOMMERCEESTOQUE (ECE_ECO, ECE_PRO, ECE_TAM) values (8, 1000 + :N / 2, 1 + mod(:N, 2)); "
        "N = N - 1; end end",
        {{"POSITIONS", ScaledSize(50'000)}});
    // Refused, so that each round has the same to send.
    site.Central.Answer(upload, QString("1"));

    const auto send = [&] {
        const qsizetype before = site.Central.Calls(upload).size();
        site.Pass();
        Assert(site.Central.Calls(upload).size() > before, "The bundle was not sent");
    };
    Compare({.Name = "vendora: bundle of 50,000 positions / its selection",
             .Ours = send,
             .Reference =
                 [&] {
                     KeepResult(site.Erp->Open(BundleSql(), {{"ECO", 8}, {"UPTO", 1 << 30}}));
                 },
             .Clock = TComparison::TClock::Wall});
}
