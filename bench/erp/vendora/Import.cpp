#include "bench/erp/vendora/Benchmarks.h"
#include "bench/support/Comparison.h"
#include "platform/firebird/Query.h"
#include "platform/net/HttpClient.h"
#include "platform/rtl/Format.h"
#include "tests/erp/vendora/adapters/tray/Site.h"
#include "tests/erp/vendora/adapters/woocommerce/Orders.h"
#include "tests/support/vendora/TestVendora.h"

#include <deque>

namespace {

/// Of two sizes of one product, for a buyer who is new.
TWooOrder Order(int id)
{
    const QString address =
        R"("address_1":"Rua Augusta","number":"12","city":"Curitiba","state":"PR","postcode":"80000000")";
    return {.Id = id,
            .Items = R"({"variation_id":901,"quantity":1,"price":44},{"variation_id":902,"quantity":2,"price":44})",
            .Billing = Format(R"("first_name":"Ana","persontype":"F","cpf":"%.11d",%s)", id, address),
            .Members = Format(R"("total":"132.00","shipping":{%s})", address)};
}

TTrayOrder SameOrderAtTray(int id)
{
    const QString address =
        R"("address":"Rua Augusta","number":"12","city":"Curitiba","state":"PR","zip_code":"80000000")";
    const QString item = R"({"ProductsSold":{"product_id":90,"variant_id":%d,"quantity":%d,"price":44}})";
    return {.Id = id,
            .Status = 2,
            .Payment = R"("payment_method":"pix","payment_method_id":"1")",
            .Items = Format(item, 901, 1) + ',' + Format(item, 902, 2),
            .Customer = Format(R"("name":"Ana","cpf":"%0:.11d",%1:s,)"
                               R"("CustomerAddresses":[{"CustomerAddress":{"active":"1",%1:s}}])",
                               id, address),
            .Members = R"("total":"132.00","partial_total":"132.00")"};
}

/// What the import asks the database for such an order; :N is its number.
const QStringList LookUps = {
    "select ECO_COD from ECOMMERCE where ECO_COD = 5 and ECO_EMP = 1 with lock",
    "select PED_INT from PEDIDO where PED_EMP = 1 and PED_ECM = 5 and PED_ORI = 20 and PED_INT = :N",
    "select ECF_FPA from ECOMMERCEFORMA where ECF_EMP = 1 and ECF_ECO = 5 and upper(ECF_DFM) = 'PIX'",
    "select CDP_COD from CONDICAOPAGTO where CDP_TIP = 'F' and CDP_C01 = 0",
    "select PRO_GRD from ECOMMERCEESTOQUE join PRODUTO on PRO_COD = ECE_PRO where ECE_ECO = 5 and ECE_IDI = 901",
    "select PRO_GRD from ECOMMERCEESTOQUE join PRODUTO on PRO_COD = ECE_PRO where ECE_ECO = 5 and ECE_IDI = 902",
    "select COL_COD from COLABORADOR where COL_TIP = 'CPF' and COL_INF = :N",
    "select COE_EMP from COLABORADOREMPRESA where COE_EMP = 1 and COE_COL = :N",
    "select MUN_COD from MUNICIPIO where MUN_EST = 'PR' and MUN_NOM = 'CURITIBA'",
    "select MUN_COD from MUNICIPIO where MUN_EST = 'PR' and MUN_NOM = 'CURITIBA'",
    "select MUN_COD from MUNICIPIO where MUN_EST = 'PR' and MUN_NOM = 'CURITIBA'"};

/// The literal statements of the table models; # is the order's number.
const QStringList Literals = {
    "SELECT Coalesce(max(COL_COD),0)+1 FROM COLABORADOR",
    "INSERT INTO COLABORADOR(COL_COD, COL_APE, COL_RAZ, COL_NMF, COL_TIP, COL_INF, COL_END, COL_NRO, COL_MUN, COL_CEP, "
    "COL_ICM, COL_PAI) VALUES (#, 'ANA', 'ANA', 'ANA', 'CPF', '#', 'RUA AUGUSTA', 12, 2, '80000000', 'N', 1)",
    "INSERT INTO COLABORADOREMPRESA(COE_EMP, COE_COL) VALUES (1, #)",
    "INSERT INTO CLIENTE(CLI_EMP, CLI_COL, CLI_EEN, CLI_ENU, CLI_EMU, CLI_ECE, CLI_RES) "
    "VALUES (1, #, 'Rua Augusta', 12, 2, '80000000', 1)",
    "SELECT Coalesce(max(PED_SEQ),0)+1 FROM PEDIDO where PED_EMP = 1",
    "SELECT Gen_Id(GEN_PED_COD,1) from RDB$DATABASE",
    "INSERT INTO PEDIDO(PED_COD, PED_EMP, PED_FIL, PED_SEQ, PED_TPE, PED_ORI, PED_COL, PED_DTE, PED_TOT, PED_EPT, "
    "PED_CDP, "
    "PED_FPA, PED_PAC, PED_PDE, PED_DES, PED_UDI, PED_USU, PED_INT, PED_STS, PED_ECS, PED_FIS, PED_SFR, PED_VFR, "
    "PED_ECO, "
    "PED_ECM, PED_PVD) VALUES (#, 1, 1, #, 1, 20, #, '03/20/2024', 132, 1, 1, 2, 0, 0, 0, '03/25/2024 12:00:00', 1, #, "
    "'N', 2, 1, 2, 0, 'S', 5, 0)",
    "INSERT INTO PEDIDOENTREGA(PET_PED, PET_INF, PET_NOM, PET_END, PET_NRO, PET_MUN, PET_CEP) "
    "VALUES (#, '#', 'Ana', 'Rua Augusta', 12, 2, '80000000')",
    "SELECT Gen_Id(GEN_PEI_COD,1) from RDB$DATABASE",
    "INSERT INTO PEDIDOITENS(PEI_COD, PEI_PED, PEI_EMP, PEI_PRO, PEI_GRD, PEI_Q02, PEI_QTD, PEI_PRU, PEI_ECO, PEI_V02, "
    "PEI_IDE, PEI_USU, PEI_S02, PEI_STA) VALUES (#, #, 1, 101, 1, 1, 1, 44, 'S', 44, '2-901', 1, 1, 1)",
    "Update PEDIDOITENS set PEI_Q03 = 2, PEI_QTD = 3, PEI_PRU = 44, PEI_V03 = 44, PEI_IDE = '2-901,3-902', PEI_S03 = "
    "2, "
    "PEI_STA = 3 where PEI_COD = #"};

void ImportPlainly(const TTestVendora& site, int count)
{
    THttpClient http;
    for (int page = 1; page <= (count + 24) / 25; ++page)
        http.Execute({"GET", site.Shop.Url(Format("/orders?per_page=25&page=%d", page))});

    const auto erp = site.Firebird.Connect(site.Path);
    std::deque<TFirebirdQuery> lookUps;
    for (const QString& sql : LookUps)
        lookUps.emplace_back(*erp, sql);
    for (int id = 1; id <= count; ++id) {
        http.Execute({"GET", site.Shop.Url(Format("/orders/%d", id))});
        erp->RunInTransaction([&] {
            for (TFirebirdQuery& lookUp : lookUps)
                lookUp.Open({{"N", QString::number(id)}});
            for (QString sql : Literals)
                erp->Open(sql.replace('#', QString::number(id)));
        });
    }
}

template <class TOrder>
QList<TOrder> Orders(int count, TOrder (*order)(int))
{
    QList<TOrder> orders;
    for (int id = 1; id <= count; ++id)
        orders << order(id);
    return orders;
}

void ImportAll(TTestVendora& site, int count)
{
    site.Pass();
    Assert(site.Value("select count(*) from PEDIDO").toInt() == count, "Not all orders were imported");
}

/// Without orders, and without stock to send.
void Empty(const TTestVendora& site)
{
    site.Run("update ECOMMERCEESTOQUE set ECE_STS = 'S', ECE_STP = 'S'");
    // Reading a table once more clears away what was deleted, which neither side should pay for.
    for (const QString table :
         {"PEDIDO", "PEDIDOITENS", "PEDIDOENTREGA", "COLABORADOR", "COLABORADOREMPRESA", "CLIENTE"})
        site.Run("delete from " + table + "; select count(*) from " + table);
}

} // namespace

void CompareImport()
{
    const int count = int(ScaledSize(1000));
    TTestVendora site;
    site.Activate(5);
    site.Shop.Play(WooReplies(Orders(count, Order)));
    Compare({.Name = "vendora: import of 1,000 orders / the same requests and statements",
             .Ours = [&] { ImportAll(site, count); },
             .Reference = [&] { ImportPlainly(site, count); },
             .Prepare = [&] { Empty(site); },
             .Rounds = 3,
             .Clock = TComparison::TClock::Wall});
}

void CompareTrayImport()
{
    const int count = int(ScaledSize(1000));
    TTraySite site(5);
    site.Offer(Orders(count, SameOrderAtTray));
    site.Shop.Play(QByteArray(WooReplies(Orders(count, Order))).replace("> GET /orders", "> GET /woo/orders"));
    const auto importFrom = [&](int platform, const QString& path) {
        site.Run(Format("update ECOMMERCE set ECO_PLA = %d, ECO_URL = '%s'", platform, site.Shop.Url(path)));
        ImportAll(site, count);
    };
    Compare({.Name = "vendora: import of 1,000 orders from Tray / from WooCommerce",
             .Ours = [&] { importFrom(7, ""); },
             .Reference = [&] { importFrom(10, "/woo/"); },
             .Prepare = [&] { Empty(site); },
             .Rounds = 3,
             .Clock = TComparison::TClock::Wall});
}
