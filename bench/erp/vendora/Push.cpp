#include "bench/erp/vendora/Benchmarks.h"
#include "bench/support/Comparison.h"
#include "platform/firebird/Query.h"
#include "platform/net/HttpClient.h"
#include "platform/rtl/Format.h"
#include "tests/erp/vendora/adapters/woocommerce/Orders.h"
#include "tests/support/vendora/TestVendora.h"

namespace {

constexpr int FirstProduct = 1000;
constexpr int Sizes = 5;

void PushPlainly(const TTestVendora& site, int count)
{
    THttpClient http;
    const auto erp = site.Firebird.Connect(site.Path);
    TFirebirdQuery mark(*erp, "update ECOMMERCEESTOQUE set ECE_STS = 'S', ECE_STP = 'S' "
                              "where ECE_EMP = 1 and ECE_ECO = 5 and ECE_PRO = :PRO and ECE_TAM = :TAM");
    for (int number = 0; number < count; ++number) {
        http.Execute({.Method = "PUT",
                      .Url = site.Shop.Url(Format("/products/90/variations/%d", number + 1)),
                      .Body = R"({"stock_quantity":0,"regular_price":"44.00","sale_price":"39.90"})"});
        erp->RunInTransaction([&] {
            mark.ExecSQL({{"PRO", FirstProduct + number / Sizes}, {"TAM", 1 + number % Sizes}});
        });
    }
}

} // namespace

void ComparePush()
{
    const int count = int(ScaledSize(5000));
    TTestVendora site;
    site.Activate(5, Format("ECO_QRTE = %d", count));
    site.Run("delete from ECOMMERCEESTOQUE");
    site.Erp->ExecSQL(Format("execute block as declare N integer = 0; begin while (N < %0:d) do begin "
                             "if (mod(N, %2:d) = 0) then insert into PRODUTO (PRO_EMP, PRO_COD, PRO_MDL) "
                             "values (1, %1:d + :N / %2:d, 10); "
                             "insert into ECOMMERCEESTOQUE (ECE_EMP, ECE_ECO, ECE_PRO, ECE_TAM, ECE_IDI, ECE_IDE) "
                             "values (1, 5, %1:d + :N / %2:d, 1 + mod(:N, %2:d), :N + 1, 90); N = N + 1; end end",
                             count, FirstProduct, Sizes));
    site.Shop.Play(WooReplies({}) + "> PUT *\n< 200\n\n{}");

    const auto push = [&] {
        site.Pass();
        Assert(site.Value("select count(*) from ECOMMERCEESTOQUE where ECE_STS = 'S'").toInt() == count,
               "Not all positions were sent");
    };
    const auto raiseFlags = [&] {
        site.Shop.TakeRequests();
        site.Run("update ECOMMERCEESTOQUE set ECE_STS = 'A', ECE_STP = 'A'; select count(*) from ECOMMERCEESTOQUE");
    };
    Compare({.Name = "vendora: push of 5,000 positions / the same requests, each with an update",
             .Ours = push,
             .Reference = [&] { PushPlainly(site, count); },
             .Prepare = raiseFlags,
             .Rounds = 3,
             .Clock = TComparison::TClock::Wall});
}
