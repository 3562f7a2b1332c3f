#include "erp/vendora/adapters/tray/Tray.h"
#include "tests/erp/vendora/adapters/tray/Site.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

QByteArray Variants(qint64 after, const QList<QStringList>& variants)
{
    QStringList items;
    for (const QStringList& each : variants) {
        items << QString(R"({"Variant":{"id":"%1","reference":"%2","Sku":[{"value":"Azul"},{"value":"%3"}]}})")
                     .arg(each[0], each[1], each[2]);
    }
    return "> GET /products/variants/?*&id=%3E" + QByteArray::number(after) + "\n< 200\n\n{\"Variants\":[" +
           items.join(',').toUtf8() + "]}\n";
}

TEST(TrayStock, AProductGetsItsPriceOnceAndEachVariantItsOwn)
{
    TTraySite site(5);
    site.Run(
        "update ECOMMERCE set ECO_PAT = 0, ECO_QES = 1; update MODELO set MDL_CCP = iif(MDL_COD = 10, 'A&B+1', null);"
        "update EMPRESAPAUTAMODELOARTIGO set EPM_DPF = '2026-04-01'");
    const QString shirt = R"("price":44.00,"promotional_price":39.90,)"
                          R"("start_promotion":"2026-03-02","end_promotion":"2026-04-01"}})";
    EXPECT_THAT(site.Sent("").mid(2),
                ElementsAre("GET /products/?reference=A%26B%2B1", R"(PUT /products/90 {"Product":{)" + shirt,
                            R"(PUT /products/variants/901 {"Variant":{"stock":9,)" + shirt,
                            R"(PUT /products/variants/902 {"Variant":{"stock":4,)" + shirt,
                            R"(PUT /products/variants/903 {"Variant":{"stock":0,"price":60.00,)"
                            R"("promotional_price":0.00,"start_promotion":"","end_promotion":""}})"));

    site.Run("delete from EMPRESAPAUTAMODELOARTIGO; update ECOMMERCEESTOQUE set ECE_STP = 'A' where ECE_IDI = 901");
    EXPECT_THAT(site.Sent("PUT"), ElementsAre(R"(PUT /products/variants/901 {"Variant":{"stock":9}})"));
    EXPECT_THAT(site.Sent("PUT"), IsEmpty());
}

TEST(TrayStock, AtThePointOfSaleOnlyThePositionThatFailedIsSentAgain)
{
    TTraySite site(7);
    site.Run("update ECOMMERCE set ECO_SPP = 'N', ECO_QRT = 0");
    EXPECT_THAT(site.Sent("PUT"), IsEmpty());

    site.Run("update ECOMMERCE set ECO_QRT = 250; insert into ECOMMERCEESTOQUE (ECE_ECO, ECE_PRO, ECE_TAM) values (7, "
             "101, 1)");
    site.Shop.Play("> PUT /products/variants/902*\n< 500");
    EXPECT_EQ(site.Sent("PUT").size(), 3);
    EXPECT_EQ(site.Value("select ECO_UAT - ECE_UAT from ECOMMERCE join ECOMMERCEESTOQUE on ECE_ECO = ECO_COD "
                         "where ECO_COD = 7 and ECE_IDI = 903"),
              "0");

    site.Shop.Play("> PUT /products/variants/902*\n< 400\n\nInvalid parameter id.");
    EXPECT_THAT(site.Sent("PUT"), ElementsAre(R"(PUT /products/variants/902 {"Variant":{"stock":5}})"));
    EXPECT_EQ(site.Value("select ECE_ECO from ECOMMERCEESTOQUE where ECE_IDI = 902"), "8");
    EXPECT_THAT(site.Sent("PUT"), IsEmpty());
}

TEST(TrayStock, AProductWithoutIdInTheSearchCostsNoLink)
{
    TTraySite site(5);
    site.Shop.Play("> GET /products/?reference=*\n< 200\n\n{\"Products\":[{\"Product\":[]}]}\n"
                   "> PUT /products/0?*\n< 400\n\nInvalid parameter id.");
    EXPECT_THAT(site.Sent("PUT"), IsEmpty());
    EXPECT_EQ(site.Value("select count(*) from ECOMMERCEESTOQUE where ECE_ECO = 5 and ECE_STP = 'A'"), "3");
}

TEST(TrayReferences, OnlySizesThatTheGridKnowsAreLinked)
{
    TTraySite site(7);
    const QString links = "select ECE_PRO, ECE_TAM, ECE_IDI from ECOMMERCEESTOQUE where ECE_IDI > 903 order by 3";
    site.Run("insert into PRODUTO (PRO_COD) values (301)");
    site.Shop.Play(Variants(903, {{"904", "101", "XG"}, {"905", "101", "' or 1 = 1 --"}}) +
                   Variants(905, {{"906", "101", "G"}, {"907", "abc", "G"}}));
    site.Pass();
    EXPECT_THAT(site.Rows(links), IsEmpty());
    EXPECT_EQ(site.LogLinesWith("ImportaReferencias -> Erro: ").filter("907").size(), 1);

    site.Shop.Play(Variants(905, {{"906", "101", "G"}, {"907", "201", ""}, {"908", "301", "M"}, {"909", "999", "M"}}));
    site.Pass();
    EXPECT_THAT(site.Rows(links), ElementsAre("101 3 906", "201 0 907", "301 0 908"));
    EXPECT_EQ(site.LogLinesWith("904").filter("'XG'").size(), 1);
    EXPECT_EQ(site.Mails().filter("'XG'").size(), 1);
}

TEST(TrayReferences, AskingForAllLinksBringsThoseBelowTheHighest)
{
    TTraySite site(7);
    site.Shop.Play(Variants(0, {{"12", "101", "P"}}));

    Tray::Shop.Open(site.RowOf(7), [](TShopSession& session) {
        EXPECT_EQ(Tray::TTrayAtualizacao::ImportaReferencias(session, TReferences::All), ReferenciasImportadas);
    });

    EXPECT_EQ(site.Value("select ECE_PRO, ECE_TAM from ECOMMERCEESTOQUE where ECE_IDI = 12"), "101 1");
}

TEST(TrayInvoices, TheyGoOutOnceWhateverThePushGave)
{
    TTraySite site(5);
    for (int number = 1; number <= 4; ++number) {
        site.Run(QString("insert into ECOMMERCENF values (1, 5, %1, 900%1, 'N'); insert into NOTAFISCAL "
                         "values (%1, 1, 7%1, '1', 'CHAVE', null, '2026-03-01 23:00', 88.5, '%2')")
                     .arg(number)
                     .arg(number == 4 ? 2 : 3));
    }
    site.Run("insert into NOTAFISCALNFE values (1, '<nfe a=\"é\"/>');"
             "insert into MOVIMENTOITENS (MOI_COD, MOI_Q01, MOI_Q03) values (1, 0, 2);"
             "insert into NOTAFISCALITENS values (1, 1, 101, '5102'); insert into NOTAFISCALITENS values (1, 1, 999, "
             "'6102')");
    site.Shop.Play("> PUT /products/variants/901*\n< 500\n> POST /orders/9002/*\n< 500\n"
                   "> POST /orders/9003/*\n< 400\n\n[\"This value has already been taken\"]");
    EXPECT_THAT(site.Sent("POST /orders"), IsEmpty());

    site.Run("update ECOMMERCE set ECO_INF = 'S'");
    EXPECT_EQ(site.Sent("POST /orders").value(0),
              QString(R"(POST /orders/9001/invoices/ {"issue_date":"2026-03-01","key":"CHAVE","link":"[DEFAULT]",)"
                      R"("number":"71","serie":"1","value":88.5,"xml_danfe":"<nfe a=\"é\"/>","ProductCfop":[)"
                      R"({"product_id":"90","variation_id":"902","cfop":"5102"},)"
                      R"({"product_id":"0","variation_id":"0","cfop":"6102"}]})"
                      "\r\n"));
    EXPECT_THAT(site.Rows("select ECN_ENV from ECOMMERCENF order by ECN_NFS"), ElementsAre("S", "N", "S", "N"));
    EXPECT_EQ(site.LogLinesWith("Erro ao TrayAtualizacao.AtualizaNotasFiscais -> Error code : 500").size(), 1);
    EXPECT_EQ(site.Sent("POST /orders").size(), 1);
}

void QueueInvoices(const TTraySite& site, int count)
{
    site.Run("update ECOMMERCE set ECO_INF = 'S'");
    for (int number = 1; number <= count; ++number) {
        site.Run(QString("insert into ECOMMERCENF values (1, 5, %1, 900%1, 'N');"
                         "insert into NOTAFISCAL (NFS_COD, NFS_STS) values (%1, '3')")
                     .arg(number));
    }
}

TEST(TrayInvoices, OneWithoutAnswerHoldsUpNoOtherUntilTheShopIsSilent)
{
    TTraySite site(5);
    QueueInvoices(site, 4);
    const QString sent = "select list(ECN_NFS, ' ') from ECOMMERCENF where ECN_ENV = 'S'";

    site.Shop.Play("> POST /orders/*\n< cut");
    EXPECT_THAT(site.Sent("POST /orders").filter("/9004/"), IsEmpty());
    EXPECT_EQ(site.LogLinesWith("não enviada -> ").size(), 3);

    site.Shop.Play("> POST /orders/*\n< 200\n> POST /orders/9002/*\n< cut");
    site.Pass();
    EXPECT_EQ(site.Value(sent), "1 3 4");
}

TEST(TrayInvoices, OneThatIsCancelledWhileAnotherGoesOutIsNotSent)
{
    TTraySite site(5);
    QueueInvoices(site, 2);
    site.Shop.OnRequest("POST /orders/9001/*", [&] {
        site.Firebird.Connect(site.Path)->ExecSQL("update NOTAFISCAL set NFS_STS = '4' where NFS_COD = 2");
    });
    site.Shop.Play("> POST /orders/*\n< 200");

    EXPECT_EQ(site.Sent("POST /orders").size(), 1);
    EXPECT_THAT(site.Rows("select ECN_ENV from ECOMMERCENF order by ECN_NFS"), ElementsAre("S", "N"));
}

} // namespace
