#include "platform/archive/Zip.h"
#include "platform/rtl/JSON.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/vendora/TestVendora.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

const QString Upload = "SetTorvaleMaloteEcommerceByte";

class Bundle : public testing::Test, public TTestVendora {
protected:
    using TTestVendora::Run;

    Bundle() : TTestVendora(TTestDatabase::Merrant)
    {
        Activate(8);
        Central.Answer(Upload, QString("0;ok"));
    }

    /// The positions that one pass sends; "(none)" without a bundle.
    QString SentInAPass()
    {
        const qsizetype earlier = Central.Calls(Upload).size();
        Pass();
        if (Central.Calls(Upload).size() == earlier)
            return "(none)";
        Sent = UnzipFromMemory(Central.Calls(Upload).last().Parameter<QByteArray>("maloteByte")).value(0);
        const TJSONDocument bundle = ParseJSON(Sent.Content).value();
        QStringList positions;
        for (const TJSONValue& each : bundle["listaEstoque"].GetArray()) {
            positions << QString("%1 %2 %3")
                             .arg(each["codigoProduto"].GetInt())
                             .arg(JSONToString(each["tamanhoProduto"]))
                             .arg(each["quantidadeEstoque"].GetDouble());
        }
        return positions.join(", ");
    }

    TZipItem Sent;
};

TEST_F(Bundle, ItHoldsTheDuePositionsAndMovesOnlyItsOwnMark)
{
    Run("insert into ECOMMERCEESTOQUE (ECE_ECO, ECE_PRO, ECE_TAM) values (8, 101, 0)");
    Central.Answer(Upload, QString("1;later"));
    SentInAPass();
    Central.Fail(Upload, "broken");
    SentInAPass();
    EXPECT_THAT(LogLinesWith("Erro"), ElementsAre("Erro montagem estoque OnLine! broken"));

    Central.Answer(Upload, QString("0;ok"));
    EXPECT_EQ(SentInAPass(), "101 M 10, 101 G 5, 201 P 3, 101 UN 15");
    EXPECT_EQ(Sent.Path, "mMaloteEcommerce.json");
    EXPECT_TRUE(Sent.Content.startsWith(
        R"({"token":"token-of-the-test","filial":{"codigo":2,"contrato":"12342019","apelido":""},)"
        R"("listaEstoque":[{"codigoEcommerce":8,)"));
    EXPECT_THAT(Rows("select ECO_COD, ECO_UAT from ECOMMERCE order by 1"), ElementsAre("7 0", "8 7"));
    EXPECT_THAT(FilesBelow(Home.Path()).filter("Malote"), IsEmpty());

    Run("update ECOMMERCEESTOQUE set ECE_IDI = 1 where ECE_ECO = 7");
    EXPECT_EQ(SentInAPass(), "(none)");
}

TEST_F(Bundle, TheMarkWaitsForASaleThatIsStillOpen)
{
    Pass();
    const auto till = Firebird.Connect(Path);
    till->StartTransaction();
    till->ExecSQL("update PRODUTO set PRO_Q01 = 2 where PRO_COD = 201");
    Run("update PRODUTO set PRO_Q02 = 9 where PRO_COD = 101");

    EXPECT_EQ(SentInAPass(), "101 M 9, 101 G 5");
    till->Commit();
    EXPECT_EQ(SentInAPass(), "201 P 2, 101 M 9, 101 G 5");
}

TEST_F(Bundle, OneSilenceOfTheCentralServiceIsEnoughForAPassAndForOneRow)
{
    Options.CentralTimeout = std::chrono::milliseconds(300);
    Activate(7, "ECO_PLA = 1");
    Activate(8, "ECO_PLA = 1");
    const QString list = "GetListaEcommerceProduto";
    Central.Handle(list, [](const TCentralCall& call) {
        if (call.Parameter<int>("ecommerce") == 7)
            std::this_thread::sleep_for(std::chrono::seconds(2));
        return QList<EcommerceProdutoEstoque>();
    });
    Pass();
    EXPECT_EQ(Central.Calls(list).size(), 1);
    EXPECT_THAT(Central.Calls(Upload), IsEmpty());

    Pass();
    EXPECT_EQ(Central.Calls(list).size(), 3);
    EXPECT_EQ(Central.Calls(Upload).size(), 1);
}

TEST_F(Bundle, AStationWhoseCallsAreNeverAnsweredKeepsNoOtherFromAsking)
{
    Options.CentralTimeout = std::chrono::milliseconds(300);
    Run("update ECOMMERCE set ECO_PLA = 1");
    const QString second = Firebird.Create(TTestDatabase::Merrant, "SECOND.MERRANT.FDB");
    Firebird.Connect(second)->ExecSQL("update ECOMMERCE set ECO_PLA = 1, ECO_SIT = iif(ECO_COD = 8, 'A', 'I')");
    Home.AddStation(Firebird.Server(), second, {{"FILIAL", 3}, {"ECOMMERCE", "S"}});
    Central.Handle(Upload, [](const TCentralCall& call) {
        const QByteArray bundle = UnzipFromMemory(call.Parameter<QByteArray>("maloteByte")).value(0).Content;
        if (bundle.contains(R"("codigo":2)"))
            std::this_thread::sleep_for(std::chrono::seconds(2));
        return QString("0;ok");
    });
    const QString isSent = "select iif(ECO_UAT > 0, 'sent', 'due') from ECOMMERCE where ECO_COD = 8";
    for (const char* expected : {"due", "sent"}) {
        Pass();
        EXPECT_EQ(SelectLines(*Firebird.Connect(second), isSent), QStringList(expected));
    }
    EXPECT_EQ(Value(isSent), "due");
}

TEST_F(Bundle, MagentosReferencesComeThroughTheCentralServiceWhateverTheirSizeTexts)
{
    const auto reference = [](int produto, const QString& tamanho, int inclusao) {
        return EcommerceProdutoEstoque{.codigoProduto = produto, .tamanhoProduto = tamanho, .codigoInclusao = inclusao};
    };
    Central.Answer("GetListaEcommerceProduto", QList{reference(101, "Extra d'grande", 904), reference(201, " G ", 905),
                                                     reference(101, "M", 906), reference(999, "M", 907)});
    Pass();

    EXPECT_EQ(Central.Calls("GetListaEcommerceProduto").at(0).Parameter<int>("codigoInclusao"), 903);
    EXPECT_THAT(
        Rows("select ECE_PRO, ECE_TAM, ECE_IDI from ECOMMERCEESTOQUE where ECE_ECO = 8 and ECE_IDI > 903 order by 3"),
        ElementsAre("101 1 904", "201 3 905", "999 1 907"));
}

} // namespace
