// The program itself, between a real Firebird server and a real storage. Every backup is proven by restoring it.

#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "platform/firebird/Backups.h"
#include "platform/rtl/Streams.h"
#include "tests/erp/services/vaultkeep/Installation.h"

#include <QDir>
#include <QRegularExpression>

#include <sys/stat.h>

namespace {

constexpr int TickMilliseconds = 100;
constexpr auto Patience = 3min;

class Service : public TInstallation {
protected:
    Service()
    {
        const auto database = Firebird.Connect(Database);
        database->ExecSQL("CREATE TABLE FOTO (ID INTEGER, CHAVES VARCHAR(8000))");
        for (int id = 0; id < 300; ++id)
            database->ExecSQL("INSERT INTO FOTO VALUES (:ID, :CHAVES)",
                              {{"ID", id}, {"CHAVES", QString(RandomBytes(6000, id).toBase64())}});
        Home.AddStation(Firebird.Server(), Database, {{"DIR_BKP", Backups.Path()}, {"DIVISAO", 1}, {"RESERVA_HD", 0}});
        for (const char* timer : {"VAULTKEEP_BACKUP", "VAULTKEEP_DIVISAO", "VAULTKEEP_TRANSMISSAO"})
            Home.SetTimer(timer, TickMilliseconds);
    }

    ~Service() override { Held = false; }

    void MakeThisMinuteDue()
    {
        const QDateTime now = QDateTime::currentDateTime();
        Home.Write("vaultkeep.lastcheck", now.addSecs(-300).toString("yyyy-MM-ddTHH:mm").toLatin1());
        AddSchedule(now.toString("HHmm"), {"SEGUNDA", "TERCA", "QUARTA", "QUINTA", "SEXTA", "SABADO", "DOMINGO"});
    }

    void Await(const std::function<bool()>& condition)
    {
        if (!WaitUntil(condition, Patience))
            throw Exception("Waited in vain. The log ends with:\n" + Log().mid(Log().size() - 30).join('\n'));
    }

    void RunAndKillWhen(const std::function<bool()>& condition)
    {
        // The log of the former run would stand until the first line of this one.
        QFile::remove(Home.Path(EnumSistemaToLog(TEnumSistema::Vaultkeep)));
        {
            const TTestProcess vaultkeep(VAULTKEEP);
            Await(condition);
        }
        for (const QString& mark : Marks())
            KilledAttempts += Home.Read(mark).isEmpty() ? 1 : 0;
    }

    QStringList Marks() const { return QDir(Home.Path()).entryList({"*.attempt"}); }

    /// One report may tell of several.
    qsizetype ReportedKills() const { return ReportedErrors().join('\n').count("The service was killed during"); }

    /// The next start reports the killed backup and waits. Then the hour is over.
    void LetThePauseEnd()
    {
        // On a busy machine the backup may have ended before the signal came.
        if (Marks().isEmpty())
            return;
        // Killed before it has the answer, it would report that again. The log does not tell whose answer has come:
        // the other thread may have taken this report along. But the file keeps each report until it is confirmed.
        RunAndKillWhen([&] {
            return ReportedKills() == KilledAttempts && !Home.Read("vaultkeep.reports").contains("killed during");
        });
        EXPECT_EQ(ReportedKills(), KilledAttempts);
        EXPECT_FALSE(Log().contains("Inicio -> FDIBBackup.Backup"));
        for (const QString& mark : Marks())
            Home.Write(mark, "2024-01-01T00:00:00Z");
    }

    /// The storage takes the upload whose name ends like that, but its answer stays away until Held is cleared.
    void HoldTheAnswerTo(const QString& ending)
    {
        Storage.Intercept([ending](const TServerRequest& request, const TTestStorage::TForward& forward) {
            THttpResponse response = forward();
            if (request.Method == "PUT" && request.Path.endsWith(ending))
                for (Held = true; Held;)
                    std::this_thread::sleep_for(10ms);
            return response;
        });
    }

    QStringList Archives() const { return QDir(Backups.Path()).entryList({"*.ZIP"}); }
    bool NothingIsQueued() { return Home.Column("SELECT CODIGO FROM HORARIO_EXECUCAO").isEmpty(); }
    bool AllArrived() { return !Archives().isEmpty() && States() == QStringList(Archives().size(), "SS"); }

    void ExpectEveryBackupRestores()
    {
        TAzure azure([this](TContainer) { return Storage.Account(); });
        const TCloudListing manifests = azure.GetFilesPrefixo(Contract, "1/", "1/FMD_");
        EXPECT_EQ(manifests.size(), Archives().size());
        for (const TCloudFile& manifest : manifests) {
            const TTempFolder office;
            const QString base = BaseOfManifest(manifest.Name);
            ASSERT_TRUE(azure.DownloadFile(manifest, office.Path()));
            azure.GetFilesPrefixo(Contract, "1/", "1/" + base);
            ASSERT_TRUE(azure.DownloadListFile(ReadManifest(office.Path(manifest.Name)), office.Path()));
            JuntarArquivos(office.Path(base + ".0001"), office.Path("joined.zip"));
            Descompactar7Zip(office.Path("joined.zip"), office.Path());

            QFile backup(office.Path("LANTIX.FBK"));
            OpenFile(backup, QIODevice::ReadOnly);
            TFirebirdServices(Firebird.Server()).Restore(backup, Firebird.Path(base + ".FDB"));
            EXPECT_TRUE(Firebird.Dump(Firebird.Path(base + ".FDB")) == Firebird.Dump(Database));
        }
    }

    qsizetype KilledAttempts = 0;
    /// Outlives the storage's threads.
    static inline std::atomic<bool> Held = false;
    TTestFirebird Firebird;
    const QString Database = Firebird.Create(TTestDatabase::Lantix);
    TTestStorage& Storage = UseStorage();
};

} // namespace

TEST_F(Service, ADueMinuteEndsInABackupThatRestores)
{
    MakeThisMinuteDue();
    const mode_t formerMask = umask(022);
    TTestProcess vaultkeep(VAULTKEEP);
    umask(formerMask);
    Await([&] { return !Reports().isEmpty(); });
    EXPECT_EQ(vaultkeep.Terminate(), 0);

    for (const QString& name : {QString("LANTIX.FBK"), Archives().first(), QString("fragmento")})
        EXPECT_FALSE(QFile::permissions(Backups.Path(name)).testFlag(QFile::ReadOther)) << name;
    EXPECT_THAT(States(), ElementsAre("SS"));
    EXPECT_EQ(Storage.Names(Contract).size(), 3);
    ExpectEveryBackupRestores();
    const AzureTorvaleBackup report = Reports().first();
    EXPECT_EQ(report.validacao, 0);
    EXPECT_EQ(report.tamanhoBanco, QFileInfo(Database).size());
    EXPECT_THAT(report.log.value(), AllOf(HasText("Inicio gerar backup\r\nFim gerar backup\r\nInicio Zip\r\nFim Zip"),
                                          HasText("Divisao do arquivo"), HasText("sincronizados para azure")));
}

TEST_F(Service, ItGoesOnAfterBeingKilledInEachStage)
{
    MakeThisMinuteDue();
    Home.SetTimer("VAULTKEEP_DIVISAO", 0);
    RunAndKillWhen([&] { return Log().contains("Inicio -> FDIBBackup.Backup"); });
    LetThePauseEnd();
    RunAndKillWhen([&] { return Log().contains("Inicio -> TUtilGeral.Compactar7ZIP") || !Archives().isEmpty(); });
    LetThePauseEnd();
    RunAndKillWhen([&] { return NothingIsQueued() && Marks().isEmpty(); });

    // A pipe in the place of the second part holds the split in its middle.
    const QString parts = Backups.Path("fragmento/") + BaseNameOf(Archives().first());
    ASSERT_TRUE(QDir(Backups.Path()).mkdir("fragmento"));
    ASSERT_EQ(mkfifo(QFile::encodeName(parts + ".0002"), S_IRWXU), 0);
    Home.SetTimer("VAULTKEEP_DIVISAO", TickMilliseconds);
    RunAndKillWhen([&] { return QFile::exists(parts + ".0001"); });
    ASSERT_TRUE(QFile::remove(parts + ".0002"));

    for (const char* ending : {".0001", ".FMD"}) {
        HoldTheAnswerTo(ending);
        RunAndKillWhen([&] { return Held.load(); });
        Held = false;
        EXPECT_THAT(States(), Contains("NS"));
    }

    Storage.Intercept({});
    RunAndKillWhen([&] { return AllArrived() && Fragments().isEmpty() && Marks().isEmpty(); });
    ExpectEveryBackupRestores();
    EXPECT_THAT(FilesBelow(Backups.Path()), Not(Contains(HasText(".partial"))));
    EXPECT_THAT(ReportedErrors(), AllOf(Contains(HasText("killed during the backup of " + Database)),
                                        Contains(HasText("killed during the division of")),
                                        Contains(HasText("killed during the upload of"))));
    EXPECT_EQ(ReportedKills(), KilledAttempts);
    EXPECT_THAT(Marks(), IsEmpty());
}

TEST_F(Service, WithoutInternetBackupsGoOnAndLaterEachArrivesOnce)
{
    Storage.Intercept([](const TServerRequest&, const TTestStorage::TForward&) { return THttpResponse{503}; });
    Central.SetAway(true);
    MakeThisMinuteDue();
    TTestProcess vaultkeep(VAULTKEEP);
    Await([&] { return !Log().filter("Erro Geral EstacaoEnvioLog").isEmpty(); });
    ASSERT_TRUE(Home.DM().Execucoes.inserirAtualizar({.Estacao = Home.DM().Estacoes.listagem().first()}));
    Await([&] { return States() == QStringList{"NS", "NS"}; });

    Storage.Intercept({});
    Await([&] { return AllArrived(); });
    Central.SetAway(false);
    Await([&] { return !Reports().isEmpty(); });
    EXPECT_EQ(vaultkeep.Terminate(), 0);

    ExpectEveryBackupRestores();
    EXPECT_EQ(Storage.Requested("PUT"),
              Storage.Names(Contract).replaceInStrings(QRegularExpression("^"), Contract + '/'));
    ASSERT_EQ(Reports().size(), 1);
    EXPECT_THAT(Reports()[0].log.value(), HasText("Fim Zip"));
}

TEST_F(Service, AStuckUploadHoldsUpNeitherABackupNorTheEnd)
{
    AddArchive("EARLIER.ZIP");
    HoldTheAnswerTo("EARLIER.0001");
    TTestProcess vaultkeep(VAULTKEEP);
    Await([&] { return Held.load(); });

    ASSERT_TRUE(Home.DM().Execucoes.inserirAtualizar({.Estacao = Home.DM().Estacoes.listagem().first()}));
    Await([&] { return States() == QStringList{"NS", "NS"}; });

    EXPECT_EQ(vaultkeep.Terminate(), 0);
    EXPECT_THAT(Reports(), IsEmpty());
}

TEST_F(Service, ASilentServerDoesNotHoldUpTheEnd)
{
    Firebird.Freeze();
    MakeThisMinuteDue();
    TTestProcess vaultkeep(VAULTKEEP);
    Await([&] { return Log().contains("Inicio -> FDIBBackup.Backup"); });

    EXPECT_EQ(vaultkeep.Terminate(), 0);
    EXPECT_FALSE(NothingIsQueued());
}

TEST_F(Service, AReportThatWasNotDeliveredGoesOutAfterARestart)
{
    AddArchive("EARLIER.ZIP");
    Central.SetAway(true);
    RunAndKillWhen([&] { return AllArrived(); });
    Central.SetAway(false);

    RunAndKillWhen([&] { return !Reports().isEmpty(); });

    EXPECT_THAT(Reports()[0].log.value(), HasText("sincronizados para azure"));
    EXPECT_EQ(Reports()[0].tamanhoArquivo, Backups.Read("EARLIER.ZIP").size());
}
