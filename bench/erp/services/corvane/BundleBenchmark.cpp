#include "bench/support/Comparison.h"
#include "erp/services/corvane/Corvane.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"

#include <QCoreApplication>

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TTestFirebird firebird;
    const auto erp = firebird.Connect(firebird.Create(TTestDatabase::Merrant));
    erp->ExecSQL(
        "execute block (N integer = :PRODUCTS) as begin while (N > 0) do begin "
        "insert into PRODUTO (PRO_COD, PRO_MDL, PRO_CCP, PRO_NOM, PRO_COR, PRO_PRC, PRO_VLR, PRO_QTD) "
        "values (1000 + :N, 10, lpad(:N, 7, '0'), 'CALÇA JEANS ' || :N, 1, :N / 200.00, :N / 100.00, mod(:N, 40)); "
        "N = N - 1; end end",
        {{"PRODUCTS", ScaledSize(50'000)}});

    const TTestHome home;
    TFakeCentralService central;
    central.StoreIn(home.Settings());
    // Refused, so that each round has the same to send.
    central.Answer("SetTorvaleMaloteBusinessByte", QString("1"));
    const auto frame = home.CreateFrame(TEnumSistema::Corvane);
    const TServiceThread thread(*frame);
    const TLoja loja{.Edicao = TEdicao::Merrant, .Contrato = "12342019", .Empresa = 1, .Filial = 2, .TipoCaixa = "A"};

    const auto send = [&] {
        const qsizetype before = central.Server().Requests().size();
        TCorvane(thread).EnviarMalote(*erp, loja);
        Assert(central.Server().Requests().size() > before, "The bundle was not sent");
    };
    Compare({.Name = "corvane: bundle of 50,000 products / its queries",
             .Ours = send,
             .Reference = [&] { KeepResult(LerMovimentos(*erp, loja, {})); },
             .Clock = TComparison::TClock::Wall});
}
