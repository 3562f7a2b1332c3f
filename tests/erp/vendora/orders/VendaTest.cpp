#include "erp/vendora/orders/Venda.h"
#include "erp/vendora/orders/Controllers.h"
#include "tests/erp/vendora/orders/Fixture.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Sales : public TOrdersFixture {
protected:
    Sales() : TOrdersFixture(6) { Now = {{2024, 3, 15}, {12, 0}}; }

    TWooOrder Sale{
        .Id = 8001,
        .Day = "2024-03-15",
        .Payment = "boleto",
        .Items = R"({"variation_id":903,"quantity":1,"price":60},{"variation_id":901,"quantity":1,"price":45})",
        .Members = R"("total":"100.00","discount_total":"5.00","meta_data":[{"key":"Parcelas","value":3}],)"
                   R"("shipping":{"address_1":"Avenida Engenheiro Luís Carlos Berrini Neto","neighborhood":"Sul"})"};
};

TEST_F(Sales, AnApprovedSaleGetsItsItemsTotalsAndInstalments)
{
    PassWith({Sale});

    EXPECT_EQ(Value("select MOV_INT, MOV_INT2, MOV_ORI, MOV_SIT, MOV_ECS, MOV_DTE, MOV_TOT, MOV_TOP, MOV_DES, MOV_PDE, "
                    "MOV_NRP, MOV_FPA, MOV_CDP, MOV_SFR from MOVIMENTO"),
              "8001 6 20 S 2 2024-03-15 105 105 5 4.7619 3 4 3 2");
    EXPECT_THAT(
        Rows("select MOI_PRO, MOI_Q01, MOI_Q02, MOI_QTD, MOI_PRU, MOI_DTE from MOVIMENTOITENS order by MOI_COD"),
        ElementsAre("201 1 - 1 60 2024-03-15", "101 - 1 1 45 2024-03-15"));
    EXPECT_THAT(Rows("select MOP_NRO, MOP_VLR, MOP_DTV from MOVIMENTOPARCELAS order by 1"),
                ElementsAre("1 33.34 2024-04-15", "2 33.33 2024-05-16", "3 33.33 2024-06-17"));
    EXPECT_EQ(Value("select char_length(MET_END), MET_BAI from MOVIMENTOENTREGA"), "43 SUL");
}

TEST_F(Sales, APendingSaleThatIsCancelledInTheShopGivesItsStockBack)
{
    Run("update ECOMMERCESTATUS set ECS_INT = 'S' where ECS_STM = 'pending'");
    Sale.Status = "pending";
    PassWith({Sale});
    EXPECT_EQ(Value("select MOV_SIT, MOV_ECS, (select count(*) from MOVIMENTOPARCELAS) from MOVIMENTO"), "S 1 0");

    Sale.Status = "cancelled";
    PassWith({Sale});
    EXPECT_EQ(Value("select MOV_SIT, MOV_ECS, (select count(MOI_DTE) from MOVIMENTOITENS) from MOVIMENTO"), "C 3 0");

    Sale.Status = "processing";
    PassWith({Sale});
    EXPECT_EQ(Value("select MOV_ECS from MOVIMENTO"), "3");
    EXPECT_EQ(LogLinesWith("Pedidos pagos na loja, mas cancelados no ERP: 8001").size(), 1);
}

TEST_F(Sales, OnlyASaleOfThisIntegrationOrOfNoneCountsAsImported)
{
    Run("insert into MOVIMENTO (MOV_COD, MOV_EMP, MOV_FIL, MOV_ORI, MOV_INT, MOV_INT2) values (101, 1, 1, 20, 1, 77);"
        "insert into MOVIMENTO (MOV_COD, MOV_EMP, MOV_FIL, MOV_ORI, MOV_INT) values (102, 1, 1, 20, 2)");
    PassWith({{.Id = 1}, {.Id = 2}});
    EXPECT_THAT(Rows("select MOV_INT from MOVIMENTO where MOV_INT2 = 6"), ElementsAre("1"));
}

/// The writer alone, for what no shop of these passes sends.
class Writer : public testing::Test {
protected:
    explicit Writer(TTestDatabase edition = TTestDatabase::Lantix) : Site(edition)
    {
        Order.Cliente.Nome = "Ana";
        Order.Cliente.SetDocumento("123.456.789-09");
    }

    TSavedOrder Save(const TIntegration& integration)
    {
        return TControllerPedido::salvar(integration, TDAOPedidoStatus(integration), Order);
    }

    TTestVendora Site;
    TLogTorvale Log{Site.Home.Path(), TEnumSistema::Vendora};
    TVOPedido Order{.Integracao = 1,
                    .Emissao = {2024, 3, 15},
                    .Status = {"processing"},
                    .Pagamento = {.Descricao = "PIX"},
                    .Items = {{.Integracao = 901, .Quantidade = 4, .Valor = FromCents(3200)}}};
};

TEST_F(Writer, ASalesSurchargeIsAnAmountAndItsDiscountRoundsHalvesUp)
{
    const TIntegration sales(*Site.Erp, {.ID = 6, .TipoImportacao = TEnumTipoImportacao::Venda}, Site.Options, Log);
    Order.Acrescimo = FromCents(1600);
    Order.PercentualAcrescimo = FromCents(300);
    Order.Desconto = FromCents(1);
    Save(sales);
    Order.Integracao = 2;
    Order.Items[0].Valor = {};
    Save(sales);
    Order.Integracao = 3;
    Order.Status.Id = "unheard-of";
    EXPECT_RAISES(Save(sales), EOrderRefused, "Status Ecommerce 'unheard-of' não cadastrado, verifique!");

    EXPECT_THAT(
        Site.Rows("select MOV_TOT, MOV_TOP, MOV_TOD, MOV_ACR, MOV_PAC, MOV_PDE from MOVIMENTO order by MOV_INT"),
        ElementsAre("144 32 128 16 12.5 0.0313", "16 0 0 16 0 0"));
    EXPECT_EQ(Site.Value("select first 1 MOP_VLR, MOP_DTV from MOVIMENTOPARCELAS order by MOP_MOV"),
              "127.99 2024-03-25");
}

class BranchWriter : public Writer {
protected:
    BranchWriter() : Writer(TTestDatabase::Merrant) {}
};

TEST_F(BranchWriter, AnOrderIsWrittenOnceWithoutItsUnknownItemsAndFollowsItsStatus)
{
    Site.Run("insert into ECOMMERCESTATUS values (7, 'paid', 'Pago', 'A', 'A', 'S')");
    const TIntegration branch(*Site.Erp, {.ID = 7, .Filial = 2}, Site.Options, Log);
    Order.Items.append({.ProdutoComposto = "X1", .Integracao = 999, .Quantidade = 1});
    EXPECT_EQ(Save(branch).LeftOut, "Item sem produto no ERP: 999 (X1)");
    EXPECT_FALSE(Save(branch).IsNew);

    EXPECT_EQ(Site.Value("select PED_NRO, PED_STS, PED_INC, PED_EQTP, CLI_RAZ, PEI_PRO, PEI_TAM, PEI_QTD, PEI_PRU "
                         "from PEDIDO, PEDIDOITENS, CLIENTE"),
              "1 processing 12345678909 1 Ana 101 2 4 32");

    TVOPedido open = TControllerPedido::status(branch).value(0);
    open.Status.Id = "paid";
    TControllerPedido::atualizar(branch, TDAOPedidoStatus(branch), open);
    EXPECT_EQ(Site.Value("select PED_STS, PED_SIT from PEDIDO"), "paid A");
    EXPECT_THAT(TControllerPedido::status(branch), IsEmpty());
}

} // namespace
