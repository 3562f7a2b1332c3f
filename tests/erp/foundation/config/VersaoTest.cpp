#include "tests/support/erp/TestHome.h"

#include <QFile>

#include <sys/stat.h>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Migrations : public testing::Test {
protected:
    void Run(const QString& sql) { Home.DM().SQLiteConnection.Run(sql); }
    bool Migrate() { return Home.DM().VersaoSistema.AtualizarBancoDados(); }

    /// Leaves the later columns, as a build did that added them and then failed to record its step.
    void GoBackTo13()
    {
        Run("DELETE FROM VERSAO WHERE VERSAO > 13");
        Run("DELETE FROM TEMPORIZADOR WHERE CODIGO > 11");
    }

    TTestHome Home;
};

TEST_F(Migrations, AnEmptyFolderGetsTheWholeSchemaOnce)
{
    EXPECT_TRUE(Migrate());
    EXPECT_THAT(Home.Column("SELECT count(*) || '/' || max(VERSAO) FROM VERSAO"), ElementsAre("23/23"));
    EXPECT_THAT(Home.Column("SELECT CODIGO || ' ' || DESCRICAO || ' ' || TEMPO FROM TEMPORIZADOR"),
                ElementsAre("1 CORVANE 60000", "2 TALLYRUN 60000", "3 VENDORA 60000", "4 WATCHPOST 60000",
                            "5 TORVALE_IP 300000", "6 OVERSEER 10000", "8 VAULTKEEP_BACKUP 160000",
                            "9 VAULTKEEP_DIVISAO 120000", "10 VAULTKEEP_TRANSMISSAO 90000",
                            "11 VAULTKEEP_REINICIAR 10800000", "12 VAULTKEEP_MANUTENCAO_AZURE 3600000",
                            "13 INTEGRADOR_SERVICE 90000", "14 VENDORA_REINICIAR 1800000", "15 GAUGELINE 60000"));
    EXPECT_THAT(Home.Column("PRAGMA journal_mode"), ElementsAre("wal"));
    EXPECT_THAT(Home.Errors, IsEmpty());
}

TEST_F(Migrations, TheWholeGroupCanWriteTheFilesWhateverTheUmask)
{
    const mode_t former = umask(022);
    Home.DM();
    umask(former);
    for (const char* name : {"overseer.sqlite", "overseer.sqlite-wal", "overseer.sqlite-shm"}) {
        EXPECT_TRUE(QFile::permissions(Home.Path(name)).testFlag(QFile::WriteGroup)) << name;
        EXPECT_FALSE(QFile::permissions(Home.Path(name)).testFlag(QFile::ReadOther)) << name;
    }
}

TEST_F(Migrations, AChangedAdministratorPasswordCountsAlsoWhereAnEarlierBuildFrozeTheFirstOne)
{
    const auto passwords = [&] {
        QStringList all;
        for (const TModelEstacao& estacao : TFrmDM(Home.Settings(), {}).Estacoes.listagem())
            all << estacao.Senha;
        return all;
    };
    Home.Set(Setting::FirebirdAdminPassword, "first");
    Home.AddStation({{"FILIAL", 1}});
    Home.Set(Setting::FirebirdAdminPassword, "second");
    EXPECT_THAT(passwords(), ElementsAre("second"));

    const TSettings settings = Home.Settings();
    Run("ALTER TABLE ESTACAO DROP COLUMN SENHA");
    Run("ALTER TABLE ESTACAO ADD SENHA VARCHAR(30) NOT NULL DEFAULT '" + settings.GetSecrets().Protect("first") + "'");
    Home.AddStation({{"FILIAL", 2}, {"SENHA", settings.GetSecrets().Protect("first")}});
    EXPECT_THAT(passwords(), ElementsAre("second", "first"));
    Home.Set(Setting::FirebirdAdminPassword, "");
    EXPECT_THAT(passwords(), ElementsAre("first", "first"));
}

TEST_F(Migrations, AnAdministratorPasswordThatIsEnteredAfterTheFirstStartStillCounts)
{
    Home.AddStation({{"FILIAL", 1}});
    Home.AddStation({{"FILIAL", 2}, {"SENHA", "its own"}});
    Home.AddStation({{"FILIAL", 3}, {"USUARIO", "ANA"}});
    Home.Set(Setting::FirebirdAdminPassword, "late");

    QStringList passwords;
    for (const TModelEstacao& estacao : TFrmDM(Home.Settings(), {}).Estacoes.listagem())
        passwords << estacao.Senha;
    EXPECT_THAT(passwords, ElementsAre("late", "its own", ""));
}

TEST_F(Migrations, AnOlderFileKeepsItsStationsAndToleratesColumnsThatAreThere)
{
    Home.AddStation({{"FILIAL", 1}});
    Home.AddStation({{"FILIAL", 2}});
    GoBackTo13();
    Run("ALTER TABLE ESTACAO DROP COLUMN DEPS");

    EXPECT_TRUE(Migrate());
    Home.AddStation({{"FILIAL", 3}});
    EXPECT_THAT(Home.Column("SELECT FILIAL || TORVALE_IP || DEPS || AZURE_DIAS FROM ESTACAO ORDER BY FILIAL"),
                ElementsAre("1SN10", "2NN10", "3SN15"));
    EXPECT_THAT(Home.Errors, IsEmpty());
}

TEST_F(Migrations, AFailedStepIsUndoneReportedAndTakenAgain)
{
    Home.AddStation();
    GoBackTo13();
    Run("CREATE TRIGGER REFUSE BEFORE UPDATE ON ESTACAO WHEN NEW.AZURE_DIAS = 10 BEGIN SELECT RAISE(ABORT, 'no'); END");
    const QString gaugeline = "SELECT count(*) FROM TEMPORIZADOR WHERE DESCRICAO = 'GAUGELINE'";

    EXPECT_FALSE(Migrate());
    EXPECT_EQ(Home.DM().VersaoSistema.versaoAtual(), 21);
    EXPECT_THAT(Home.Column(gaugeline), ElementsAre("0"));
    EXPECT_EQ(Home.Errors.filter("Versão 22").size(), 1);

    Run("DROP TRIGGER REFUSE");
    EXPECT_TRUE(Migrate());
    EXPECT_THAT(Home.Column(gaugeline), ElementsAre("1"));
}

TEST_F(Migrations, AFileOfALaterBuildIsLeftAlone)
{
    Run("INSERT INTO VERSAO (VERSAO) VALUES (30)");
    EXPECT_TRUE(Migrate());
    EXPECT_THAT(Home.Column("SELECT count(*) FROM VERSAO"), ElementsAre("24"));
}

TEST_F(Migrations, AWriteBeforeItsTableExistsIsReportedAndAReadRaises)
{
    const TFrmDM dm(Home.Settings(), [&](const QString& message) { Home.Errors << message; });
    EXPECT_FALSE(dm.Servicos.atualizarVersaoServico(TEnumSistema::Corvane, "20.008.01"));
    EXPECT_EQ(Home.Errors.filter("no such table: SERVICO").size(), 1);
    EXPECT_THROW(dm.Servicos.listagemMonitor(), EDatabaseError);
}

TEST_F(Migrations, AFileThatIsNoDatabaseIsRefusedAndKept)
{
    Home.Write("overseer.sqlite", QByteArray(4096, 'x'));
    EXPECT_THROW(Home.DM(), EDatabaseError);
    EXPECT_EQ(Home.Read("overseer.sqlite"), QByteArray(4096, 'x'));
}

} // namespace
