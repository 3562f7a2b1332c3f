#include "erp/services/vaultkeep/BackupRun.h"

#include "erp/services/vaultkeep/Division.h"
#include "erp/services/vaultkeep/Doubts.h"
#include "erp/services/vaultkeep/Schedule.h"
#include "erp/services/vaultkeep/Upload.h"
#include "platform/rtl/SharedFile.h"
#include "tests/erp/services/vaultkeep/Installation.h"

#include <QDir>

namespace {

class BackupRun : public TInstallation {
protected:
    void Queue(QVariantMap columns = {})
    {
        QVariantMap all = {{"DIR_BKP", Backups.Path()}, {"RESERVA_HD", 0}};
        all.insert(std::move(columns));
        ASSERT_TRUE(
            Home.DM().Execucoes.inserirAtualizar({.Estacao = Home.AddStation(Firebird.Server(), Database, all)}));
    }

    QStringList Queued() { return Home.Column("SELECT FILIAL FROM HORARIO_EXECUCAO"); }

    TTestFirebird Firebird;
    const QString Database = Firebird.Create(TTestDatabase::Lantix);
    TBackupRun Run{Context()};
};

} // namespace

TEST_F(BackupRun, TheLocalServerIsTriedWhenTheNamedOneRefuses)
{
    Queue({{"MAQUINA", "127.0.1.1"}});

    Run.Tick();

    EXPECT_THAT(FilesBelow(Backups.Path()), ElementsAre("LANTIX.FBK", HasText(".ZIP")));
    EXPECT_THAT(Log(), Contains("Fim da segunda tentativa de backup!"));
    EXPECT_THAT(Queued(), IsEmpty());
    EXPECT_FALSE(Context().RunLogs.Peek({Contract, 1, 1}).IsWorthReporting());
}

/// The next run deletes it, and a deleted file takes up its room for as long as somebody has it open.
TEST_F(BackupRun, NobodyKeepsThePackedBackupOpen)
{
    Queue();

    Run.Tick();

    ASSERT_TRUE(QFile::exists(Backups.Path("LANTIX.FBK")));
    EXPECT_EQ(GetOpenDescriptors(Backups.Path("LANTIX.FBK")), QList<int>());
}

TEST_F(BackupRun, ABackupThatCannotBePackedStaysWhereTheDiskHasRoom)
{
    ASSERT_TRUE(QDir(Backups.Path()).mkdir(".packing-0.partial"));
    Queue();

    Run.Tick();

    EXPECT_THAT(FilesBelow(Backups.Path()), ElementsAre("LANTIX.FBK"));
    EXPECT_THAT(Queued(), ElementsAre("1"));
}

TEST_F(BackupRun, ALocalStandInForAnotherComputersDatabaseIsReportedAsAnError)
{
    // No connection can be made to a multicast address, so the first attempt fails at once.
    Queue({{"MAQUINA", "224.0.0.1"}});

    Run.Tick();
    TUpload(Context()).Tick();

    EXPECT_THAT(States(), ElementsAre("NN"));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("Cannot back up 224.0.0.1/")));
    EXPECT_THAT(DoubtAbout(Home.Column("SELECT NOME FROM ARQUIVO").first()),
                testing::Optional(HasText("on this computer instead")));
}

TEST_F(BackupRun, ASilentServerIsReportedAndTheNextStationIsServed)
{
    const TTestFirebird silent;
    Queue({{"PORTA", silent.Server().Port}});
    Queue({{"FILIAL", 2}});
    silent.Freeze();
    const TLittlePatience patience;

    Run.Tick();

    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("the server has stopped answering")));
    EXPECT_THAT(Queued(), ElementsAre("1"));
}

TEST_F(BackupRun, TheServerTellsTheSizeOfADatabaseThatWeCannotSee)
{
    // The server finds it by its alias.
    WriteFileBytes(Firebird.Path("root/databases.conf"), "shop = " + Database.toUtf8() + '\n');

    Context().ReportError(Home.AddStation(Firebird.Server(), "shop"), "the disk is full");

    EXPECT_EQ(Reports().value(0).tamanhoBanco, QFileInfo(Database).size());
}

TEST_F(BackupRun, AnArchiveBelongsToItsStationAlsoWhereAnotherHasTheSameFolderAndDatabaseName)
{
    AddStation({{"ARQ_FDB", "/head office/LANTIX.FDB"}});
    Queue({{"FILIAL", 2}});

    Run.Tick();
    TDivision(Context()).Tick();

    EXPECT_THAT(Home.Column("SELECT FILIAL FROM ARQUIVO"), ElementsAre("2"));
}

TEST_F(BackupRun, AFailedRunPacksNothingIsReportedOnceAndWaitsAnHour)
{
    Backups.Write("LANTIX.FBK", "yesterday's backup");
    ASSERT_TRUE(QFile::rename(Database, Database + ".away"));
    Queue();
    AddSchedule("0830", {"SEGUNDA"});
    const auto tickAfter = [this](std::chrono::seconds time) {
        Clock = Clock.addSecs(time.count());
        Run.Tick();
        return Log().count("Erro na segunda tentativa de backup!");
    };
    Clock = QDateTime({2024, 1, 1}, {8, 30});

    EXPECT_EQ(tickAfter(0s), 1);
    EXPECT_EQ(tickAfter(59min), 1);
    EXPECT_EQ(tickAfter(1min), 2);
    EXPECT_THAT(FilesBelow(Backups.Path()), IsEmpty());
    ASSERT_THAT(ReportedErrors(), ElementsAre(AllOf(HasText("Cannot back up"), HasText("Hora: 0830"))));
    const AzureTorvaleBackup report = Reports()[0];
    EXPECT_EQ(report.token, TFakeCentralService::Token);
    EXPECT_EQ(report.filial.value().contrato, Contract);
    EXPECT_EQ(report.sistema, 5);
    EXPECT_EQ(report.caminhoBanco, Database);
    EXPECT_EQ(report.versaoFirebirdBasica, "3.0");
    EXPECT_GT(report.tamanhoLivre, 0);

    ASSERT_TRUE(QFile::rename(Database + ".away", Database));
    EXPECT_EQ(tickAfter(1h), 2);
    EXPECT_THAT(Queued(), IsEmpty());
}

TEST_F(BackupRun, TheNextTimeThatIsSetEndsThePauseAndBringsOneBackup)
{
    Queue({{"DIR_BKP", Backups.Path("missing")}});
    Clock = QDateTime({2024, 1, 1}, {8, 30});
    Run.Tick();
    Home.Column("UPDATE ESTACAO SET DIR_BKP = '" + Backups.Path() + "'");
    AddSchedule("0832", {"SEGUNDA"});
    TSchedule schedule(Context());

    for (const int archives : {0, 1, 1, 1}) {
        Clock = Clock.addSecs(60);
        schedule.Tick();
        Run.Tick();
        EXPECT_EQ(FilesBelow(Backups.Path()).filter(".ZIP").size(), archives);
    }
    EXPECT_THAT(Queued(), IsEmpty());
}

TEST_F(BackupRun, AnAttemptInWhichTheServiceWasKilledIsReportedOnceAndWaitsAnHourAcrossRestarts)
{
    Queue();
    Home.Write("vaultkeep.backup-1.attempt", "");
    const auto restartAfter = [this](std::chrono::seconds time) {
        Clock = Clock.addSecs(time.count());
        TBackupRun(Context()).Tick();
        return Queued().isEmpty();
    };
    Clock = QDateTime({2024, 1, 1}, {8, 30});

    EXPECT_FALSE(restartAfter(0s));
    EXPECT_FALSE(restartAfter(59min));
    EXPECT_THAT(FilesBelow(Backups.Path()), IsEmpty());
    EXPECT_TRUE(restartAfter(1min));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("killed during the backup of " + Database)));
    EXPECT_FALSE(QFile::exists(Home.Path("vaultkeep.backup-1.attempt")));
}

TEST_F(BackupRun, AFullDiskOrAMissingFolderIsReportedAndTheNextRunFollows)
{
    Queue({{"DIR_BKP", Backups.Path("missing")}});
    Queue({{"FILIAL", 2}});
    Firebird.Connect(Database)->ExecSQL("CREATE TABLE FILLER (TEXT VARCHAR(10000))");
    Firebird.Connect(Database)->ExecSQL("INSERT INTO FILLER SELECT FIRST 300 RPAD('', 10000, 'xy') FROM RDB$FIELDS");
    {
        const TFullDisk full(MegaByte);
        Run.Tick();
    }

    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("missing"), HasText("Cannot write file")));
    EXPECT_THAT(Log(), Contains(HasText("Cannot write file")));
    EXPECT_THAT(FilesBelow(Backups.Path()), IsEmpty());
    EXPECT_THAT(Queued(), ElementsAre("1", "2"));
}

TEST_F(BackupRun, BelowTheReserveNothingIsTouchedAndEachTickReports)
{
    Backups.Write("LANTIX.FBK", "yesterday's backup");
    Queue({{"RESERVA_HD", 101}});
    Firebird.Kill();

    Run.Tick();
    Run.Tick();

    EXPECT_THAT(ReportedErrors(), testing::Each("Espaço em disco insuficiente para efetuar o Backup! "));
    ASSERT_EQ(ReportedErrors().size(), 2);
    EXPECT_EQ(Reports()[0].versaoFirebirdCompleta, "Erro ao obter versão Firebird");
    EXPECT_EQ(Backups.Read("LANTIX.FBK"), "yesterday's backup");
    EXPECT_THAT(Queued(), ElementsAre("1"));
}

TEST(DiskReserve, TheFreeShareIsRoundedWithHalvesToEven)
{
    EXPECT_FALSE(KeepsReserve({-1, 1000}, 0));
    EXPECT_TRUE(KeepsReserve({95, 1000}, 10));
    EXPECT_FALSE(KeepsReserve({94, 1000}, 10));
    EXPECT_FALSE(KeepsReserve({105, 1000}, 11));
    EXPECT_TRUE(KeepsReserve({qint64(1) << 61, qint64(1) << 62}, 50));
}
