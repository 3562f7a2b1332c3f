#include "erp/tools/linkprobe/Principal.h"
#include "tests/support/central/FakeCentralService.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/tools/ToolUser.h"

#include <QDeadlineTimer>
#include <QPlainTextEdit>
#include <QTimer>

namespace {

class Linkprobe : public testing::Test {
protected:
    Linkprobe()
    {
        Home.Set(Setting::FirebirdAdminPassword, Firebird.Server().Password);
        Central.StoreIn(Home.Settings());
        Window.emplace(Home.Settings());
        TypeInto(*Window, "Banco", Firebird.Create(TTestDatabase::Lantix));
        TypeInto(*Window, "Porta", QString::number(Firebird.Server().Port));
    }

    void Try(const QString& button, std::initializer_list<TDialogDriver::TStep> messages)
    {
        const TDialogDriver user(messages);
        PressButton(*Window, button);
    }

    TTestHome Home;
    TTestFirebird Firebird;
    TFakeCentralService Central;
    std::optional<TForm1> Window;
};

TEST_F(Linkprobe, ConnectsAndBacksUpOnARealServer)
{
    TypeInto(*Window, "IP", "ignored.invalid");
    PressButton(*Window, "Local");
    Try("Conectar", {Reading("csConnected")});
    Try("Identificar", {Reading("Firebird 3.0")});
    const int collapsed = Window->height();
    Try("Executar", {Reading("Tempo Decorrido -> 00:0")});

    const auto& lines = Control<QPlainTextEdit>(*Window);
    EXPECT_THAT(lines.toPlainText(), Says("closing file, committing, and finishing"));
    EXPECT_GT(QFileInfo(Firebird.Path("BACKUP_TESTE.FBK")).size(), 0);
    EXPECT_GT(Window->height(), collapsed);
    EXPECT_TRUE(WaitUntil([&] { return !lines.isVisible() && Window->height() == collapsed; }));
}

TEST_F(Linkprobe, TellsWhyAServerRefuses)
{
    EXPECT_THAT(Control<QLineEdit>(*Window, "Senha").displayText(), testing::Not(Says(Firebird.Server().Password)));
    PressButton(*Window, "TCPIP");
    TypeInto(*Window, "IP", "127.0.0.1");
    TypeInto(*Window, "Senha", "wrong");
    const THandledFailures failures;
    Try("Conectar", {});
    EXPECT_THAT(failures.Messages(), testing::ElementsAre(Says("user name and password")));
    Try("Executar", {Reading("user name and password"), Reading("Tempo Decorrido")});
    TypeInto(*Window, "Porta", "abc");
    Try("Identificar", {Reading("'abc' não é um número de porta válido\nErro ao obter versão Firebird!")});
}

TEST_F(Linkprobe, ConnectsToTheMachineThatWasTyped)
{
    const THandledFailures failures;
    TypeInto(*Window, "IP", "10.invalid");
    Try("Conectar", {});
    TypeInto(*Window, "Máquina", "till.invalid");
    Try("Conectar", {});
    TypeInto(*Window, "IP", "11.invalid");
    Try("Conectar", {});
    EXPECT_THAT(failures.Messages(),
                testing::ElementsAre(Says("10.invalid"), Says("till.invalid"), Says("11.invalid")));
}

TEST_F(Linkprobe, ClosingTheWindowEndsTheWaitForASilentServer)
{
    ShowActive(*Window);
    Firebird.Freeze();
    QTimer::singleShot(0, &*Window, &QWidget::close);
    const QDeadlineTimer wellBeforeItIsGivenUp(std::chrono::minutes(1));
    Try("Conectar", {});
    EXPECT_FALSE(wellBeforeItIsGivenUp.hasExpired());
    EXPECT_TRUE(WaitUntil([&] { return !Window->isVisible(); }));
}

TEST_F(Linkprobe, SendsItsTestRecordToTheCentralService)
{
    Try("Verificar CRM", {Reading("Azure OK --> Contrato ***FIXO*** 0000/2000")});
    const auto record = Central.Calls("SetTorvaleBackup").at(0).Parameter<AzureTorvaleBackup>("backup");
    EXPECT_EQ(record.filial.value().contrato, "00002000");
    EXPECT_EQ(record.token, TFakeCentralService::Token);
    Central.Fail("SetTorvaleBackup", "Token recusado");
    Try("Verificar CRM", {Reading("Azure Error --> Token recusado")});
}

} // namespace
