#include "erp/vendora/adapters/lojaintegrada/LojaIntegrada.h"
#include "erp/vendora/adapters/mkommerce/MKommerce.h"
#include "erp/vendora/adapters/nuvende/Nuvende.h"
#include "erp/vendora/adapters/nuvende/Token.h"
#include "erp/vendora/adapters/woocommerce/WooCommerce.h"
#include "tests/support/vendora/TestVendora.h"

using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct TShopCase {
    QString Folder;
    int Platform;
    QString Token;
    QByteArray Authorization;
    QStringList Requests;
    QString Observation;
    /// The reply to a listing without orders.
    QByteArray Nothing;
    decltype(TOrderSource::ListPage) ListPage;
    /// What the status "On/Hold" adds to the first request.
    QString StatusFilter;
};

const QString Credentials = "identidade=loja&credencial=cred&appKey=app&version=2";

const TShopCase Shops[] = {
    {"woocommerce",
     10,
     "ck_1cs_2 ",
     "Basic " + QByteArray("ck_1:cs_2").toBase64(),
     {"GET /orders?after=2024-02-29T23:59:59&_fields=id,total,discount_total,status,date_created&per_page=25&page=1",
      "GET /orders/7001"},
     "Tocar a campainha\rTipo de pagamento Pix",
     "< 200\nx-wp-totalpages: 7\n\n[]",
     WooCommerce::ListagemPedido,
     "&status=on%2Fhold"},
    {"nuvende",
     8,
     "unused",
     "Bearer from-the-file",
     {"GET /order/search?updated_at=2024-03-01&page=1", "GET /order/search?updated_at=2024-03-01&page=2",
      "GET /order/7001"},
     "Tocar a campainha\rCupom Desconto: DEZ\rPerc. do cupom: 10,00 %\rValor do cupom: 12,00\rMaria d'Ávila",
     "< 400\n\n{\"message\":\"No records found\"}",
     Nuvende::ListagemPedido,
     "&status=On%2FHold"},
    {"lojaintegrada",
     9,
     "chave_api 1 aplicacao 2",
     "chave_api 1 aplicacao 2",
     {"GET /pedido/search?since_atualizado=2024-03-01&limit=20&offset=0",
      "GET /pedido/search?since_atualizado=2024-03-01&limit=20&offset=20", "GET /pedido/7001", "GET /cliente/55"},
     "Tocar a campainha",
     "< 200\n\n{\"meta\":{\"limit\":20,\"offset\":0,\"total_count\":99},\"objects\":[]}",
     LojaIntegrada::ListagemPedido,
     "&situacao_id=On%2FHold"},
    {"mkommerce",
     11,
     "app cred 2",
     "",
     {"POST /pegarPedidos " + Credentials + "&minDtCadastro=1709251200",
      "POST /pegarPedidos " + Credentials +
          "&clientes=1&itens=1&pagamentos=1&fretes=0&descontos=1&representantes=0"
          "&faturamentos=0&observacoes=1&classificacoes=0&enderecos=1&cdsPedido=7001",
      "POST /pegarClientesPorCds " + Credentials + "&endereco=1&telefone=1&cd=55"},
     "Tocar a campainha\rÀ vista\rPIX\rPago\rMaria d'Ávila",
     "< 200\n\n{\"errosContador\":0}",
     MKommerce::ListagemPedido,
     "&cdsStatus=on/hold"},
};

class ShopOrders : public testing::TestWithParam<TShopCase>, public TTestVendora {
protected:
    ShopOrders()
    {
        const TShopCase& shop = GetParam();
        TArqIni::SetToken("Bearer from-the-file");
        Shop.Play(RepliesOf(shop.Folder));
        Activate(5,
                 QString("ECO_PLA = %1, ECO_TOK = '%2', ECO_USU = 'loja', ECO_URL = '%3'")
                     .arg(QString::number(shop.Platform), shop.Token, Shop.Url(shop.Folder == "nuvende" ? "" : "/")));
        TTestVendora::Run("insert into ECOMMERCESTATUS values (1, 5, '2', 'Pago', 'A', 'A', 'S');"
                          "update ECOMMERCEESTOQUE set ECE_STS = 'S', ECE_STP = 'S'");
    }

    QString ImportDate() const { return Value("select ECO_DUI from ECOMMERCE where ECO_COD = 5"); }
};

TEST_P(ShopOrders, TheSameOrderGivesTheSameGoodsAndBuyerOnce)
{
    Pass();

    EXPECT_EQ(Shop.Requests().value(0).Headers.Value("Authorization"), GetParam().Authorization);
    EXPECT_EQ(Shop.TakeRequests(), GetParam().Requests);
    EXPECT_EQ(Value("select PED_INT, PED_ECM, PED_ORI, PED_STS, PED_ECS, PED_DTE, PED_TOT, PED_VFR, PED_SFR, PED_DES, "
                    "PED_PDE, PED_FPA, PED_CDP, PED_COL, PED_SEQ from PEDIDO"),
              "7001 5 20 N 2 2024-03-20 130 10 1 12 10 2 1 1 1")
        << Log().join('\n');
    EXPECT_EQ(Value("select PED_OBS from PEDIDO"), GetParam().Observation);
    EXPECT_EQ(Value("select PEI_PRO, PEI_GRD, PEI_Q01, PEI_Q02, PEI_Q03, PEI_S03, PEI_V03, PEI_QTD, PEI_STA, PEI_PRU, "
                    "PEI_PDT, PEI_IDE from PEDIDOITENS"),
              "101 1 - 1 2 2 44 3 3 44 - 2-901,3-902");
    EXPECT_EQ(Value("select COL_RAZ, COL_TIP, COL_INF, COL_ICM, COL_END, COL_NRO, COL_BAI, COL_MUN, COL_CEP, COL_DDD, "
                    "COL_FON, COL_CEL, COL_EMA from COLABORADOR join COLABORADOREMPRESA on COE_COL = COL_COD"),
              QString("MARIA D'ÁVILA CPF 12345678909 N RUA AUGUSTA 12 CONSOLAÇÃO 1 01305000 11 33334444 988887777 "
                      "maria@mail.example"));
    EXPECT_EQ(
        Value("select PET_NOM, PET_END, PET_NRO, trim(PET_CPL), PET_MUN, PET_CEP, CLI_EMU from PEDIDOENTREGA, CLIENTE"),
        "Maria d'Ávila Rua do Comércio 0 fundos 3 23970000 3");
    EXPECT_EQ(ImportDate(), "2024-03-20");
    EXPECT_THAT(Mails(), IsEmpty());

    const QStringList before = Firebird.Dump(Path);
    Pass();
    EXPECT_THAT(Shop.TakeRequests().filter("7001"), IsEmpty());
    EXPECT_EQ(Firebird.Dump(Path), before);

    TTestVendora::Run("update PEDIDO set PED_ECS = 3");
    Pass();
    EXPECT_EQ(LogLinesWith("Pedidos pagos na loja, mas cancelados no ERP: 7001").size(), 1);
}

TEST_P(ShopOrders, AnEmptyListingIsASuccessButAnotherAnswerIsNot)
{
    Shop.Play("> *\n" + GetParam().Nothing);
    Pass();
    EXPECT_EQ(Shop.TakeRequests().size(), 1);
    EXPECT_THAT(Log(), Contains(QString("Importação pedidos realizada com sucesso!")));

    for (const QByteArray answer : {"200\n\n{\"message\":\"later\"}", "200\n\n<html>", "204", "401\n\n[]"}) {
        Shop.Play("> *\n< " + answer);
        Pass();
        EXPECT_EQ(LogLinesWith("-> Erro ao importar pedidos!").size(), 1) << answer.constData();
    }
    EXPECT_EQ(ImportDate(), "-");
}

TEST_P(ShopOrders, AListingCanBeNarrowedToOneStatus)
{
    const TShopCase& shop = GetParam();
    Shop.Play("> *\n" + shop.Nothing);

    FindShop(shop.Platform)->Open(RowOf(5), [&](TShopSession& session) {
        shop.ListPage(session, {.Since = {2024, 3, 1}, .Status = "On/Hold"}, 0);
    });

    EXPECT_THAT(Shop.TakeRequests(), ElementsAre(shop.Requests.first() + shop.StatusFilter));
}

TEST_P(ShopOrders, WhenTheLastRequestAboutAnOrderFailsItComesInALaterPass)
{
    const QString last = GetParam().Requests.last();
    const QByteArray request = "> " + last.section(' ', 0, 1).toUtf8() + '\n';
    for (const QByteArray answer : {"500", "cut", "200\n\n{}"}) {
        Shop.Play(request + "< " + answer);
        Pass();
        EXPECT_EQ(LogLinesWith("Pedido 7001 não importado -> ").size(), 1) << answer.constData();
    }
    EXPECT_THAT(Rows("select count(*) from PEDIDO union all select count(*) from COLABORADOR"), ElementsAre("0", "0"));

    Shop.Play(RepliesOf(GetParam().Folder));
    Pass();
    EXPECT_EQ(Value("select PED_INT from PEDIDO"), "7001");
}

TEST(NuvendeOrders, APageThatComesEmptyWithTheSameTotalHoldsTheDate)
{
    TTestVendora site;
    site.Shop.Play(RepliesOf("nuvende"));
    site.Activate(5, "ECO_PLA = 8, ECO_URL = '" + site.Shop.Url("") + '\'');
    site.Run("insert into ECOMMERCESTATUS values (1, 5, '2', 'Pago', 'A', 'A', 'S')");
    const QByteArray firstPage =
        "> GET /order/search?*&page=1\n< 200\n\n"
        R"({"items":{"to":1,"total":2,"data":[{"id":7001,"status":2,"created_at":"2024-03-20"}]}})";
    site.Shop.Play(firstPage + "\n> GET /order/search?*&page=2\n< 200\n\n" +
                   R"({"items":{"to":null,"total":2,"data":[]}})");
    site.Pass();
    EXPECT_EQ(site.Value("select PED_INT, ECO_DUI from PEDIDO, ECOMMERCE where ECO_COD = 5"), "7001 -");
}

INSTANTIATE_TEST_SUITE_P(, ShopOrders, testing::ValuesIn(Shops),
                         [](const auto& shop) { return shop.param.Folder.toStdString(); });

} // namespace
