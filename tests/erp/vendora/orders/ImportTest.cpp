#include "erp/vendora/adapters/Shop.h"
#include "erp/vendora/orders/ImportDate.h"
#include "erp/vendora/orders/Mappings.h"
#include "tests/erp/vendora/orders/Fixture.h"

#include <thread>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Import : public TOrdersFixture {
protected:
    Import() : TOrdersFixture(5) {}

    static QList<TWooOrder> Many(int count)
    {
        QList<TWooOrder> orders;
        for (int id = 1; id <= count; ++id)
            orders.append({.Id = id, .Billing = QString(R"("first_name":"B%1","cnpj":"%1")").arg(id)});
        return orders;
    }
    /// Heads, different numbers, deliveries, item rows and buyers.
    QString Counts() const
    {
        return Value("select count(*), count(distinct PED_INT), (select count(*) from PEDIDOENTREGA), "
                     "(select count(*) from PEDIDOITENS), (select count(*) from COLABORADOR) from PEDIDO");
    }
};

TEST(ImportDate, ItFollowsTheNewestOrderInTheErpButPassesNoneThatIsStillToCome)
{
    using enum TOrderFate;
    const auto march = [](int day) { return day == 0 ? QDate() : QDate(2024, 3, day); };
    const struct {
        int Last;
        QList<std::pair<int, TOrderFate>> Orders;
        int Next;
    } cases[] = {{5, {{20, InTheErp}, {18, InTheErp}, {22, Unwanted}}, 20},
                 {5, {{26, InTheErp}}, 25},
                 {5, {{3, InTheErp}}, 5},
                 {5, {{20, InTheErp}, {7, Failed}}, 7},
                 {5, {{20, InTheErp}, {2, Failed}}, 5},
                 {5, {{20, InTheErp}, {0, Failed}}, 5},
                 {5, {{20, InTheErp}, {15, MayStillCome}}, 15},
                 {5, {{20, InTheErp}, {14, MayStillCome}}, 20},
                 {5, {{20, MayStillCome}}, 5},
                 {0, {{20, InTheErp}}, 20},
                 {0, {}, 0}};
    for (const auto& each : cases) {
        QList<TListedDay> days;
        for (const auto& [day, fate] : each.Orders)
            days.append({march(day), fate});
        EXPECT_EQ(NextImportDate(march(each.Last), march(25), days).day(), march(each.Next).day()) << &each - cases;
    }
}

TEST_F(Import, AListingWhoseSecondPageFailsMovesNoDateAndLosesNoOrder)
{
    Options.ShopTimeout = 3s;
    Shop.Play(WooReplies(Many(12), 10));
    const QByteArray firstPageAgain = "200\nx-wp-totalpages: 9\n\n[{" + TWooOrder{1}.Summary().toUtf8() + "}]";
    for (const QByteArray& answer :
         QByteArrayList{"500", "cut", "wait", "200\n\n<html>", "200\n\n[{\"id\":11}]", firstPageAgain}) {
        Shop.Play("> GET /orders?*&page=2\n< " + answer);
        Pass();
        EXPECT_EQ(LogLinesWith("Erro na ImportaPedidos WooCommerce -> Erro ao importar pedidos!").size(), 1)
            << answer.constData();
        EXPECT_EQ(LogLinesWith("Importação interrompida -> ").size(), 1);
    }
    EXPECT_THAT(Mails(), ElementsAre("Erro na ImportaPedidos WooCommerce -> Erro ao importar pedidos!"));
    EXPECT_EQ(ImportDate(), "-");

    PassWith(Many(12));
    EXPECT_EQ(Counts(), "12 12 12 12 12");
    EXPECT_EQ(ImportDate(), "2024-03-20");
}

TEST_F(Import, AnOrderThatIsDeletedWhileTheListIsReadCostsNoOther)
{
    const QList<TWooOrder> orders = {
        {.Id = 1, .Day = "2024-03-22"}, {.Id = 2, .Day = "2024-03-22"}, {.Id = 3, .Day = "2024-03-21"}, {.Id = 4}};
    // The first order goes after the first page, so that the second page begins with the last order.
    Shop.Play(WooReplies(orders, 2).replace("&page=2\n", "&page=none\n") + WooReplies(orders.sliced(1), 2));
    Pass();
    EXPECT_EQ(Orders() + ' ' + ImportDate(), "1 2 3 4 2024-03-22");

    Shop.TakeRequests();
    Pass();
    EXPECT_EQ(Shop.TakeRequests().size(), 2) << "nothing is left behind, so the list is read once";
}

TEST_F(Import, APageThatComesEmptyThoughThereAreMoreOrdersCostsNone)
{
    const QList<TWooOrder> orders = {
        {.Id = 1, .Day = "2024-03-24"}, {.Id = 2, .Day = "2024-03-14"}, {.Id = 3, .Day = "2024-03-12"}, {.Id = 4}};
    const QByteArray nothing = "< 200\n\n[]\n";
    Shop.Play(WooReplies(orders, 2));
    Shop.Play("> GET /orders?*&page=2\n" + nothing);
    Pass();
    Pass();
    EXPECT_EQ(Orders() + ' ' + ImportDate(), "1 2 -");

    // The first order is deleted after the first page, and the second reading, which would find the third, is empty.
    Shop.Play(WooReplies(orders.sliced(1), 2));
    Shop.Play(WooReplies(orders, 2).replace("&page=2\n", "&page=none\n") + "> GET /orders?*&page=1\n" + nothing);
    Pass();
    EXPECT_EQ(Orders() + ' ' + ImportDate(), "1 2 4 -");

    PassWith(orders.sliced(1));
    EXPECT_EQ(Orders() + ' ' + ImportDate(), "1 2 3 4 2024-03-20");
}

TEST_F(Import, AShopThatCountsMoreOrdersThanItListsIsFollowedFromBehind)
{
    const QList<TWooOrder> orders = {{.Id = 1, .Day = "2024-05-01"}, {.Id = 2}};
    Shop.Play(WooReplies(orders).replace("totalpages: 1", "totalpages: 2") + "> GET /orders?*&page=2\n< 200\n\n[]");
    const struct {
        int DaysLater;
        QString Date;
        int LogLines;
    } passes[] = {{0, "-", 1}, {9, "-", 0}, {30, "2024-03-15", 1}, {9, "2024-03-15", 0}, {1, "2024-04-23", 1}};
    for (const auto& pass : passes) {
        Now = Now.addDays(pass.DaysLater);
        Restart();
        Pass();
        EXPECT_EQ(ImportDate(), pass.Date) << Now.toString().toStdString();
        EXPECT_EQ(LogLinesWith("A loja listou menos pedidos").size(), pass.LogLines);
    }
}

TEST_F(Import, AnOrderThatFailsHoldsUpNoOtherButHoldsTheDate)
{
    Run("alter table PEDIDOITENS add check (PEI_QTD < 100)");
    const QString tooMany = R"({"variation_id":901,"quantity":100,"price":44})";
    PassWith({{.Id = 1, .Day = "2024-03-04", .Items = tooMany, .Billing = R"("first_name":"Nobody")"},
              {.Id = 2, .Day = "2024-03-06", .Members = R"("total":"muito")"},
              {.Id = 3}});

    EXPECT_EQ(Counts(), "1 1 1 1 1");
    EXPECT_TRUE(ImportSucceeded());
    EXPECT_EQ(LogLinesWith("Pedido 2 não importado -> total: ").size(), 1);
    EXPECT_EQ(Mails().filter("Pedido 1 não importado -> Erro ao gerar movimento").size(), 1);
    EXPECT_EQ(ImportDate(), "2024-03-04");
}

TEST_F(Import, AnOrderThatTheDatabaseRefusesDoesNotHoldUpTheStock)
{
    Run("alter table PEDIDOITENS add check (PEI_QTD < 1); update ECOMMERCEESTOQUE set ECE_QTD = 7 where ECE_IDI = 902");
    Shop.Play("> PUT /products/90/variations/902\n< 200");
    PassWith({{.Id = 1}});

    EXPECT_EQ(LogLinesWith("Pedido 1 não importado -> Erro ao gerar movimento").size(), 1);
    EXPECT_EQ(Shop.TakeRequests().last(), R"(PUT /products/90/variations/902 {"stock_quantity":7})");
}

TEST_F(Import, OrdersThatAreRefusedOrPaidLateStillArrive)
{
    QList<TWooOrder> orders = {{.Id = 1, .Day = "2024-03-16", .Payment = "cartão"},
                               {.Id = 2, .Day = "2024-03-17", .Items = R"({"variation_id":0,"quantity":1,"price":1})"},
                               {.Id = 3, .Day = "2024-03-18", .Status = "pending"},
                               {.Id = 4, .Day = "2024-03-19", .Items = ""},
                               {.Id = 5, .Day = "2024-03-23"}};
    Run("insert into ECOMMERCEESTOQUE (ECE_EMP, ECE_ECO, ECE_PRO, ECE_TAM, ECE_IDI) values (1, 5, 201, 2, 0)");
    PassWith(orders);
    EXPECT_EQ(Orders(), "5");
    EXPECT_EQ(LogLinesWith("não importado"),
              QStringList({"Pedido 1 não importado -> Forma de pagamento não cadastrada! cartão",
                           "Pedido 2 não importado -> Item sem produto no ERP: 0",
                           "Pedido 4 não importado -> Pedido sem itens"}));
    EXPECT_EQ(ImportDate(), "2024-03-16");

    Run("insert into ECOMMERCEFORMA values (1, 5, 'Cartão', 1)");
    orders[1].Items = orders[0].Items;
    PassWith(orders);
    EXPECT_EQ(ImportDate(), "2024-03-18");

    orders[2].Status = "processing";
    Now = Now.addDays(5);
    PassWith(orders);
    EXPECT_EQ(Orders(), "1 2 3 5");
    EXPECT_EQ(ImportDate(), "2024-03-23");
}

TEST_F(Import, AnOrderIsAwaitedInAnyStatusThatIsNotImported)
{
    // "picking" has a row but is not imported, and nobody has given "on-hold" one.
    Run("insert into ECOMMERCESTATUS values (1, 5, 'picking', 'Separando', 'A', 'A', 'N')");
    for (const QString status : {"on-hold", "picking", "pending", "cancelled"}) {
        Run("delete from PEDIDO; update ECOMMERCE set ECO_DUI = null");
        QList<TWooOrder> orders = {{.Id = 2, .Day = "2024-03-22", .Status = status}, {.Id = 3, .Day = "2024-03-24"}};
        PassWith(orders);
        EXPECT_EQ(Orders() + ' ' + ImportDate(), "3 2024-03-22") << status;
        EXPECT_EQ(LogLinesWith("Status Ecommerce 'on-hold' não cadastrado, verifique!").filter(": 2").size(),
                  status == "on-hold" ? 1 : 0);

        orders[0].Status = "processing";
        PassWith(orders);
        EXPECT_EQ(Orders() + ' ' + ImportDate(), "2 3 2024-03-24") << status;
    }
}

TEST_F(Import, AnOrderThatIsPaidAfterItsCancellationIsNamedAndStaysCancelled)
{
    Run("update ECOMMERCESTATUS set ECS_INT = 'S' where ECS_STM = 'pending'");
    QList<TWooOrder> orders = {{.Id = 1, .Status = "pending"}, {.Id = 2, .Status = "pending"}, {.Id = 3}};
    PassWith(orders);
    orders[0].Status = "cancelled";
    PassWith(orders);
    EXPECT_THAT(LogLinesWith("cancelados no ERP"), IsEmpty());

    // The third one is cancelled in the office.
    Run("update PEDIDO set PED_ECS = 3 where PED_INT = 3");
    orders[0].Status = orders[1].Status = "processing";
    PassWith(orders);
    EXPECT_THAT(Rows("select PED_INT, PED_ECS from PEDIDO order by 1"), ElementsAre("1 3", "2 2", "3 3"));
    EXPECT_EQ(LogLinesWith("cancelados no ERP"), QStringList("Pedidos pagos na loja, mas cancelados no ERP: 1, 3"));
}

TEST_F(Import, OddBuyersAndFreeOrdersAreImported)
{
    Run("insert into COLABORADOR (COL_COD, COL_TIP, COL_INF, COL_RAZ) values (1, 'CNPJ', '', 'SOMEBODY ELSE')");
    const QString longTexts =
        QString(R"("first_name":"%1","address_1":"%1","city":"%1","state":"São Paulo","cnpj":"3")")
            .arg(QString(300, 'x'));
    PassWith({{.Id = 1,
               .Billing = R"("first_name":"genid","cnpj":"1")",
               .Members = R"("total":"0.00","discount_total":"44")"},
              {.Id = 2, .Billing = R"("first_name":"O'Brien\u0000 %WHERE%")"},
              {.Id = 3, .Billing = longTexts},
              {.Id = 4, .Billing = R"("first_name":"Again","cnpj":"1")"}});

    EXPECT_THAT(Rows("select COL_RAZ, COL_CEP, COL_MUN, PED_PDE from PEDIDO join COLABORADOR on COL_COD = PED_COL "
                     "order by PED_INT"),
                ElementsAre("GENID - 100000 0", "O'BRIEN %WHERE% - 100000 0", QString(49, 'X') + " - 100000 0",
                            "GENID - 100000 0"));
}

TEST_F(Import, SizesOfAProductShareARowThatKeepsItsOwnIdentifiers)
{
    PassWith(
        {{.Id = 1,
          .Items = R"({"variation_id":901,"quantity":1,"price":44},{"variation_id":903,"quantity":1,"price":60},)"
                   R"({"variation_id":902,"quantity":2,"price":50},{"variation_id":901,"quantity":4,"price":44})"}});

    EXPECT_THAT(
        Rows("select PEI_PRO, PEI_Q02, PEI_S02, PEI_V03, PEI_QTD, PEI_PDT, PEI_IDE from PEDIDOITENS order by 1"),
        ElementsAre("101 5 5 50 7 S 2-901,3-902,2-901", "201 - - - 1 - 1-903"));
}

TEST_F(Import, OpenOrdersFollowTheShopWhateverHappenedToOthers)
{
    Run("update ECOMMERCESTATUS set ECS_INT = 'S' where ECS_STM = 'pending'");
    PassWith({{.Id = 1, .Status = "pending"}, {.Id = 2, .Status = "pending"}, {.Id = 3, .Status = "pending"}});

    Shop.Play("> GET /orders/1\n< 404");
    PassWith({{.Id = 2, .Status = "on-hold"}, {.Id = 3}, {.Id = 4}});

    EXPECT_THAT(Rows("select PED_INT, PED_ECS, PED_STS from PEDIDO order by 1"),
                ElementsAre("1 1 N", "2 1 N", "3 2 A", "4 2 N"));
    EXPECT_EQ(
        LogLinesWith("não atualizado"),
        QStringList({"Status do pedido 1 não atualizado -> HTTP/1.1 404",
                     "Status do pedido 2 não atualizado -> Status Ecommerce 'on-hold' não cadastrado, verifique!"}));

    Shop.Play("> GET /orders/1\n< cut");
    PassWith({{.Id = 5, .Status = "pending"}});
    EXPECT_EQ(LogLinesWith("Status do pedido 1 não atualizado -> Request to ").size(), 1);
    EXPECT_EQ(Value("select count(*) from PEDIDO"), "5");

    Shop.Play("> GET /orders/*\n< cut");
    Pass();
    EXPECT_EQ(LogLinesWith("Erro na AtualizaStatus WooCommerce -> ").size(), 1);
    EXPECT_THAT(LogLinesWith("ImportaPedidos"), IsEmpty());
}

TEST_F(Import, WhatWouldFailEveryOrderEndsTheStepWithoutADate)
{
    const auto endsWith = [&](const QString& cause) {
        Pass();
        EXPECT_EQ(LogLinesWith("Importação interrompida -> " + cause).size(), 1) << Log().join('\n');
        EXPECT_EQ(Orders() + ImportDate(), "-");
    };
    Options.LockTimeout = 1s;
    Shop.Play(WooReplies(Many(3)));

    Run("update ECOMMERCE set ECO_TIP = 'p'");
    endsWith("Importação de pedidos ou vendas desabilitado.");
    Run("update ECOMMERCE set ECO_TIP = 'P'");

    const auto other = Firebird.Connect(Path);
    other->StartTransaction();
    other->ExecSQL("update ECOMMERCE set ECO_NOM = ECO_NOM");
    endsWith("Não foi possível bloquear a integração");
    other->Rollback();

    Shop.Play("> GET /orders/*\n< cut");
    endsWith("Request to ");
}

TEST_F(Import, AStatusIsFoundByItsIdAndByItsDescription)
{
    const TDAOPedidoStatus statuses{TShopSession(RowOf(5))};

    EXPECT_EQ(statuses.ControlarImportacao(), "|processing|");
    EXPECT_EQ(statuses.BuscarDescricao("pending"), "Pendente");
    EXPECT_EQ(statuses.BuscarDescricao("Pendente"), QString("Não encontrado"));
    EXPECT_EQ(statuses.BuscarCodigoPorPlataforma("CANCELADO"), "cancelled");
    EXPECT_EQ(statuses.BuscarCodigoPorPlataforma("cancelled"), "");
}

TEST_F(Import, ARowWithoutAnyDateListsAllOrders)
{
    Run("update ECOMMERCE set ECO_DII = null");
    PassWith({{.Id = 1}});
    EXPECT_EQ(Shop.TakeRequests().value(0),
              "GET /orders?_fields=id,total,discount_total,status,date_created&per_page=25&page=1");
    EXPECT_EQ(ImportDate(), "2024-03-20");
}

TEST_F(Import, TwoInstallationsAtOnceWriteEachOrderOnce)
{
    Shop.Play(WooReplies(Many(30)));
    // Each waits for the other before its first order, so that both have listed all orders as new.
    std::atomic<int> arrived = 0;
    Shop.OnRequest("GET /orders/1", [&] {
        for (++arrived; arrived < 2;)
            std::this_thread::sleep_for(1ms);
    });
    const auto frame = Home.CreateFrame(TEnumSistema::Vendora);
    {
        const std::jthread second([&] { TVendora(TServiceThread(*frame), Options).TimerTimer(); });
        Pass();
    }
    EXPECT_EQ(Counts(), "30 30 30 30 30");
    EXPECT_THAT(Mails(), IsEmpty());
}

TEST_F(Import, AServiceThatIsEndedMidwayLeavesNoHalfOrderAndTheNextStartBringsTheRest)
{
    Home.SetTimer("VENDORA", 1);
    Shop.Play(WooReplies(Many(9)));
    Shop.Play("> GET /orders/4\n< wait");
    {
        TTestProcess service(VENDORA);
        ASSERT_TRUE(WaitUntil([&] { return Shop.TakeRequests().contains("GET /orders/4"); }));
        EXPECT_EQ(service.Terminate(), EXIT_SUCCESS);
    }
    EXPECT_EQ(Counts() + ' ' + ImportDate(), "3 3 3 3 3 -");

    // The sixth order has its buyer and its head when its item has to wait for this row.
    Shop.Play(WooReplies(Many(9)));
    const auto blocker = Firebird.Connect(Path);
    blocker->StartTransaction();
    blocker->ExecSQL("insert into PEDIDOITENS (PEI_COD) values (6)");
    {
        const TTestProcess killedAtTheEnd(VENDORA);
        ASSERT_TRUE(WaitUntil([&] { return Value("select gen_id(GEN_PEI_COD, 0) from RDB$DATABASE") == "6"; }));
    }
    blocker->Rollback();
    EXPECT_EQ(Counts() + ' ' + ImportDate(), "5 5 5 5 5 -");

    Pass();
    EXPECT_EQ(Counts() + ' ' + ImportDate(), "9 9 9 9 9 2024-03-20");
    EXPECT_THAT(Mails(), IsEmpty());
}

} // namespace
