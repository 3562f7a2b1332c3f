#include "tests/erp/vendora/stock/Fixture.h"

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct TShopCase {
    QString Folder;
    /// How the request that sends 901 is told from others.
    QByteArray Line;
    QByteArray InBody;
    /// With status 400; empty for a shop that never says so.
    QByteArray Gone;
    QString Success;
};

const TShopCase Shops[] = {
    {"woocommerce", "PUT /products/90/variations/901", "", "Invalid parameter id.", "OK"},
    {"nuvende", "PUT /products/901", "", R"(C:\user N\u00e3o encontrado)", "concluída com sucesso."},
    {"lojaintegrada", "PUT /produto_preco/901", "", "Invalid parameter id.", "OK"},
    {"mkommerce", "POST /editarProduto", "~ \"cdSku\":901\n", "", "Atualizaçao produtos realizada com sucesso!"},
};

class Push : public testing::TestWithParam<TShopCase>, public TStockSite {
protected:
    using TTestVendora::Run;

    Push() : TStockSite(GetParam().Folder) { Options.ShopTimeout = 3s; }

    void Answer901(const QByteArray& reply)
    {
        Shop.Play("> " + GetParam().Line + '\n' + GetParam().InBody + "< " + reply);
    }
    bool Succeeded() const { return LogLinesWith(".AtualizaEcommerce --> ").join("").endsWith(GetParam().Success); }
};

TEST_P(Push, WhatTheShopTookIsNotSentAgainAndAllElseIs)
{
    const std::pair<QByteArray, QString> failures[] = {
        {"500\n\n{\"message\":\"later\"}", "later"},
        {"404\n\n" + GetParam().Gone, "404"},
        {"400\n\nC:\\user", "C:\\user"},
        {"200\n\n<html>Bem-vindo", "Bem-vindo"},
        {"204", "204"},
        {"cut", "Request to "},
        {"wait", "Request to "},
    };
    for (const auto& [reply, cause] : failures) {
        SCOPED_TRACE(reply.constData());
        RaiseAllFlags();
        Answer901(reply);
        Now = Now.addSecs(7200);
        Pass();
        EXPECT_EQ(Pending(), "901");
        EXPECT_EQ(LogLinesWith("Produto 101 Tamanho 2 na Cor 1 não enviado -> ").filter(cause).size(), 1);
        EXPECT_TRUE(Mails().value(Mails().size() - 1).contains(cause)) << Mails().join('\n');
    }

    Shop.Play(RepliesOf(GetParam().Folder));
    Pass();
    EXPECT_TRUE(Succeeded()) << Log().join('\n');
    EXPECT_EQ(Pending(), "");
    Shop.TakeRequests();
    EXPECT_THAT(Pushed(), IsEmpty());
}

TEST_P(Push, ARefusalThatRepeatsTheTokenIsToldWithoutIt)
{
    const QByteArray token = GetParam().Folder == "mkommerce" ? "secret-a secret-b 2" : "ck_secret-acs_secret-b";
    Run("update ECOMMERCE set ECO_TOK = '" + token + "'");
    Home.Write("NuvendeToken.ini", "[DADOS]\nToken=" + token);
    QByteArrayList refusals{"401\n\nnot valid: " + token};
    if (GetParam().Folder == "mkommerce")
        refusals << "200\n\n{\"errosContador\":1,\"erros\":[{\"message\":\"not valid: " + token + "\"}]}";
    for (const QByteArray& refusal : refusals) {
        Answer901(refusal);
        Pass();
        EXPECT_EQ(LogLinesWith("não enviado").filter("not valid: ***").size(), 1) << Log().join('\n');
        const QString told = Log().join('\n') + Mails().join('\n') + Home.Read("LogEcommerce.log");
        EXPECT_FALSE(told.contains("secret-")) << told;
    }
}

TEST_P(Push, OnlyTheLinkOfAPositionThatIsGoneIsDeleted)
{
    Run("insert into ECOMMERCEESTOQUE (ECE_EMP, ECE_ECO, ECE_PRO, ECE_TAM, ECE_IDI) values (1, 5, 201, 2, 0);"
        "insert into ECOMMERCEESTOQUE (ECE_EMP, ECE_ECO, ECE_PRO, ECE_TAM, ECE_IDI, ECE_IDE) "
        "values (1, 5, 999, 1, 999, 99)");
    const bool deletes = !GetParam().Gone.isEmpty();
    Answer901("400\n\n" + (deletes ? GetParam().Gone : "Invalid parameter id."));
    Pass();

    EXPECT_EQ(Pending(), deletes ? "0 999" : "0 901 999");
    EXPECT_EQ(Value("select count(*) from ECOMMERCEESTOQUE where ECE_IDI = 901"), deletes ? "1" : "2");
    EXPECT_EQ(Mails().filter("Produto 101 Tamanho 2 na Cor 1 foi apagado do ECOMMERCEESTOQUE").size(), deletes);
}

TEST_P(Push, APositionThatChangesWhileItIsSentStaysPending)
{
    const auto till = Firebird.Connect(Path);
    std::mutex mutex;
    std::function<void()> meanwhile;
    Shop.OnRequest(GetParam().Line, [&] {
        const std::lock_guard lock(mutex);
        if (meanwhile)
            std::exchange(meanwhile, {})();
    });
    const QString sale = "update ECOMMERCEESTOQUE set ECE_QTD = ECE_QTD - 1 where ECE_IDI = 901";
    const std::function<void()> changes[] = {
        [&] { till->ExecSQL(sale); },
        [&] { till->ExecSQL("update EMPRESAPAUTAMODELOARTIGO set EPM_PRP = 0 where EPM_MDL = 10"); },
        [&] {
            till->StartTransaction();
            till->ExecSQL(sale);
        },
    };
    Run("delete from ECOMMERCEESTOQUE where ECE_IDI = 902");
    for (const auto& change : changes) {
        RaiseAllFlags();
        meanwhile = change;
        Pass();
        const std::lock_guard lock(mutex);
        EXPECT_EQ(Pending(), "901");
        EXPECT_TRUE(Succeeded()) << Log().join('\n');
    }
    EXPECT_THAT(Mails(), IsEmpty());
}

INSTANTIATE_TEST_SUITE_P(, Push, testing::ValuesIn(Shops),
                         [](const auto& shop) { return shop.param.Folder.toStdString(); });

TEST(WooCommerceStock, ASaleDuringThePushIsSentNextAndAMissingPriceIsLeftOut)
{
    TStockSite site("woocommerce");
    site.Run("insert into ECOMMERCEFILIAL values (1, 5, 2, 'N')");
    const auto till = site.Firebird.Connect(site.Path);
    site.Shop.OnRequest("PUT */901",
                        [&] { till->ExecSQL("update ECOMMERCEESTOQUE set ECE_QTD = 9 where ECE_IDI = 901"); });
    const QString prices = R"("regular_price":"44.00","sale_price":"39.90"})";

    EXPECT_THAT(site.Pushed(), ElementsAre(R"(PUT /products/90/variations/901 {"stock_quantity":10,)" + prices,
                                           R"(PUT /products/90/variations/902 {"stock_quantity":5,)" + prices,
                                           R"(PUT /products/91/variations/903 {"stock_quantity":0,)"
                                           R"("regular_price":"60.00","sale_price":"60.00"})"));
    EXPECT_THAT(site.Pushed(), ElementsAre(R"(PUT /products/90/variations/901 {"stock_quantity":9,)" + prices));

    site.Run("delete from EMPRESAPAUTAMODELOARTIGO where EPM_MDL = 20; update ECOMMERCE set ECO_QES = 2;"
             "update ECOMMERCEESTOQUE set ECE_STS = 'A', ECE_STP = 'A' where ECE_IDI = 903");
    EXPECT_THAT(site.Pushed(), ElementsAre(R"(PUT /products/91/variations/903 {"stock_quantity":-2})"));
    EXPECT_EQ(site.LogLinesWith("Produto 201 Tamanho 1 na Cor 1 não tem preço").size(), 1);
    EXPECT_EQ(site.Pending(), "");
}

TEST(WooCommerceStock, ThePriceIsThatOfTheProductsArticleOrOfTheProductItself)
{
    TStockSite site("woocommerce");
    const auto priceAfter = [&](const QString& change) {
        site.Run(change + "; update ECOMMERCEESTOQUE set ECE_STS = 'S', ECE_STP = iif(ECE_IDI = 903, 'A', 'S')");
        return site.Pushed().join(' ').section("regular_price\":\"", 1).section('"', 0, 0);
    };
    site.Run(
        "insert into EMPRESAPAUTAMODELOARTIGO (EPM_EMP, EPM_PAT, EPM_MDL, EPM_ATG, EPM_PRV) values (1, 1, 20, 2, 0);"
        "insert into EMPRESAPAUTAPRODUTO values (1, 1, 201, 1234.5, 0)");
    EXPECT_EQ(priceAfter("update PRODUTO set PRO_ATG = 2"), "0.00");
    EXPECT_EQ(priceAfter("update PRODUTO set PRO_ATG = 7"), "60.00");
    EXPECT_EQ(priceAfter("update EMPRESA set EMP_TCP = 'P'"), "1234.50");
}

TEST(WooCommerceStock, APositionThatAlwaysFailsBlocksNoOthersAndASilentShopEndsThePush)
{
    TStockSite site("woocommerce");
    site.Run("update ECOMMERCE set ECO_QRTE = 0");
    EXPECT_THAT(site.Pushed(), IsEmpty());

    site.Run("update ECOMMERCE set ECO_QRTE = 1");
    site.Shop.Play("> PUT */901\n< 500");
    for (int pass = 0; pass < 3; ++pass)
        EXPECT_EQ(site.Pushed().size(), 1);
    EXPECT_EQ(site.Pending(), "901");
    EXPECT_THAT(site.Mails(), ElementsAre("Erro na Atualizacao Estoque valor WooCommerce -> Error code    : 500\r"
                                          " Error message : HTTP/1.1 500\rError         : \rJson Envio = "
                                          R"({"stock_quantity":10,"regular_price":"44.00","sale_price":"39.90"})"));

    site.Run("update ECOMMERCE set ECO_QRTE = 250;"
             "insert into ECOMMERCEESTOQUE (ECE_EMP, ECE_ECO, ECE_PRO, ECE_TAM, ECE_IDI, ECE_IDE) "
             "values (1, 5, 101, 1, 900, 90)");
    site.RaiseAllFlags();
    site.Shop.Play("> PUT *\n< cut");
    EXPECT_THAT(site.Pushed().filter("/903"), IsEmpty());
    EXPECT_TRUE(site.Pushed().value(0).contains("/903"));
}

TEST(LojaIntegradaStock, EachKindHasItsOwnRequestAndItsOwnFlag)
{
    TStockSite site("lojaintegrada");
    site.Run("update ECOMMERCE set ECO_QRTE = 1, ECO_SPP = 'N', ECO_QES = 2");
    const auto stock = [](int id, int quantity) {
        return QString("PUT /produto_estoque/%1 {\r\n\"gerenciado\": true,\r\n\"quantidade\":%2\r\n}\r\n")
            .arg(id)
            .arg(quantity);
    };
    EXPECT_THAT(site.Pushed(), ElementsAre(stock(901, 8)));
    site.Restart();
    EXPECT_THAT(site.Pushed(), ElementsAre(stock(902, 3)));
    EXPECT_THAT(site.Pushed(), ElementsAre(stock(903, -2)));
    EXPECT_EQ(site.Pending(), "901 902 903");

    site.Run(
        "update ECOMMERCE set ECO_QRTE = 9, ECO_SPP = 'S'; delete from EMPRESAPAUTAMODELOARTIGO where EPM_MDL = 10");
    EXPECT_THAT(site.Pushed(),
                ElementsAre("PUT /produto_preco/903 {\r\n\"cheio\":60.00,\r\n\"promocional\":0.00\r\n}\r\n"));
    EXPECT_EQ(site.Pending(), "");
}

TEST(MKommerceStock, PricesGoUnderTheShopsOwnListCodesAndItsErrorsCount)
{
    TStockSite site("mkommerce");
    site.Run("insert into EMPRESAPAUTAMODELOARTIGO (EPM_EMP, EPM_PAT, EPM_MDL, EPM_PRV) values (1, 2, 10, 30.5)");
    const QStringList pushed = site.Pushed();
    EXPECT_TRUE(pushed.value(0).contains(
        R"("valores":[{"cdValor":7,"vlSkuPromo":39.9,"vlSku":44},{"cdValor":8,"vlSku":30.5}])"));
    EXPECT_EQ(pushed.value(2).section("&data=", 1),
              R"({"cdProduto":91,"skus":[{"cdCorErp":"1","cdSku":903,"cdTamanhoErp":"1-1",)"
              R"("saldos":[{"cdSaldo":1,"qtEstoque":0}],"valores":[{"cdValor":7,"vlSku":60}]}]})"
              "\r\n");

    site.RaiseAllFlags();
    site.Shop.Play("> POST /editarProduto\n< 200\n\n{\"errosContador\":1,\"erros\":[{\"message\":\"sku inativo\"}]}");
    site.Pass();
    EXPECT_THAT(site.Mails(), ElementsAre("Erro na Atualizacao Estoque valor MKommerce -> Erro ao AtualizaEstoqueValor "
                                          "Modelo --> 00020 Error message : A loja recusou: sku inativo"));
    site.Shop.TakeRequests();

    site.Run("update ECOMMERCE set ECO_PAT = 4, ECO_PTA = 5");
    EXPECT_THAT(site.Pushed(), IsEmpty());
    EXPECT_EQ(site.LogLinesWith("MKommerce -> Erro na definicao das pautas!").size(), 1);
    EXPECT_EQ(site.Pending(), "901 902 903");
}

TEST(NuvendeStock, TheProductIsPutBackWithOnlyStockAndPricesChanged)
{
    TStockSite site("nuvende");
    site.Now = QDateTime({2026, 3, 2}, {12, 0});
    site.Run("update ECOMMERCE set ECO_QES = 2; update ECOMMERCEESTOQUE set ECE_QTD = 5 where ECE_IDI = 901;"
             "update EMPRESAPAUTAMODELOARTIGO set EPM_PRV = 4567.89, EPM_PRP = 19.9;"
             "delete from EMPRESAPAUTAMODELOARTIGO where EPM_MDL = 20");
    const QStringList pushed = site.Pushed();
    EXPECT_EQ(pushed.value(0),
              R"(PUT /products/901 {"allow_negative_stock":true,"business_value":0,"can_have_additional_notes":0,)"
              R"("categories":[5,3],"code":"C1","cost_value":0,"description":"Azul","ean":"","gross_weight":250,)"
              R"("height":2,"is_active":1,"is_featured":0,"is_online":1,"length":30,"name":"Camisa \"M\"",)"
              R"("net_weight":200,"product_advanced_prices":[{"display_actual_price":true,"from":"02/03/2026",)"
              R"("price":1990,"target_person_type":0,"to":"02/03/2027"},{"display_actual_price":false,"from":"",)"
              R"("price":0,"target_person_type":1,"to":""}],"product_variants":[],"quantity":3,"sale_value":456789,)"
              R"("sku":"101","store_product_brand_id":4,"tags":[],"width":20})");
    EXPECT_TRUE(pushed.value(2).contains(R"("quantity":0,"sale_value":3333,)")) << pushed.value(2);

    site.RaiseAllFlags();
    site.Shop.Play("> GET /products/901\n< 200\n\n<html>\n> GET /products/902\n< 200\n\n{}\n"
                   "> GET /products/903\n< 200\n\n{\"data\":{\"id\":901}}");
    EXPECT_THAT(site.Pushed(), IsEmpty());
    EXPECT_EQ(site.Pending(), "901 902 903");
}

} // namespace
