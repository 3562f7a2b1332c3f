#include "erp/vendora/adapters/nitro/Nitro.h"
#include "erp/vendora/adapters/nitro/ServerNitro.h"
#include "erp/vendora/stock/Batch.h"
#include "platform/rtl/Format.h"
#include "tests/support/vendora/TestVendora.h"

#include <QRegularExpression>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

QByteArray Reply(const QString& operation, const QString& content, int status = 200)
{
    return Format("> POST /*\n~ <tns:%s\n< %d\n\n<e:Envelope xmlns:e=\"http://schemas.xmlsoap.org/soap/envelope/\">"
                  "<e:Body>%s</e:Body></e:Envelope>",
                  operation, status, content)
        .toUtf8();
}

QByteArray Answer(const QString& operation, const QString& result)
{
    return Reply(operation, "<response><return>" + result + "</return></response>");
}

QByteArray Fault(const QString& operation, const QString& text)
{
    return Reply(operation, "<e:Fault><faultstring>" + text + "</faultstring></e:Fault>", 500);
}

/// Orders as id, finalization number and kind of document.
QByteArray Orders(const QList<std::tuple<int, int, QString>>& orders)
{
    QString items;
    for (const auto& [id, finalization, kind] : orders)
        items += Format("<item><id>%0:d</id><cod>%0:d0</cod><ped_idf>%1:d</ped_idf><clitip>%2:s</clitip></item>", id,
                        finalization, kind);
    return Answer("get_pedido", "<pedidos><pedido>" + items + "</pedido></pedidos>");
}

QString Leaves(const TXmlElement& element)
{
    QStringList texts;
    for (const TXmlElement& child : element.Children)
        texts << Leaves(child);
    return element.Children.isEmpty() ? element.Text : texts.join(' ');
}

class NitroShop : public testing::Test, public TTestVendora {
protected:
    using TTestVendora::Run;

    NitroShop() : TTestVendora(TTestDatabase::Merrant)
    {
        Home.Set(Setting::NitroHost, "nitro.example");
        Activate(7);
        Shop.Play(RepliesOf("nitro"));
    }

    void OnlyStock()
    {
        Shop.Play(Answer("get_referencia", ""));
        Shop.Play(Fault("get_pedido", "Nenhum pedido encontrado para filtros informado"));
    }
    /// The calls of one pass: each operation with all its values.
    QStringList CallsOfAPass()
    {
        Shop.TakeRequests();
        Pass();
        QStringList calls;
        for (const TShopRequest& request : Shop.Requests()) {
            const TSoapReader call(request.Body);
            calls << call.Content().Name + ' ' + Leaves(call.Content()).simplified();
        }
        return calls;
    }
    QString CallOfAPass(const QString& operation) { return CallsOfAPass().filter(operation).join('\n'); }
};

TEST_F(NitroShop, OnePassBringsReferencesAndAnOrderAndSendsStatusAndStock)
{
    Run("update ECOMMERCE set ECO_QES = 1");
    EXPECT_THAT(CallsOfAPass(),
                ElementsAre("get_referencia token 7 903", "get_pedido token 7 2 0 0 2",
                            "set_pedido token 5000000001 2 71 2",
                            "set_estoque token 7 2 101 1 2 7 44.00 39.90 101 1 3 4 44.00 39.90 201 1 1 2 60.00 0.00 "
                            "101 1 1 0 44.00 39.90"));

    const TShopRequest request = Shop.Requests().value(1);
    EXPECT_EQ(request.Headers.Value("SOAPAction"), "\"https://nitro.example/soap/serverNitro.php/get_pedido\"");
    EXPECT_TRUE(request.Body.contains(R"(<dtIni xsi:nil="true"/><dtfim xsi:nil="true"/><status xsi:type="xsd:long">)"));
    EXPECT_THAT(Rows("select ECE_PRO, ECE_TAM from ECOMMERCEESTOQUE where ECE_IDI > 903 order by 1"),
                ElementsAre("101 1", "301 1"));
    EXPECT_EQ(
        Value("select PED_IDE, PED_NRO, PED_DTE, PED_TOT, PED_FUN, char_length(PED_NOM), PEI_PRO, PEI_TAM, PEI_QTD, "
              "PEI_PRU from PEDIDO, PEDIDOITENS"),
        "5000000001 41 2024-03-20 88.5 3 50 101 2 2 44.25");
    const QString leftOut = "Item sem produto no ERP: 72 (modelo 99, cor 1)";
    EXPECT_EQ(Value("select PED_OBS from PEDIDO"), leftOut);
    EXPECT_THAT(LogLinesWith(leftOut), ElementsAre("Pedido 41: " + leftOut));

    OnlyStock();
    EXPECT_THAT(CallsOfAPass(), ElementsAre("get_referencia token 7 905", "get_pedido token 7 2 11 0 2"));
    EXPECT_THAT(LogLinesWith("Erro"), IsEmpty());
}

TEST_F(NitroShop, AnOrderThatCannotBeWrittenIsAskedForUntilItIs)
{
    Shop.Play(Orders({{3, 13, "CPF"}, {2, 12, "too long"}, {1, 11, "CPF"}}));
    Pass();
    EXPECT_THAT(Rows("select PED_IDE from PEDIDO order by 1"), ElementsAre("1", "3"));
    EXPECT_EQ(Mails().filter("Pedido 20 não importado -> ").size(), 1);

    Restart();
    Shop.Play(Fault("get_pedido", "Servidor ocupado"));
    EXPECT_EQ(CallOfAPass("get_pedido"), "get_pedido token 7 2 11 0 2");
    EXPECT_EQ(LogLinesWith("Erro na importacao do pedido ->Servidor ocupado").size(), 1);

    Shop.Play(Orders({{2, 12, "CPF"}, {3, 13, "CPF"}}));
    EXPECT_EQ(CallOfAPass("get_pedido"), "get_pedido token 7 2 11 0 2");
    EXPECT_THAT(Rows("select PED_IDE from PEDIDO order by 1"), ElementsAre("1", "2", "3"));
    EXPECT_EQ(CallOfAPass("get_pedido"), "get_pedido token 7 2 13 0 2");
}

TEST_F(NitroShop, AValueThatCannotBeReadCostsOnlyItsOwnRecord)
{
    const auto order = [](int id, const QString& odd) {
        return Format("<item><id>%0:d</id><cod>%0:d0</cod><clitip>CPF</clitip>%1:s<ped_idf>1%0:d</ped_idf></item>", id,
                      odd);
    };
    Shop.Play(Answer("get_pedido", "<pedidos><pedido>" + order(1, "<data>2024-03-20</data>") +
                                       order(2, "<data>0000-00-00</data>") +
                                       order(3, "<itens><item><item><vlunit>10,00</vlunit></item></item></itens>") +
                                       order(4, "<vendedor>Ana</vendedor>") + order(5, "") + "</pedido></pedidos>"));
    const auto reference = [](int id, const QString& sku) {
        return Format("<item><id_inclusao>%d</id_inclusao><tam_posicao>1</tam_posicao><ref_sku>%s</ref_sku></item>", id,
                      sku);
    };
    Shop.Play(Answer("get_referencia", "<referencias><referencia>" + reference(904, "7891234567895") +
                                           reference(907, "201") + reference(906, "201") + reference(905, "x") +
                                           "</referencia></referencias>"));
    Pass();
    EXPECT_THAT(Rows("select PED_IDE from PEDIDO order by 1"), ElementsAre("1", "5"));
    EXPECT_EQ(Log().filter(QRegularExpression("^Pedido [234]0 não importado -> ")).size(), 3);
    EXPECT_EQ(Value("select ECE_PRO from ECOMMERCEESTOQUE where ECE_IDI > 903"), "201");
    EXPECT_EQ(Log().filter(QRegularExpression("^Referência 90[45] não vinculada -> ")).size(), 2);

    const QString stampSql = "select ECE_UAT from ECOMMERCEESTOQUE where ECE_IDI = 907";
    const QString stamp = Value(stampSql);
    Restart();
    EXPECT_THAT(CallsOfAPass().mid(0, 2), ElementsAre("get_referencia token 7 903", "get_pedido token 7 2 11 0 2"));
    EXPECT_EQ(Value(stampSql), stamp) << "an earlier reference for the same position was written again";
    OnlyStock();
    Pass();
    EXPECT_THAT(CallsOfAPass().mid(0, 2), ElementsAre("get_referencia token 7 907", "get_pedido token 7 2 15 0 2"));
}

TEST_F(NitroShop, AfterACallWithoutAnAnswerTheNextPassBeginsBehindIt)
{
    Options.ShopTimeout = std::chrono::milliseconds(100);
    const auto operations = [&] {
        QStringList names;
        for (const QString& call : CallsOfAPass())
            names << call.section(' ', 0, 0);
        return names.join(' ');
    };
    Shop.Play("> POST /*\n~ <tns:get_referencia\n< wait");
    EXPECT_EQ(operations(), "get_referencia");
    EXPECT_EQ(operations(), "get_pedido set_pedido set_estoque get_referencia");
    Shop.Play(Answer("get_referencia", ""));
    EXPECT_EQ(operations(), "get_pedido get_referencia");
    EXPECT_EQ(operations(), "get_referencia get_pedido");
}

TEST_F(NitroShop, ProvisionalNumbersAreReplacedInThisShopsOrdersOnly)
{
    Run("insert into PEDIDO (PED_COD, PED_ECO, PED_IDE, PED_NRO, PED_STS) values (91, 7, 1, '1-1', '2');"
        "insert into PEDIDO (PED_COD, PED_ECO, PED_IDE, PED_NRO, PED_STS) values (92, 8, 1, '1-1', '2')");
    Shop.Play(Orders({{1, 11, "CPF"}}));
    Pass();
    EXPECT_THAT(Rows("select PED_NRO from PEDIDO order by PED_COD"), ElementsAre("10", "1-1"));
}

TEST_F(NitroShop, StockGoesOutInBatchesAndARefusedPositionLosesOnlyItsOwnLink)
{
    OnlyStock();
    // These are all of the model 10, whose number a refusal of product 10 must not be taken for.
    Erp->ExecSQL("execute block as declare N integer = 1; begin while (N <= 118) do begin if (N <> 101) then begin "
                 "insert into PRODUTO (PRO_COD, PRO_MDL, PRO_COR) values (:N, 10, 1); "
                 "insert into ECOMMERCEESTOQUE (ECE_ECO, ECE_PRO, ECE_TAM) values (7, :N, 2); end N = N + 1; end end");
    Run("update ECOMMERCE set ECO_QRT = 50");
    const auto positionsOfAPass = [&] { return CallOfAPass("set_estoque").count('.') / 2; };

    Shop.Play(Fault("set_estoque", "Recv failure: Connection reset by peer"));
    Pass();
    Shop.Play(Fault("set_estoque", "Servidor ocupado"));
    EXPECT_EQ(positionsOfAPass(), 50);
    EXPECT_THAT(Mails(), ElementsAre("Erro na atualizacao do estoque -> Servidor ocupado"));

    Shop.Play(Answer("set_estoque",
                     "<erros><erro><item><produto>10</produto><cor>1</cor><tamanho>2</tamanho></item></erro></erros>"));
    for (const int expected : {50, 50, 20, 0})
        EXPECT_EQ(positionsOfAPass(), expected);
    EXPECT_EQ(Value("select count(*), count(nullif(ECE_PRO, 10)) from ECOMMERCEESTOQUE where ECE_ECO = 7"), "119 119");
}

TEST_F(NitroShop, ASaleThatCommitsAfterALaterOneHasItsStockSent)
{
    OnlyStock();
    Pass();
    const auto till = Firebird.Connect(Path);
    till->StartTransaction();
    till->ExecSQL("update PRODUTO set PRO_Q01 = 2 where PRO_COD = 201");
    Run("update PRODUTO set PRO_Q02 = 9 where PRO_COD = 101");

    EXPECT_FALSE(CallOfAPass("set_estoque").contains("201 1 1"));
    till->Commit();
    EXPECT_TRUE(CallOfAPass("set_estoque").contains("201 1 1 2 "));
    EXPECT_EQ(CallOfAPass("set_estoque"), "");
}

TEST_F(NitroShop, WhileAChangeIsOpenLimitedBatchesGoRound)
{
    OnlyStock();
    Run("update ECOMMERCE set ECO_QRT = 2; delete from ECOMMERCEESTOQUE where ECE_ECO = 7");
    Erp->ExecSQL("execute block as declare N integer = 1; begin while (N <= 7) do begin "
                 "update or insert into PRODUTO (PRO_COD, PRO_MDL, PRO_COR) values (:N, 10, 1); "
                 "insert into ECOMMERCEESTOQUE (ECE_ECO, ECE_PRO, ECE_TAM) values (7, :N, 2); N = N + 1; end end");
    const auto sent = [&] {
        QStringList products;
        for (const QString& position :
             CallOfAPass("set_estoque").section(' ', 4).split(QRegularExpression(" (?=\\d+ 1 2 )")))
            products << position.section(' ', 0, 0);
        return products.join(' ');
    };
    const auto productCard = Firebird.Connect(Path);
    productCard->StartTransaction();
    productCard->ExecSQL("update ECOMMERCEESTOQUE set ECE_IDI = 1 where ECE_ECO = 7 and ECE_PRO = 3");
    EXPECT_EQ(sent(), "1 2");
    EXPECT_EQ(sent(), "3 4");
    Run("update ECOMMERCEESTOQUE set ECE_IDI = 1 where ECE_ECO = 7 and ECE_PRO = 1");
    for (const char* expected : {"5 6", "7 1", "2 3"})
        EXPECT_EQ(sent(), expected);

    productCard->Commit();
    for (const char* expected : {"2 4", "5 6", "7 3", "1"})
        EXPECT_EQ(sent(), expected);
}

TEST_F(NitroShop, PricesFollowTheListTheSizeAndTheCurrency)
{
    OnlyStock();
    Home.Set(Setting::CurrencySymbol, "PYG");
    Run("update PROPSISTEMA set PRS_TCP = 'C', PRS_PPDT = 'S'; update ECOMMERCE set ECO_PAT = 'A';"
        "update PRODUTO set PRO_VLA = 12.75, PRO_VPA = 11 where PRO_COD = 101;"
        "insert into PRODUTOPAUTATAMANHO values ('A', 101, 3, 20, 19); delete from ECOMMERCEESTOQUE where ECE_PRO = "
        "201");
    EXPECT_EQ(CallOfAPass("set_estoque"), "set_estoque token 7 2 10 1 2 10 13 11 10 1 3 5 20 19");
}

TEST_F(NitroShop, APositionWithoutAPriceIsSoldOutUntilItHasOne)
{
    OnlyStock();
    Run("delete from ECOMMERCEESTOQUE where ECE_PRO = 101; update PRODUTO set PRO_VLR = null where PRO_COD = 201");
    EXPECT_EQ(CallOfAPass("set_estoque"), "set_estoque token 7 2 201 1 1 0 0.00 0.00");
    EXPECT_EQ(LogLinesWith("Produto 201 Tamanho 1 na Cor 1 não tem preço").size(), 1);

    Run("update PRODUTO set PRO_VLR = 0 where PRO_COD = 201");
    EXPECT_EQ(CallOfAPass("set_estoque"), "set_estoque token 7 2 201 1 1 3 0.00 0.00");
}

TEST_F(NitroShop, AFaultThatRepeatsTheKeyIsToldWithoutIt)
{
    Run("update ECOMMERCE set ECO_TOK = 'secret-key'");
    for (const char* operation : {"get_referencia", "get_pedido", "set_estoque"})
        Shop.Play(Fault(operation, "Chave secret-key recusada"));
    Pass();
    EXPECT_EQ(LogLinesWith("Chave *** recusada").size(), 3);
    EXPECT_THAT(Mails(), ElementsAre("Erro na importacao do e-commerce estoque -> Chave *** recusada"));
}

TEST_F(NitroShop, EachRowTalksToItsOwnStore)
{
    OnlyStock();
    const TFakeShop second(RepliesOf("nitro"));
    Activate(8, "ECO_PLA = 4, ECO_URL = '" + second.Url() + "'");
    Pass();
    EXPECT_EQ(second.Requests().size(), 4);
    EXPECT_EQ(Value("select PED_ECO from PEDIDO"), "8");
}

TEST_F(NitroShop, ACatalogueOperationNestsItsListsAndNamesTheirTypes)
{
    Shop.Play(Answer("set_banner", "<banners><banner><item><codigo>5</codigo></item></banner></banners>"));
    const Nitro::NitroecomPortType port({.Url = Shop.Url()}, {});

    const Nitro::GetIdBanners ids = port.set_banner("key", {{{.dtInicio = {2024, 3, 1}, .baseCode = "jpg"}}});

    EXPECT_EQ(ids.banners.banner.value(0).codigo, 5);
    const QByteArray body = Shop.Requests().value(0).Body;
    for (const char* part :
         {R"(<banner xsi:type="tns:bannerArray"><banner xsi:type="enc:Array" enc:arrayType="tns:banner[1]">)",
          R"(<dtInicio xsi:type="xsd:date">2024-03-01<)", R"("xsd:base64Binary">anBn<)"})
        EXPECT_TRUE(body.contains(part)) << part;
}

} // namespace
