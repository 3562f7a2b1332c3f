#include "platform/archive/Zip.h"
#include "tests/erp/vendora/stock/Fixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const QString Upload = "SetTorvaleMaloteEcommerceByte";

class References : public testing::TestWithParam<QString>, public TStockSite {
protected:
    References() : TStockSite(GetParam(), TTestDatabase::Merrant) { Central.Answer(Upload, QString("0")); }

    QStringList Links() const
    {
        return Rows("select ECE_PRO, ECE_TAM, ECE_IDI from ECOMMERCEESTOQUE where ECE_ECO = 8 order by 1, 2");
    }
};

TEST_P(References, OnlyReadableVariationsAreLinkedAndOnlyOnce)
{
    Pass();
    EXPECT_THAT(Links(), ElementsAre("101 2 901", "101 3 911", "201 1 903"));
    EXPECT_EQ(LogLinesWith("não vinculada").filter(QRegularExpression("^Varia.*o 91[23] ")).size(), 2);
    EXPECT_EQ(Mails().filter("ImportaReferencias -> Erro: ").filter("'abc'").size(), 1);

    const QStringList before = Firebird.Dump(Path);
    Pass();
    EXPECT_EQ(Firebird.Dump(Path), before);
    EXPECT_EQ(Central.Calls(Upload).size(), 1);
}

TEST_P(References, APageThatCannotBeReadEndsTheWalkButNotThePass)
{
    for (const QByteArray reply : {"500", "204", "200\n\n<html>", "200\n\n{}"}) {
        Shop.Play("> GET /products*page=1\n< " + reply);
        Pass();
        EXPECT_EQ(Shop.TakeRequests().size(), 1);
        EXPECT_EQ(LogLinesWith("ImportaReferencias -> Erro: ").size(), 1) << reply.constData();
    }
    EXPECT_EQ(Central.Calls(Upload).size(), 1);
}

INSTANTIATE_TEST_SUITE_P(, References, testing::Values(QString("woocommerce"), QString("nuvende")),
                         [](const auto& shop) { return shop.param.toStdString(); });

TEST(WooCommerceLinks, ARequestWithoutAnswerCostsOnlyItsOwnUntilTheShopIsSilent)
{
    TStockSite site("woocommerce", TTestDatabase::Merrant);
    site.Central.Answer(Upload, QString("0"));
    // The pages have the products 1 and 2, 3, and 4 and 5, each with one variation in the size of its number.
    const QByteArray page = "> GET /products?page=%1\n< 200\nx-wp-totalpages: 3\n\n[%2]\n";
    const QByteArray product = R"({"id":%1,"variations":[1]})";
    QString replies;
    for (const QStringList& each : {QStringList{"1", "1", "2"}, {"2", "3"}, {"3", "4", "5"}}) {
        QStringList products;
        for (const QString& id : each.sliced(1)) {
            products << QString(product).arg(id);
            replies += QString("> GET /products/%1/variations*\n< 200\nx-wp-totalpages: 1\n\n"
                               "[{\"id\":70%1,\"sku\":\"00010010%1\"}]\n")
                           .arg(id);
        }
        replies += QString(page).arg(each.first(), products.join(','));
    }
    const struct {
        QStringList Silent;
        QString Linked;
    } cases[] = {{{"/products/2/*"}, "1 3 4 5"},
                 {{"/products?page=2"}, "1 2 4 5"},
                 {{"/products/2/*", "/products/3/*", "/products/4/*"}, "1"},
                 {{"/products/2/*", "/products/3/*", "/products/5/*"}, "1 4"},
                 {{"/products?page=1"}, "-"}};
    for (const auto& [silent, linked] : cases) {
        site.Run("delete from ECOMMERCEESTOQUE");
        site.Shop.Play(replies.toUtf8());
        for (const QString& request : silent)
            site.Shop.Play("> GET " + request.toUtf8() + "\n< cut");
        site.Pass();
        EXPECT_EQ(site.Value("select list(ECE_TAM, ' ') from ECOMMERCEESTOQUE"), linked) << silent.join(' ');
        EXPECT_EQ(site.LogLinesWith("ImportaReferencias -> Erro: ").size(), 1);
    }
}

TEST(OnlineStock, PendingStockIsPushedFirstAndTheOnlineQuantityFollows)
{
    TStockSite site("woocommerce");
    const auto online = [](int produto, const QString& tamanho, double quantidade, int atualizacao) {
        return EcommerceProdutoEstoque{.codigoProduto = produto,
                                       .tamanhoProduto = tamanho,
                                       .quantidadeEstoque = quantidade,
                                       .codigoAtualizacao = atualizacao};
    };
    const QString list = "GetListaEcommerceEstoque";
    site.Central.Answer(list,
                        QList{online(101, " M ", 2.9, 31), online(201, "Extra grande", 4, 30), online(7, "M", 1, 2)});
    site.Central.Fail(Upload, "busy");
    site.Run("update ECOMMERCEFILIAL set EFI_ONL = 'S'; insert into ECOMMERCEFILIAL values (1, 5, 3, 'S')");
    const QString state = "select ECE_QTO, ECE_STS from ECOMMERCEESTOQUE where ECE_ECO = 5 order by ECE_IDI";

    EXPECT_EQ(site.Pushed().filter("stock_quantity").size(), 3);
    EXPECT_THAT(site.Rows(state), ElementsAre("0 S", "0 S", "0 S"));
    EXPECT_EQ(site.Central.Calls(list).at(0).Parameter("filiais"), "1,3");
    EXPECT_EQ(site.LogLinesWith("estoque online -> busy").size(), 1);

    EXPECT_THAT(site.Pushed(), IsEmpty());
    EXPECT_THAT(site.Rows(state), ElementsAre("2 N", "0 S", "4 N"));
    EXPECT_EQ(site.Value("select ECO_UAE from ECOMMERCE where ECO_COD = 5"), "31");

    site.Central.Fail(list, "broken");
    site.Run("update ECOMMERCEESTOQUE set ECE_QTD = 1 where ECE_IDI = 901");
    EXPECT_EQ(site.Pushed().size(), 1);
    EXPECT_EQ(site.LogLinesWith("Erro ao importar o estoque online -> broken").size(), 1);
}

TEST(OnlineStock, EachIntegrationReportsItsOwnLinksOnce)
{
    TStockSite site("woocommerce");
    site.Activate(6);
    site.Run("update ECOMMERCEFILIAL set EFI_ONL = 'S'; update ECOMMERCE set ECO_UPP = 950;"
             "delete from ECOMMERCEESTOQUE where ECE_ECO = 6 and ECE_IDI > 901");
    site.Central.Answer(Upload, QString("0"));
    site.Pass();
    site.Pass();

    EXPECT_THAT(site.Rows("select ECO_UPP from ECOMMERCE order by ECO_COD"), ElementsAre("903", "901"));
    ASSERT_EQ(site.Central.Calls(Upload).size(), 2);
    EXPECT_EQ(UnzipFromMemory(site.Central.Calls(Upload).last().Parameter<QByteArray>("maloteByte")).value(0).Content,
              R"({"token":"token-of-the-test","token_Specified":true,"filial":{"codigo":1,"contrato":"12342019",)"
              R"("contrato_Specified":true,"apelido":"","apelido_Specified":true},"filial_Specified":true,)"
              R"("listaEstoque":null,"listaEstoque_Specified":false,"listaProduto":[{"filial":null,)"
              R"("filial_Specified":false,"codigoEcommerce":6,"codigoProduto":101,"tamanhoProduto":"M",)"
              R"("tamanhoProduto_Specified":true,"quantidadeEstoque":0.0,"codigoInclusao":901,"codigoAtualizacao":0}],)"
              R"("listaProduto_Specified":true})");
}

} // namespace
