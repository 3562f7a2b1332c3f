#include "erp/vendora/adapters/store/Store.h"

#include "erp/foundation/LanGroup.h"
#include "erp/vendora/Office.h"
#include "erp/vendora/adapters/store/Session.h"
#include "erp/vendora/adapters/tray/Connection.h"
#include "platform/rtl/Format.h"
#include "tests/support/vendora/TestVendora.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const QString Buyer =
    R"({"nome":")" + QString(60, 'n') +
    R"(","inscricao":"12345678909","inscricaoEstadual":"ISENTO","ddd":"41","fone":"123456789012","privilegio":2,)"
    R"("enderecos":[{"logradouro":"Rua XV","numero":15,"cep":"80000-000","municipio":"Curitiba","estado":"PR",)"
    R"("municipioIBGE":4106902}],"marcasFiliaisUsuarios":[{"marca":7},{"marca":8}]})";

QString Item(int codigo, int produto, int tamanho, const QString& valor = "44.00")
{
    return Format(R"({"codigo":%d,"produtoCodigoLantix":%d,"tamanhoPosicao":%d,"quantidade":5,)"
                  R"("quantidadeAtendida":%d,"valorUnitario":"%s"})",
                  codigo, produto, tamanho, codigo % 10, valor);
}

QString Order(int codigo, const QStringList& items, const QString& members = {})
{
    return Format(R"({"codigo":%d,"marca":7,"filial":1,"total":"89.9","usuarioDestino":%s,"pedidosItens":[%s]%s})",
                  codigo, Buyer, items.join(','), members);
}

/// An installation whose one integration, 900, is the maker's store.
class TStoreSite : public TTestVendora {
public:
    explicit TStoreSite(TTestDatabase edition) : TTestVendora(edition)
    {
        const int source = edition == TTestDatabase::Lantix ? 6 : 7;
        Home.Set(Setting::StoreAddress, Shop.Url());
        Home.Set(Setting::StoreUser, "robo");
        Home.Set(Setting::StorePassword, "s\"1");
        Shop.Play(RepliesOf("store"));
        Run(Format("update ECOMMERCEESTOQUE set ECE_ECO = 900 where ECE_ECO = %d", source));
        Activate(source, "ECO_PLA = 6, ECO_COD = 900");
    }

    void Answer(const QString& request, const QString& body)
    {
        Shop.Play(("> " + request + "\n< 200\n\n" + body).toUtf8());
    }
    void Offer(const QStringList& orders)
    {
        Answer("GET /integracao/pedidos", R"({"pedidos":[)" + orders.join(',') + "]}");
    }

    /// What one pass PUTs, each as its path and the list in its body.
    QStringList Sent()
    {
        Shop.TakeRequests();
        Pass();
        QStringList sent;
        for (const QString& request : Shop.TakeRequests().filter("PUT /integracao/"))
            sent << request.section('/', 2).section(' ', 0, 0) + ' ' + request.section('[', 1).chopped(4);
        return sent;
    }
};

TEST(StoreAtThePointOfSale, AnOrderWhoseConfirmationIsCutOffStandsOnceAndTheStoreLearnsOfIt)
{
    TStoreSite site(TTestDatabase::Merrant);
    site.Offer({Order(500, {Item(51, 101, 2)},
                      R"(,"guia":"G-1","prevenda":3,"vendedor":null,"usuarioOrigem":{"inscricao":"11222333000181"},)"
                      R"("pedidosOcorrencias":[{"dataHora":"2024-03-20T23:30:00.000Z"}])"),
                Order(501, {}), Order(502, {Item(52, 101, 2, "muito")})});
    // On a connection that was kept open, the client asks a second time by itself.
    site.Shop.Play("> PUT /integracao/pedidos/status\n< cut\n> PUT /integracao/pedidos/status\n< cut\n"
                   "> PUT /integracao/pedidos/status\n< 200");
    const QStringList sent = site.Sent();

    EXPECT_EQ(
        site.Value("select PED_IDE, PED_DTE, PED_STS, PED_TPC, PED_NOM, PED_TOT, PED_FUN, PED_PVG, PED_TPO, PED_PVD, "
                   "PED_OBS, PEI_IDE, PEI_QTS, PEI_QTD, CLI_INE, CLI_FON, CLI_MUN from PEDIDO, PEDIDOITENS, CLIENTE"),
        "500 2024-03-20 4 CPF " + QString(50, 'N') + " 89.9 0 2 CNPJ 3 G-1 51 5 1 ISENTO 1234567890 2")
        << site.Log().join('\n');
    EXPECT_EQ(site.LogLinesWith("Pedido 500 não confirmado").size(), 1);
    EXPECT_THAT(site.Mails(), ElementsAre(QString("Pedido 502 não importado -> 'muito' não é um valor válido")));
    ASSERT_EQ(sent.size(), 6);
    EXPECT_EQ(sent[2], R"(pedidos/status {"codigo":500,"status":4})");
    EXPECT_EQ(
        sent[3],
        R"(pedidos/itens {"codigo":500,"quantidadeAtendidaPedidosItens":[{"codigo":51,"quantidadeAtendida":1}]})");
    EXPECT_TRUE(sent[4].startsWith(R"(produtos/estoque {"cor":1,"estoque":9,"estoqueTotal":0,"filial":2,"produto":101,)"
                                   R"("tamanhoPosicao":2},)"));

    EXPECT_THAT(site.Sent(), ElementsAre(R"(pedidos/status {"codigo":500,"status":5})"));
    EXPECT_EQ(site.Value("select count(*) from PEDIDO"), "1");
}

TEST(StoreAtThePointOfSale, EachStepLogsInOnceAndAUsersRequestGivesOneNotification)
{
    TStoreSite site(TTestDatabase::Merrant);
    site.Run("update ECOMMERCE set ECO_CEP = 40, ECO_UAT = 99");
    site.Home.Set(Setting::OfficeAddresses, "200.1.1.1");
    site.Home.Set(Setting::PublicAddressPage, site.Shop.Url("/never-asked"));
    site.Answer("GET /integracao/filiais/usuarios", R"({"usuarios":[{"nome":"Sem pedido"},)" + Buyer + "]}");
    site.Pass();

    const QList<TShopRequest> requests = site.Shop.Requests();
    EXPECT_EQ(requests.value(1).Headers.Value("marca"), "admin");
    EXPECT_EQ(requests.last().Headers.Value("marca") + ' ' + requests.last().Headers.Value("authorization"),
              "azul secret-token");
    const QString login =
        "POST /admin/usuarios/login {\r\n\"username\": \"robo\",\r\n\"password\": \"s\\\"1\" \r\n}\r\n";
    EXPECT_THAT(
        site.Shop.TakeRequests(),
        ElementsAre(
            login, "GET /admin/marcas/empresa/12342019", login,
            "GET /integracao/produtos/filial/2/codigointegracao/903", login,
            "GET /integracao/pedidos/status {\r\n\"statusPedido\": {\r\n\"importacao\": true\r\n}\r\n}\r\n",
            "GET /integracao/pedidos {\r\n\"filial\": 2,\r\n\"status\": [1,3]\r\n}\r\n", login, login,
            "GET /integracao/filiais/usuarios {\r\n\"marca\": 7\r\n, \"filial\": 2\r\n, \"permissao\":  [2]\r\n}\r\n"));
    site.Pass();
    EXPECT_EQ(site.Value("select * from NOTIFICACOES"), "1 900 " + QString(50, 'n') + " 12345678909");
    EXPECT_THAT(site.Central.Calls("SetEcommerce"), IsEmpty());
}

TEST(StoreAtThePointOfSale, ABuyerWhoCannotBeRegisteredKeepsHisOrderButAFailedImportSendsNoStock)
{
    TStoreSite site(TTestDatabase::Merrant);
    site.Shop.Play("> GET /integracao/pedidos/status\n< 500");
    EXPECT_THAT(site.Sent(), IsEmpty());
    EXPECT_EQ(site.LogLinesWith("Error code    : 500").size(), 1);

    site.Shop.Play(RepliesOf("store"));
    site.Run("alter table CLIENTE add check (CLI_NRO < 0)");
    site.Offer({Order(500, {Item(51, 101, 2)}), Order(501, {Item(51, 101, 2)}, R"(,"usuarioDestino":null)")});
    site.Pass();
    EXPECT_THAT(site.Rows("select PED_IDE, PED_DTE, PED_TPC from PEDIDO order by 1"),
                ElementsAre("500 2024-03-25 CPF", "501 2024-03-25 "));
    EXPECT_EQ(site.LogLinesWith("Cliente 12345678909 não cadastrado").size(), 1);
}

TEST(StoreAtThePointOfSale, OrdersThatAreOnlyListedAreNeitherWrittenNorConfirmed)
{
    using Store::TStoreAtualizacao;
    TStoreSite site(TTestDatabase::Merrant);
    site.Offer({Order(500, {Item(51, 101, 2)})});
    Store::TStoreSession store(site.RowOf(900));
    store.Marca = {7, "azul"};

    EXPECT_EQ(TStoreAtualizacao::ImportaPedidosStore(store, TStoreAtualizacao::TOrders::OnlyList),
              Store::PedidosStoreImportados);

    EXPECT_TRUE(site.Shop.TakeRequests().last().startsWith("GET /integracao/pedidos {"));
    EXPECT_EQ(site.Value("select count(*) from PEDIDO"), "0");
}

TEST(StoreAtTheHeadOffice, EachBrandsOrdersAreWrittenAndReportedBack)
{
    TStoreSite site(TTestDatabase::Lantix);
    site.Activate(5, "ECO_PLA = 6");
    site.Run("update ECOMMERCEESTOQUE set ECE_STS = 'S', ECE_STP = 'S'; update ECOMMERCE set ECO_REP = 30");
    site.Answer("GET /admin/marcas/*", R"({"empresa":[{"marcas":[{"id":7,"url":"azul"},{"id":8,"url":"verde"}]}]})");
    site.Answer("GET /integracao/filiais/usuarios\n~ \"inscricao\": \"12345678909\"",
                R"({"usuarios":[)" + Buyer + "]}");
    site.Offer({Order(499, {Item(41, 101, 1)}, R"(,"usuarioDestino":{"inscricao":"999"})"),
                Order(500, {Item(51, 101, 2), Item(54, 999, 1), Item(52, 101, 3, "40"), Item(53, 201, 0)},
                      R"(,"filialEntrega":3)"),
                Order(501, {}, R"(,"marca":8,"filialEntrega":1,"vendedor":{"usuarioCodigoLantix":31})")});

    EXPECT_THAT(site.Sent(), ElementsAre(R"(pedidos/status {"codigo":500,"status":4})",
                                         R"(pedidos/itens {"codigo":500,"quantidadeAtendidaPedidosItens":[)"
                                         R"({"codigo":51,"quantidadeAtendida":1},{"codigo":52,"quantidadeAtendida":2},)"
                                         R"({"codigo":53,"quantidadeAtendida":3}]})",
                                         R"(pedidos/status {"codigo":501,"status":4})",
                                         R"(pedidos/itens {"codigo":501,"quantidadeAtendidaPedidosItens":[]})"))
        << site.Log().join('\n');
    EXPECT_THAT(
        site.Rows("select PED_DOC, PED_TPE, PED_FIS, PED_REP, PED_COL, PED_STS, PED_TOT from PEDIDO order by 1"),
        ElementsAre("500 2 3 30 1 N 89.9", "501 1 - 31 1 N 89.9"));
    EXPECT_EQ(site.Value("select PEI_Q02, PEI_Q03, PEI_S03, PEI_QTD, PEI_STA, PEI_PDT, PEI_IDE from PEDIDOITENS "
                         "where PEI_PRO = 101"),
              "1 2 5 3 10 S 2-51,3-52");
    EXPECT_EQ(site.Value("select COL_RAZ, COL_CEP, CLI_EMU from COLABORADOR, CLIENTE"),
              QString(50, 'N') + " 80000000 2");
    EXPECT_TRUE(site.Value("select PED_OBS from PEDIDO where PED_INT = 500")
                    .endsWith("n, Pedido Nro: 500\rItem sem produto no ERP: 54 (999)"));
    EXPECT_EQ(site.Mails().filter("Pedido 499 não importado -> Nao foi possivel criar o Colaborador.").size(), 1);
    EXPECT_EQ(site.Central.Calls("SetEcommerce").size(), 2);
}

TEST(StoreAtTheHeadOffice, AQuestionAboutABuyerThatIsNeverAnsweredHoldsUpNoOtherOrder)
{
    TStoreSite site(TTestDatabase::Lantix);
    const QString known = R"("inscricao":"12345678909")";
    site.Answer("GET /integracao/filiais/usuarios\n~ \"inscricao\": \"12345678909\"",
                R"({"usuarios":[)" + Buyer + "]}");
    site.Shop.Play("> GET /integracao/filiais/usuarios\n~ \"inscricao\": \"98765432100\"\n< cut");
    site.Offer({Order(500, {Item(51, 101, 2)}).replace(known, R"("inscricao":"98765432100")"),
                Order(501, {Item(52, 101, 2)})});
    site.Pass();
    EXPECT_EQ(site.Value("select PED_INT from PEDIDO"), "501");
    EXPECT_EQ(site.LogLinesWith("Pedido 500 não importado -> ").size(), 1);
}

TEST(StoreAtTheHeadOffice, TheMarkOfOrdersMovesOnlyPastWhatTheStoreHasTaken)
{
    TStoreSite site(TTestDatabase::Lantix);
    site.Run("update ECOMMERCEESTOQUE set ECE_STS = 'S', ECE_STP = 'S'");
    for (const QString order : {"1, 500", "2, 501", "3, 0"})
        site.Run("insert into PEDIDO (PED_COD, PED_INT, PED_EMP, PED_ECM, PED_ECS) values (" + order + ", 1, 900, 6)");
    site.Run("insert into PEDIDOITENS (PEI_COD, PEI_PED, PEI_IDE, PEI_Q02) values (1, 1, '77,2-51,15-52', 4)");
    const QString marked = "select PED_INT from PEDIDO join ECOMMERCE on ECO_UAP = PED_UAT";

    site.Shop.Play("> PUT /integracao/pedidos/status\n< 500");
    EXPECT_THAT(site.Sent(), ElementsAre(R"(pedidos/status {"codigo":500,"status":6},{"codigo":501,"status":6})"));
    EXPECT_EQ(site.LogLinesWith("Error code    : 500").size(), 1);
    site.Shop.Play("> PUT /integracao/pedidos/status\n< 200\n> PUT /integracao/pedidos/itens\n< 204");
    EXPECT_TRUE(site.Sent().value(1).contains(R"(:[{"codigo":51,"quantidadeAtendida":4}]})"));
    EXPECT_EQ(site.Value(marked), "");

    site.Answer("PUT /integracao/pedidos/itens", R"({"quantidadeAtendidaPedidos":[{"codigo":500}]})");
    site.Pass();
    EXPECT_EQ(site.Value(marked), "500");
}

TEST(StoreAtTheHeadOffice, NewLinksAreSentAndAPriceThatChangesDuringThePushIsSentNext)
{
    TStoreSite site(TTestDatabase::Lantix);
    site.Run("update ECOMMERCE set ECO_SPP = 'N', ECO_SIN = 'N', ECO_QRTE = 0, ECO_QES = 6;"
             "update PROPSISTEMA set PRS_PPDT = 'S'; delete from EMPRESAPAUTAMODELOARTIGO where EPM_MDL = 20;"
             "insert into EMPRESAPAUTAMODELOTAMANHO values (1, 1, 10, 0, 2, 45, 0, 'A', 0);"
             "insert into EMPRESAPAUTAMODELOTAMANHO values (1, 1, 10, 0, 3, 46, 0, 'A', 0);"
             "insert into EMPRESAPAUTAMODELOTAMANHO values (1, 1, 10, 1, 3, 47, 1, 'A', 0)");
    site.Answer("GET */codigointegracao/903",
                R"({"produtosVariacaoFiliais":[)"
                R"({"produtoCodigoLantix":101,"tamanhoPosicao":1,"codigoControleIntegracao":904}]})");
    const auto office = site.Firebird.Connect(site.Path);
    site.Shop.OnRequest("PUT */valor", [&] { office->ExecSQL("update EMPRESAPAUTAMODELOARTIGO set EPM_PRV = 50"); });
    const auto price = [](int tamanho, const QString& valor, const QString& promocional) {
        return Format(R"({"cor":1,"filial":1,"produto":10,"tamanhoPosicao":%d,"valor":"%s","valorPromocional":"%s"})",
                      tamanho, valor, promocional);
    };

    const QStringList sent = site.Sent();
    EXPECT_EQ(sent.value(0).count(R"("estoque":0)"), 3);
    EXPECT_EQ(sent.value(1), "produtos/valor " + price(1, "44.00", "39.90") + ',' + price(2, "45.00", "0.00") + ',' +
                                 price(3, "47.00", "1.00"));
    EXPECT_EQ(site.Sent().value(1), "produtos/valor " + price(1, "50.00", "39.90"));
    EXPECT_THAT(site.Sent(), IsEmpty());
}

TEST(StoreAtTheHeadOffice, LinksThatCannotBeWrittenAreAnError)
{
    TStoreSite site(TTestDatabase::Lantix);
    site.Run("alter table ECOMMERCEESTOQUE add check (ECE_TAM < 9)");
    site.Answer(
        "GET */codigointegracao/903",
        R"({"produtosVariacaoFiliais":[{"produtoCodigoLantix":101,"tamanhoPosicao":1,"codigoControleIntegracao":905},)"
        R"({"produtoCodigoLantix":101,"tamanhoPosicao":9,"codigoControleIntegracao":904}]})");
    site.Pass();
    EXPECT_EQ(site.LogLinesWith("Erro: ").size(), 1);
    EXPECT_EQ(site.Value("select max(ECE_IDI) from ECOMMERCEESTOQUE"), "903");
}

TEST(StoreAtTheHeadOffice, AskingForAllLinksBringsThoseBelowTheHighest)
{
    TStoreSite site(TTestDatabase::Lantix);
    site.Answer("GET */codigointegracao/0",
                R"({"produtosVariacaoFiliais":[)"
                R"({"produtoCodigoLantix":101,"tamanhoPosicao":1,"codigoControleIntegracao":12}]})");
    Store::TStoreSession store(site.RowOf(900));
    store.Marca = {7, "azul"};

    EXPECT_EQ(Store::TStoreAtualizacao::ImportaReferenciasStore(store, TReferences::All), ReferenciasImportadas);

    EXPECT_EQ(site.Value("select ECE_PRO, ECE_TAM from ECOMMERCEESTOQUE where ECE_IDI = 12"), "101 1");
}

TEST(StoreAtTheHeadOffice, GroupedOrdersComeForAllBranchesOrForNoneAndOnlyOnce)
{
    TStoreSite site(TTestDatabase::Lantix);
    Store::TStoreSession store(site.RowOf(900));
    store.Marca = {7, "azul"};
    const auto import = [&] { return Store::TStoreAtualizacao::EndpointPedidoAgrupado(store); };

    const QString item =
        R"({"produto":%1,"cor":1,"tamanho":%2,"quantidadeAtendida":"%3","valorUnitarioMedio":"10.00"})";
    const QStringList items{item.arg(101).arg(1).arg(2), item.arg(999).arg(2).arg(7), item.arg(101).arg(3).arg(3)};
    site.Answer(
        "GET /integracao/pedidos/ultima-atualizacao/0",
        Format(R"({"codigoUltimaAtualizacao":12,"filiaisItens":[{"filial":2,"itens":[%s]},{"filial":3,"itens":[%s]}]})",
               items.join(','), items[0]));
    site.Answer("GET /integracao/pedidos/ultima-atualizacao/12", R"({"codigoUltimaAtualizacao":12,"filiaisItens":[]})");
    site.Run("insert into FILIAL (FIL_EMP, FIL_COD, FIL_CLI) values (1, 2, 20); insert into FILIAL (FIL_EMP, FIL_COD) "
             "values (1, 3)");
    EXPECT_EQ(import(), QString("Filial 3 não tem cliente respectivo, importação cancelada."));
    EXPECT_EQ(site.Value("select count(*) from PEDIDO"), "0");

    site.Run("update FILIAL set FIL_CLI = 30 where FIL_COD = 3");
    EXPECT_EQ(import(), QString("Importação pedidos agrupados para pré-venda realizada com sucesso!"));
    EXPECT_EQ(import(), QString("Não existem pedidos de pré-venda para serem importados."));
    EXPECT_THAT(
        site.Rows("select PED_FIS, PED_COL, PED_TOT, PED_TPE, PED_STS, PED_ECS, PED_ECO, PED_EPT, PEI_QTD, PEI_ECO, "
                  "PEI_IDE, PED_OBS from PEDIDO join PEDIDOITENS on PEI_PED = PED_COD order by 1"),
        ElementsAre("2 20 50 2 A 4 N - 5 N 1-1,1-3 Item sem produto no ERP: 1 (produto 999)",
                    "3 30 20 2 A 4 N - 2 N 1-1 -"));
}

TEST(StoreEnvironment, MarkersAndTheLanGroupChooseTheServer)
{
    const TTestHome home;
    EXPECT_TRUE(RaisedMessage([&] {
                    Store::CanAcessStore(home.Settings());
                }).startsWith(QString("Não foi possível definir a url")));
    for (const TSettingKey& key : {Setting::StoreAddress, Setting::StoreTestAddress, Setting::StoreDevelopmentAddress,
                                   Setting::StoreLocalAddress, Setting::TrayPartnerAddress})
        home.Set(key, key.Name);
    const auto server = [&] { return Store::CanAcessStore(home.Settings()).url; };

    home.Write("public/storelocalhost.dsm", "");
    EXPECT_EQ(server(), "Address/integracao");
    home.Set(Setting::LanGroup, "rede-torvale");
    EXPECT_EQ(server(), "TestAddress/integracao");
    EXPECT_EQ(Tray::CanAcessTray(home.Settings()).Ambiente, TAmbienteStore::asTeste);
    home.Write("public/desenv.tvl", "");
    EXPECT_EQ(server(), "LocalAddress/integracao");
    QFile::remove(home.Path("public/storelocalhost.dsm"));
    EXPECT_EQ(server(), "DevelopmentAddress/integracao");
}

} // namespace
