#include "tests/erp/vendora/adapters/tray/Site.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

QString Item(int variant, int quantity = 1, const QString& price = "50.00")
{
    return QString(R"({"ProductsSold":{"name":"Meia","product_id":90,"variant_id":%1,"quantity":%2,"price":"%3"}})")
        .arg(QString::number(variant), QString::number(quantity), price);
}

/// With a coupon, a payment, and a company as its buyer, whose texts are all too long.
TTrayOrder RichOrder(const QString& rate)
{
    const auto address = [](const QString& street, const QString& more) {
        return QString(R"("address":"%1","number":"7","complement":"%2","city":"Parati","state":"RJ",%3)")
            .arg(street.repeated(70), QString(30, 'c'), more);
    };
    return {.Id = 9002,
            .Items = Item(901) + ',' + Item(902),
            .Customer = QString(R"("name":"%1","cpf":"12345678909","cnpj":"11.222.333/0001-81",%2,"CustomerAddresses":)"
                                R"([{"CustomerAddress":{%3}},{"CustomerAddress":{%4}}])")
                            .arg(QString(60, 'n'), address("p", R"("phone":"11 123456789012")"),
                                 address("d", R"("active":"0")"), address("h", R"("active":"1")")),
            .Members = R"("total":"90.00","partial_total":"100.00","discount":"2.00","taxes":"1.00","point_sale":"zé",)"
                       R"("store_note":"a,] b","coupon":{"code":"D'EZ","discount":"10.00"},"payment_method_rate":)" +
                       rate + R"(,"Payment":[{"Payment":{"method":"Boleto","note":"pago ","value":"90.00"}}])"};
}

TEST(TraySales, APendingSaleGetsItsInstalmentsAndFollowsTheShop)
{
    TTraySite site(6);
    site.PassWith({{.Id = 9001}});
    EXPECT_EQ(site.Value("select MOV_ORI, MOV_INT, MOV_INT2, MOV_SIT, MOV_FPA, MOV_NRP, MOV_TOT from MOVIMENTO"),
              "20 9001 6 S 4 3 100")
        << site.Log().join('\n');
    EXPECT_THAT(site.Rows("select MOP_VLR, MOP_DTV from MOVIMENTOPARCELAS order by MOP_NRO"),
                ElementsAre("33.34 2026-04-02", "33.33 2026-05-04", "33.33 2026-06-02"));
    EXPECT_TRUE(site.Home.Read("LogEcommerce.log").contains("-> Encontrados 1 pedidos para importar\r\n"));

    // The status step looks at sales whatever the row imports now.
    site.Run("update ECOMMERCE set ECO_TIP = 'X'");
    site.PassWith({{.Id = 9001, .Status = 3}, {.Id = 9002}});
    EXPECT_EQ(site.Value("select MOV_SIT, MOI_DTE from MOVIMENTO, MOVIMENTOITENS"), "C -");
    EXPECT_EQ(site.Value("select count(*) from PEDIDO"), "0");
    EXPECT_THAT(site.Mails(), IsEmpty());
}

TEST(TraySales, CouponRateAndOddValuesFollowTraysOwnRules)
{
    TTraySite site(6);
    site.Run("insert into COLABORADOR (COL_COD, COL_APE) values (40, 'ZÉ');"
             "insert into COLABORADOR (COL_COD, COL_APE) values (41, '');"
             "insert into EMPRESAPAUTACONDICAO (EPC_EMP, EPC_PAT, EPC_CDP, EPC_FPA) values (1, 1, 8, 4);"
             "insert into ECOMMERCESTATUS values (1, 6, '4', '', '?', 'N', 'S')");
    site.PassWith(
        {RichOrder("5"),
         {.Id = 9003, .Payment = R"("payment_method":"outra","installment":"à vista")", .Items = Item(901, 1, "0")},
         {.Id = 9004, .Items = Item(999)},
         {.Id = 9005, .Status = 4}});

    EXPECT_THAT(site.Rows("select MOV_INT, MOV_REP, MOV_FPA, MOV_CDP, MOV_NRP, MOV_TOT, MOV_TOP, MOV_ACR, MOV_DAD, "
                          "MOV_PDA, MOV_PDE, MOV_OBS from MOVIMENTO order by 1"),
                ElementsAre("9002 40 4 8 3 105 83 5 10 10 2 Cupom desconto D'EZ no valor de R$ 10,00",
                            "9003 0 1 1 0 0 0 0 0 0 0 -"));
    EXPECT_EQ(site.Value("select sum(MOP_VLR), count(*) from MOVIMENTOPARCELAS"), "88 3");
    EXPECT_EQ(site.Value("select char_length(MET_END), char_length(MET_CPL), MET_FON from MOVIMENTOENTREGA"),
              "59 19 1234567890");
    EXPECT_EQ(site.LogLinesWith("não importado"),
              QStringList({"Pedido 9004 não importado -> Item sem produto no ERP: 999 (Meia)",
                           "Pedido 9005 não importado -> Status Ecommerce 4 não cadastrado, verifique!"}));
}

TEST(TrayOrders, AnOrderOfTheHeadOfficeHasItsCouponAndItsBuyer)
{
    TTraySite site(5);
    site.Run("update ECOMMERCE set ECO_FFP = 3");
    TTrayOrder order = RichOrder("-3");
    site.PassWith({order});

    EXPECT_EQ(site.Value("select PED_FIL, PED_CDP, PED_TOT, PED_DES, PED_PDE, PED_DAD, PED_PDA, PED_OF1, PEI_IDE, "
                         "PEI_Q02, PEI_Q03 from PEDIDO, PEDIDOITENS"),
              "3 3 90 5 5 10 10 pago VLR PGTO: 90.00 90-901,90-902 1 1")
        << site.Log().join('\n');
    EXPECT_EQ(site.Value("select PED_OBS from PEDIDO"),
              "a,] b\rpago VLR PGTO: 90.00\rCupom desconto: 'D''EZ' Valor do desconto: 10,00");
    EXPECT_EQ(site.Value("select COL_TIP, COL_INF, char_length(COL_RAZ), COL_END, PET_END, CLI_EEN, PET_MUN "
                         "from COLABORADOR, PEDIDOENTREGA, CLIENTE"),
              "CNPJ 11222333000181 50 " + QString(40, 'P') + ' ' + QString(40, 'd') + ' ' + QString(39, 'h') + " 3");

    site.Shop.Play("> GET /orders/9002/*\n< 404");
    site.Pass();
    EXPECT_THAT(site.Mails(), ElementsAre("Erro aplicando status pedido: 9002 -> HTTP/1.1 404"));
    EXPECT_THAT(site.Log(), Contains("TrayAtualizacao.AtualizaEcommerce --> OK"));

    order.Status = 2;
    site.PassWith({order});
    EXPECT_EQ(site.Value("select PED_ECS, PED_STS from PEDIDO"), "2 N") << "the map has no situation for it";
}

TEST(TrayOrders, AnOrderOfABranchHasItsCouponInItsDiscount)
{
    TTraySite site(7);
    TTrayOrder order = RichOrder("-3");
    site.PassWith({order, {.Id = 9003, .Payment = R"("installment":"")"}});

    EXPECT_THAT(
        site.Rows("select PED_IDE, PED_STS, PED_TPC, PED_EQTP, PED_ACR, PED_DES, PED_OBS from PEDIDO order by 1"),
        ElementsAre("9002 1 CNPJ 3 1 12 a,] b\rCupom desconto: 'D''EZ' Valor do desconto: 10,00\rpago \r"
                    "Forma pagamento: Boleto\rQuantd parcelas: 3\rValor pagamento: 90.00",
                    "9003 1 CPF 1 0 0 "))
        << site.Log().join('\n');
    EXPECT_EQ(site.Value("select count(*) from CLIENTE"), "2");

    order.Status = 3;
    site.PassWith({order});
    EXPECT_EQ(site.Value("select PED_STS, PED_SIT from PEDIDO where PED_IDE = 9002"), "3 I");
    order.Status = 2;
    site.PassWith({order});
    EXPECT_EQ(site.LogLinesWith("Pedidos pagos na loja, mas cancelados no ERP: 9002").size(), 1);
}

TEST(TrayOrders, OrdersThatFailHoldTheDateButNeitherOthersNorTheStock)
{
    TTraySite site(5);
    const QList<TTrayOrder> orders = {
        {.Id = 1, .Modified = "2026-02-26", .Payment = R"("payment_method":"cartão","payment_method_id":"7")"},
        {.Id = 2, .Modified = "2026-02-25"},
        {.Id = 3, .Items = Item(901) + ',' + Item(999)},
        {.Id = 4},
        {.Id = 5}};
    const QString imported = "select list(PED_INT, ' '), max(ECO_DUI) from (select * from PEDIDO order by PED_INT), "
                             "ECOMMERCE where ECO_COD = 5";
    site.Offer(orders, 2);
    site.Shop.Play("> GET /orders/2/*\n< 500");
    EXPECT_EQ(site.Sent("PUT /products/variants/").size(), 3);

    EXPECT_EQ(site.Value(imported), "3 4 5 2026-02-25");
    EXPECT_EQ(site.Value("select PED_OBS from PEDIDO where PED_INT = 3"), "\r\rItem sem produto no ERP: 999 (Meia)");
    EXPECT_EQ(site.LogLinesWith("Pedido "),
              QStringList({"Pedido 1 não importado -> Forma de pagamento cartão não cadastrada!",
                           "Pedido 2 não importado -> HTTP/1.1 500", "Pedido 3: Item sem produto no ERP: 999 (Meia)"}));

    site.Run("insert into ECOMMERCEFORMA values (1, 5, 'Cartão', 1)");
    site.Offer(orders, 2);
    site.Shop.Play("> GET /orders?*page=3\n< 200\n\n<html>");
    site.Pass();
    EXPECT_EQ(site.LogLinesWith("Erro ao ImportaPedidos Tray -> Erro na importação dos pedidos!").size(), 1);
    EXPECT_EQ(site.Value(imported), "3 4 5 2026-02-25");

    site.PassWith(orders);
    EXPECT_EQ(site.Value(imported), "1 2 3 4 5 2026-03-02");
}

TEST(TrayOrders, OrdersThatGetNoAnswerHoldTheDateButDoNotPassForASilentShop)
{
    TTraySite site(5);
    site.Offer({{.Id = 1, .Modified = "2026-02-25"}, {.Id = 2}, {.Id = 3}, {.Id = 4}, {.Id = 5}});
    site.Shop.Play("> GET /orders/1/*\n< cut\n> GET /orders/2/*\n< cut\n> GET /orders/4/*\n< cut");
    EXPECT_EQ(site.Sent("PUT /products/variants/").size(), 3);
    EXPECT_THAT(site.Rows("select PED_INT from PEDIDO order by 1"), ElementsAre("3", "5"));
    EXPECT_EQ(site.Value("select ECO_DUI from ECOMMERCE where ECO_COD = 5"), "2026-02-25");
    EXPECT_EQ(site.LogLinesWith("não importado -> Request to ").size(), 3);
}

TEST(TrayOrders, LettersThatTheDatabaseLacksFailNoOrder)
{
    for (const int integration : {5, 6, 7}) {
        TTraySite site(integration);
        site.PassWith({{.Id = 1,
                        .Customer = R"("name":"Ana 李 🌸","cpf":"12345678909","city":"東京","state":"東")",
                        .Members = R"("total":"100.00","point_sale":"🛒","store_note":"presente 🎁")"}});
        EXPECT_EQ(site.Value(integration == 6 ? "select MOV_INT from MOVIMENTO" : "select count(*) from PEDIDO"), "1")
            << site.Log().join('\n');
    }
}

TEST(TrayOrders, ATotalThatChangesBetweenThePagesHasTheListReadAgain)
{
    TTraySite site(5);
    const QList<TTrayOrder> orders = {{.Id = 1}, {.Id = 2}, {.Id = 3, .Modified = "2026-02-27"}, {.Id = 4}};
    const auto firstPage = [&](int total, const QList<TTrayOrder>& listed) {
        return QString("> GET /orders?*&page=1\n< 200\n\n"
                       R"({"paging":{"total":%1,"offset":0,"limit":2},"Orders":[{"Order":{%2}},{"Order":{%3}}]})"
                       "\n")
            .arg(QString::number(total), listed[0].Summary(), listed[1].Summary())
            .toUtf8();
    };
    site.Offer(orders, 2);
    site.Offer(orders.sliced(1), 2);
    // The first order is deleted after the first page.
    site.Shop.Play(firstPage(4, orders) + firstPage(3, orders.sliced(1)));
    site.Pass();
    EXPECT_EQ(site.Value("select list(PED_INT, ' ') from (select * from PEDIDO order by PED_INT)"), "1 2 3 4");
}

TEST(TrayOrders, OneThatStillWaitsForItsPaymentIsNotWrittenAgain)
{
    for (const int integration : {5, 6, 7}) {
        TTraySite site(integration);
        const QString version =
            QString("select RDB$RECORD_VERSION from ") + (integration == 6 ? "MOVIMENTO" : "PEDIDO");
        site.PassWith({{.Id = 1}});
        const QString imported = site.Value(version);
        site.Pass();
        EXPECT_EQ(site.Value(version), imported) << integration;

        site.PassWith({{.Id = 1, .Status = 3}});
        EXPECT_NE(site.Value(version), imported) << integration;
    }
}

TEST(TrayLogin, AfterARefusalNothingIsAskedAndNoSecretIsEverLoggedOrMailed)
{
    TTraySite site(5);
    site.Home.Set(Setting::TrayPartnerAddress, site.Shop.Url("/web_api"));
    const auto expectNoSecret = [&] {
        const QString told = site.Log().join('\n') + site.Mails().join('\n') + site.Home.Read("LogEcommerce.log");
        EXPECT_FALSE(told.contains("secret-")) << told;
        site.Now = site.Now.addSecs(7200);
    };
    EXPECT_EQ(site.Sent("POST /web_api/auth").size(), 2) << "for the status and for the stock";

    for (const QByteArray reply : {"401\n\n{\"url\":\"/orders?access_token=secret-token\"}", "cut"}) {
        site.Shop.Play("> GET /orders?*\n< " + reply);
        site.Pass();
        expectNoSecret();
    }
    for (const QByteArray reply : {"401\n\n{\"code\":\"secret-code\"}", "200\n\n{}", "204"}) {
        site.Shop.Play("> POST /auth\n< " + reply);
        EXPECT_EQ(site.Sent("").size(), 1);
        expectNoSecret();
    }
    EXPECT_EQ(site.Mails().filter("O Tray recusou o acesso").size(), 3);
}

} // namespace
