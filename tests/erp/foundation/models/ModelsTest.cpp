#include "erp/foundation/Changes.h"
#include "erp/foundation/models/Colaborador.h"
#include "erp/foundation/models/Movimento.h"
#include "erp/foundation/models/Pedido.h"
#include "tests/support/Testing.h"
#include "tests/support/firebird/TestFirebird.h"

#include <thread>

using namespace std::chrono_literals;

namespace {

class Models : public testing::Test {
protected:
    QString Value(const QString& sql) { return Erp->Open(sql).Row(0).Field(0).AsString(); }

    TTestFirebird Firebird;
    QString Path = Firebird.Create(TTestDatabase::Lantix);
    std::unique_ptr<TFirebirdConnection> Erp = Firebird.Connect(Path);
};

TEST_F(Models, ColumnsStandInTheirOwnOrderAndFollowTheirRules)
{
    Erp->ExecSQL("insert into PEDIDO (PED_COD, PED_EMP, PED_SEQ) values (70, 3, 11)");
    TPedido pedido(*Erp);
    pedido.Obs1 = "A";
    pedido.Obs3 = "O'B";
    pedido.Obs = "";
    pedido.DataInclusao = QDateTime({2024, 3, 25}, {14, 5, 9});
    pedido.Emissao = QDate(2024, 3, 25);
    pedido.PrevisaoEntrega = QDate();
    pedido.Desconto = Currency::FromDouble(-0.3);
    pedido.Colaborador = 5;
    pedido.Colaborador = 0;
    pedido.PreVenda = 0;
    pedido.TipoColaborador = tcRepresentante;
    pedido.Situacao = spErro;
    pedido.Empresa = 3;
    pedido.Sequencial = 0;
    pedido.Codigo = 0;

    pedido.GeraLancto(tmInsert);

    EXPECT_EQ(pedido.Statement(tmInsert),
              "INSERT INTO PEDIDO(PED_COD, PED_EMP, PED_SEQ, PED_DTE, PED_DES, PED_OB1, PED_OB3, PED_UDI, PED_ECS, "
              "PED_TCO, PED_OBS, PED_PVD) VALUES (1, 3, 12, '03/25/2024', -0.3, 'A', 'O''B', '03/25/2024 14:05:09', 1, "
              "0, 'A  O''B', 0);");
    EXPECT_EQ(pedido.Codigo, 1);
    EXPECT_EQ(pedido.TipoColaborador, tcNenhum);
    EXPECT_EQ(Value("select PED_DTE from PEDIDO where PED_COD = 1"), "2024-03-25");
}

TEST_F(Models, TheStoresOrdersHaveStatusCodesOfTheirOwn)
{
    TPedido pedido(*Erp);
    pedido.StatusEcommerce = seImportado;
    EXPECT_EQ(pedido.Valores(), "1");
    pedido.Ecommerce = StoreEcommerce;
    pedido.StatusEcommerce = seAprovado;
    EXPECT_EQ(pedido.Valores(), "6, 900");
    EXPECT_EQ(pedido.StatusEcommerce, seAprovado);
}

TEST_F(Models, UpdatesAndDeletesTakeTheirConditionFromTheColumns)
{
    TPedidoItens item(*Erp);
    item.Codigo = 88;
    item.Qtde[3] = 2;
    item.Observacao = "%WHERE% :PEI_COD";
    EXPECT_THROW(item.GeraLancto(tmDelete), EAssertionFailed);
    item.Where = " PEI_COD = :PEI_COD and PEI_OBS in (':x', :PEI_OBS)";
    EXPECT_EQ(item.Statement(tmUpdate),
              "Update PEDIDOITENS set PEI_COD = 88, PEI_Q03 = 2, PEI_OBS = '%WHERE% :PEI_COD' "
              "where  PEI_COD = 88 and PEI_OBS in (':x', '%WHERE% :PEI_COD');");
    item.Clear();
    item.Where = " PEI_PED = :PEI_PED ";
    EXPECT_RAISES(item.Statement(tmDelete), Exception,
                  "Não foi passado infomação para o Campo PEI_PED! Favor Verificar! ");
    item.Pedido = 7;
    EXPECT_EQ(item.Statement(tmDelete), "Delete from PEDIDOITENS where  PEI_PED = 7 ;");

    TCliente cliente(*Erp);
    cliente.Empresa = 1;
    cliente.Codigo = 57;
    cliente.Responsavel = rsFafbrica;
    cliente.EntregaMunicipio = 0;
    EXPECT_EQ(
        cliente.Statement(tmUpdateInsert),
        "UPDATE OR INSERT INTO CLIENTE(CLI_EMP, CLI_COL, CLI_RES) VALUES (1, 57, 1) MATCHING (CLI_EMP, CLI_COL);");
}

TEST_F(Models, NoTextSteersTheStatement)
{
    const std::pair<QString, QString> names[] = {{"genid", "GENID"},
                                                 {"maxcodigo", "MAXCODIGO"},
                                                 {" josé d'ñ ", "JOSÉ D'ñ"},
                                                 {QString("a") + QChar(0) + "b", "AB"}};
    int count = 0;
    for (const auto& [name, stored] : names) {
        TColaborador pessoa(*Erp);
        pessoa.Codigo = 0;
        pessoa.RazaoSocial = name;
        pessoa.Cep = "";
        pessoa.Latitude = -23.5505;
        pessoa.GeraLancto(tmInsert);
        EXPECT_EQ(pessoa.Codigo, ++count);
        EXPECT_EQ(Value(QString("select COL_RAZ from COLABORADOR where COL_COD = %1").arg(count)), stored);
    }
}

TEST_F(Models, ARefusalNamesTheStatementUnlessItIsAboutClosedStock)
{
    TMovimentoItens item(*Erp);
    item.Codigo = 0;
    item.Produto = 101;
    item.Emissao = QDate(1999, 12, 31);
    EXPECT_TRUE(RaisedMessage([&] {
                    item.GeraLancto(tmInsert);
                }).startsWith("O produto 101 tem estoque fechado nesta data, favor verificar!"));

    item.Emissao = QDate();
    item.GeraLancto(tmInsert);
    const QString refusal = RaisedMessage([&] { item.GeraLancto(tmInsert); });
    EXPECT_TRUE(refusal.startsWith("Erro ao gerar movimento, favor verificar! \r"));
    EXPECT_TRUE(refusal.endsWith("\rINSERT INTO MOVIMENTOITENS(MOI_COD, MOI_PRO, MOI_DTE) VALUES (1, 101, null);"));
}

TEST_F(Models, AChangeThatCommitsLateIsWaitedForOrHoldsTheMark)
{
    const auto read = [&](std::chrono::seconds patience) {
        return ReadChanges(*Erp, "select max(PED_UAT) from PEDIDO",
                           "select PED_COD from PEDIDO where PED_UAT > :MARK and PED_UAT <= :UPTO", {{"MARK", 0}},
                           patience);
    };
    const auto till = Firebird.Connect(Path);
    till->StartTransaction();
    till->ExecSQL("insert into PEDIDO (PED_COD) values (1)");
    Erp->ExecSQL("insert into PEDIDO (PED_COD) values (2)");

    const TChanges early = read(1s);
    EXPECT_FALSE(early.Complete);
    EXPECT_EQ(early.Rows.GetRecordCount(), 1);

    const std::jthread cashier([&] {
        std::this_thread::sleep_for(200ms);
        till->Commit();
    });
    const TChanges late = read(60s);
    EXPECT_TRUE(late.Complete);
    EXPECT_EQ(late.Rows.GetRecordCount(), 2);
}

} // namespace
