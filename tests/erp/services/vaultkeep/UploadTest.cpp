#include "erp/services/vaultkeep/Upload.h"

#include "erp/foundation/cloud/BackupParts.h"
#include "erp/services/vaultkeep/Division.h"
#include "erp/services/vaultkeep/Doubts.h"
#include "tests/erp/services/vaultkeep/Installation.h"

#include <QDir>

namespace {

/// One archive of three parts waits for its upload.
class Upload : public TInstallation {
protected:
    Upload()
    {
        AddStation();
        AddArchive("LOJA.ZIP", 2 * MegaByte + 1000);
        Divide();
    }

    void Divide() { TDivision(Context()).Tick(); }
    void Tick() { TUpload(Context()).Tick(); }

    void ExpectItArrivesWhole()
    {
        Divide();
        Tick();
        Tick();
        ASSERT_THAT(States(), ElementsAre("SS"));
        QByteArray joined;
        for (const QString& name : QString(Storage.Get(Folder + "FMD_LOJA.FMD")).split("\r\n", Qt::SkipEmptyParts))
            joined += Storage.Get(Folder + name);
        EXPECT_TRUE(joined == Backups.Read("LOJA.ZIP"));
    }

    TTestStorage& Storage = UseStorage();
    const QString Folder = Contract + "/1/";
};

class OutsidePlatform : public TInstallation {
protected:
    void Tick()
    {
        TDivision(Context()).Tick();
        Step.Tick();
    }

    TTempFolder Cloud;
    TUpload Step{Context()};
};

} // namespace

TEST_F(Upload, ThePartsGoInOneRunAndTheManifestInTheNext)
{
    Storage.Put(Folder + "LOJA.0002", Backups.Read("fragmento/LOJA.0002"));

    Tick();
    EXPECT_THAT(Storage.Requested("PUT"), ElementsAre(Folder + "LOJA.0001", Folder + "LOJA.0003"));
    EXPECT_THAT(Fragments(), ElementsAre("FMD_LOJA.FMD"));
    EXPECT_THAT(States(), ElementsAre("NS"));
    EXPECT_THAT(Reports(), IsEmpty());

    ExpectItArrivesWhole();
    EXPECT_THAT(Fragments(), IsEmpty());
    ASSERT_EQ(Reports().size(), 1);
    EXPECT_EQ(Reports()[0].validacao, 0);
    EXPECT_EQ(Reports()[0].tamanhoArquivo, Backups.Read("LOJA.ZIP").size());
    EXPECT_THAT(Reports()[0].log.value(),
                AllOf(HasText("Divisao do arquivo"), HasText("Todos arquivos sincronizados para azure")));
}

TEST_F(Upload, ABlobOfAnotherSplitDoesNotStandForAPart)
{
    Storage.Put(Folder + "LOJA.0001", "another size");
    Storage.Put(Folder + "LOJA.0002", QByteArray(MegaByte, 'x'));
    Storage.Put(Folder + "FMD_LOJA.FMD", "LOJA.0001\r\n");

    ExpectItArrivesWhole();
}

TEST_F(Upload, APartThatWasDamagedOnTheDiskIsMadeAndSentAgainBeforeTheManifest)
{
    Backups.Write("fragmento/LOJA.0002", Backups.Read("fragmento/LOJA.0002").replace(5000, 4, "oops"));

    Tick();
    Tick();
    EXPECT_THAT(Storage.Names(Contract), Not(Contains("1/FMD_LOJA.FMD")));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("other bytes than the archive in LOJA.0002")));

    ExpectItArrivesWhole();
    EXPECT_EQ(Storage.Requested("PUT").filter("LOJA.0").size(), 4);
}

TEST_F(Upload, PartsThatAreListedWithoutAnMD5AreReadBack)
{
    Storage.Put(Folder + "LOJA.0002", QByteArray(MegaByte, 'x'));
    Storage.Intercept([](const TServerRequest&, const TTestStorage::TForward& forward) {
        THttpResponse response = forward();
        response.Body.replace("Content-MD5>", "Content-XYZ>");
        return response;
    });

    Tick();
    Tick();

    ExpectItArrivesWhole();
}

TEST_F(Upload, TheStorageRefusesAPartThatWasDamagedOnItsWay)
{
    Storage.Intercept([this](TServerRequest request, const TTestStorage::TForward&) {
        if (request.Path.endsWith("LOJA.0002"))
            request.Body[7] ^= 1;
        return Storage.Forward(request);
    });

    Tick();

    EXPECT_THAT(Storage.Names(Contract), ElementsAre("1/LOJA.0001", "1/LOJA.0003"));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("1 of 3 parts")));
}

TEST_F(Upload, AnEarlierManifestNeverVouchesForPartsOfAnotherSize)
{
    ExpectItArrivesWhole();
    Home.Column("DELETE FROM ARQUIVO");
    Home.Column("UPDATE ESTACAO SET DIVISAO = 2");
    Divide();
    Storage.Refuse("PUT", "LOJA.0002");

    Tick();
    EXPECT_THAT(Storage.Names(Contract), Not(Contains(HasText("FMD_"))));

    Storage.Intercept({});
    ExpectItArrivesWhole();
}

TEST_F(Upload, TheArrivalOfADoubtfulArchiveIsNoCleanReport)
{
    RecordDoubt(Backups.Path("LOJA.ZIP"), "may be stale");
    ExpectItArrivesWhole();
    EXPECT_THAT(ReportedErrors(), ElementsAre(AllOf(HasText("may be stale"), HasText("sincronizados"))));

    AgeFile(Backups.Path("LOJA.ZIP"), 30 * 24h);
    Divide();
    EXPECT_THAT(FilesBelow(Backups.Path()), IsEmpty());
}

TEST_F(Upload, OnlyTheContentThatWasSentIsDeletedAsSent)
{
    ExpectItArrivesWhole();
    const QByteArray sent = Backups.Read("LOJA.ZIP");
    TDivision division(Context());

    AgeFile(Backups.Write("LOJA.ZIP", QByteArray(sent.size(), 'x')), 30 * 24h);
    division.Tick();
    division.Tick();
    EXPECT_TRUE(QFile::exists(Backups.Path("LOJA.ZIP")));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("LOJA.ZIP has changed since it was sent")));

    AgeFile(Backups.Write("LOJA.ZIP", sent), 20 * 24h);
    division.Tick();
    EXPECT_FALSE(QFile::exists(Backups.Path("LOJA.ZIP")));
}

TEST_F(Upload, AFailedPartOrManifestIsReportedAndSentLater)
{
    Storage.Refuse("PUT", "LOJA.0002");
    Tick();
    Tick();
    EXPECT_THAT(Storage.Names(Contract), ElementsAre("1/LOJA.0001", "1/LOJA.0003"));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("1 of 3 parts"), HasText("503")));

    // The storage says yes, and keeps nothing.
    Storage.Intercept([](const TServerRequest& request, const TTestStorage::TForward& forward) {
        return request.Path.endsWith(".FMD") ? THttpResponse{201} : forward();
    });
    Tick();
    Tick();
    EXPECT_THAT(Log(), Contains("Erro ao enviar o FMD!"));
    EXPECT_THAT(States(), ElementsAre("NS"));
    EXPECT_FALSE(Context().Thread.Stopping());

    Storage.Intercept({});
    ExpectItArrivesWhole();
}

TEST_F(Upload, WhateverIsLostTheArchiveIsDividedAgainAndNotMarked)
{
    const auto afterTheParts = [this](const std::function<void()>& mishap) {
        return [=, this] {
            Tick();
            mishap();
        };
    };
    const std::function<void()> mishaps[] = {
        [&] { QFile::remove(Backups.Path("fragmento/LOJA.0002")); },
        [&] { Home.Column("DELETE FROM ARQUIVO_PARTES"); },
        [&] { QFile::remove(Backups.Path("fragmento/FMD_LOJA.FMD")); },
        afterTheParts([&] { Storage.Delete(Folder + "LOJA.0003"); }),
        afterTheParts([&] { Storage.Put(Folder + "LOJA.0001", "cut short"); }),
        afterTheParts([&] { Storage.Put(Folder + "LOJA.0002", QByteArray(MegaByte, 'x')); }),
    };
    qsizetype reports = 0;
    for (const auto& mishap : mishaps) {
        mishap();
        Tick();
        EXPECT_THAT(States(), ElementsAre("NN")) << reports;
        EXPECT_THAT(Storage.Names(Contract), Not(Contains("1/FMD_LOJA.FMD")));
        ASSERT_EQ(ReportedErrors().size(), ++reports);
        EXPECT_THAT(ReportedErrors().last(), HasText("LOJA.ZIP will be divided again"));
        Divide();
    }
    ExpectItArrivesWhole();
}

TEST_F(Upload, FailedWritesToTheConfigurationLoseNothing)
{
    Break("DELETE ON ARQUIVO_PARTES");
    Tick();
    Mend();
    Break("UPDATE ON ARQUIVO");
    Tick();
    Mend();

    EXPECT_EQ(ReportedErrors().size(), 2);
    EXPECT_THAT(Fragments(), ElementsAre("FMD_LOJA.FMD"));
    ExpectItArrivesWhole();
    EXPECT_EQ(Storage.Requested("PUT").size(), 4);
}

TEST_F(Upload, MoreThan999PartsAllGoBeforeTheManifest)
{
    // Parts of a megabyte would take a gigabyte; the upload does not care what size they were cut to.
    const TModelArquivo arquivo = Home.DM().Arquivos.listagemPor("N", "S").first();
    ASSERT_TRUE(Home.DM().Partes.deletarPorArquivoFK(arquivo.Codigo));
    const QStringList files = DivideArquivo(arquivo.Nome, 2096, arquivo.Estacao.diretorioFragmento());
    ASSERT_GT(files.size(), 1001);
    ASSERT_TRUE(Home.DM().Partes.inserirAtualizar(arquivo.Codigo, files));
    Storage.Intercept([](const TServerRequest& request, const TTestStorage::TForward& forward) {
        return request.Method == "PUT" ? THttpResponse{201} : forward();
    });

    Tick();

    EXPECT_EQ(Storage.Requested("PUT").size(), files.size() - 1);
    EXPECT_THAT(Fragments(), ElementsAre("FMD_LOJA.FMD"));
}

TEST_F(Upload, AStationThatFailsDoesNotHoldUpTheNextAndLinesWaitForTheCentralService)
{
    const TTempFolder other;
    AddStation({{"CONTRATO", "55552020"}, {"DIR_BKP", other.Path()}});
    other.Write("LOJA.ZIP", Backups.Read("LOJA.ZIP"));
    AddStation();
    Central.SetAway(true);
    Divide();

    Tick();
    Tick();
    EXPECT_THAT(States(), ElementsAre("SS", "NS"));
    Central.SetAway(false);
    Tick();
    Tick();

    QStringList logs;
    for (const AzureTorvaleBackup& report : Reports())
        logs.append(report.filial->contrato.value() + ": " + report.log.value());
    EXPECT_THAT(logs.filter(Contract + ": "), ElementsAre(HasText("Todos arquivos sincronizados para azure")));
    EXPECT_THAT(logs.filter("55552020: "), ElementsAre(HasText("Divisao do arquivo"), Not(HasText("Divisao"))));
    EXPECT_THAT(Log(), Contains("The name, key or address of the storage account BackupContrato2020 is not set"));
}

TEST_F(OutsidePlatform, EachStationCopiesOnlyItsOwnSettledArchives)
{
    const TTempFolder otherBackups;
    const TTempFolder otherCloud;
    AddStation({{"PLATAFORMA", 2}, {"DIR_NVM", Cloud.Path()}});
    AddStation({{"PLATAFORMA", 2}, {"FILIAL", 2}, {"DIR_BKP", otherBackups.Path()}, {"DIR_NVM", otherCloud.Path()}});
    AgeFile(Backups.Write("settled.zip", "one"), 11min);
    AgeFile(Backups.Write("GROWING.ZIP", "tw"), 8min);
    AgeFile(otherBackups.Write("OTHER.ZIP", "three"), 11min);
    Cloud.Write("SETTLED.ZIP", "an older copy");

    Tick();

    EXPECT_THAT(FilesBelow(Cloud.Path()), ElementsAre("SETTLED.ZIP"));
    EXPECT_EQ(Cloud.Read("SETTLED.ZIP") + otherCloud.Read("OTHER.ZIP"), "onethree");
    EXPECT_THAT(Home.Column("SELECT NOME FROM ARQUIVO WHERE SINCRONIZADO = 'N'"), ElementsAre(HasText("GROWING")));
    EXPECT_EQ(Reports().size(), 2);
    EXPECT_THAT(ReportedErrors(), IsEmpty());
}

TEST_F(OutsidePlatform, AnArchiveThatVanishedIsReportedOnceAndCopiedWhenItComesBack)
{
    AddStation({{"PLATAFORMA", 2}, {"DIR_NVM", Cloud.Path()}});
    const QString archive = Backups.Write("LOJA.ZIP", "content");
    Tick();
    ASSERT_TRUE(QFile::remove(archive));

    Tick();
    Tick();
    AgeFile(Backups.Write("LOJA.ZIP", "content"), 1h);
    Tick();

    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("is gone before it was sent")));
    EXPECT_EQ(Cloud.Read("LOJA.ZIP"), "content");
}

TEST_F(OutsidePlatform, AFileThatWasReplacedAfterItsCopyIsReportedAndKept)
{
    AddStation({{"PLATAFORMA", 2}, {"DIR_NVM", Cloud.Path()}});
    AgeFile(Backups.Write("NIGHT.ZIP", "Monday"), 1h);
    Tick();

    AgeFile(Backups.Write("NIGHT.ZIP", "Friday"), 30 * 24h);
    Tick();

    EXPECT_EQ(Cloud.Read("NIGHT.ZIP") + Backups.Read("NIGHT.ZIP"), "MondayFriday");
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("has changed since it was sent")));
}

TEST_F(OutsidePlatform, ACopyThatCannotBeMadeIsReportedAndDestroysNothing)
{
    const QByteArray content = RandomBytes(3 * MegaByte);
    AgeFile(Backups.Write("LOJA.ZIP", content), 1h);
    ASSERT_TRUE(QFile::link(Backups.Path(), Home.Path("link")));
    const QStringList folders = {Backups.Path(), Home.Path("link"), "", Cloud.Path("not mounted"), Cloud.Path()};
    const TFullDisk full(2 * MegaByte);

    for (const QString& folder : folders) {
        AddStation({{"PLATAFORMA", 2}, {"DIR_NVM", folder}});
        Tick();
    }

    EXPECT_THAT(ReportedErrors(),
                ElementsAre(HasText("is the backup folder"), HasText("is the backup folder"), HasText("is not set"),
                            HasText("Cannot create"), HasText("Cannot write")));
    EXPECT_THAT(States(), ElementsAre("NN"));
    EXPECT_TRUE(Backups.Read("LOJA.ZIP") == content);
    EXPECT_THAT(FilesBelow(Cloud.Path()), IsEmpty());
}

TEST_F(OutsidePlatform, AnArchiveWhoseCopyWasReplacedByAnotherStationsStays)
{
    const TTempFolder otherBackups;
    AddStation({{"PLATAFORMA", 2}, {"DIR_NVM", Cloud.Path()}});
    AddStation({{"PLATAFORMA", 2}, {"FILIAL", 2}, {"DIR_BKP", otherBackups.Path()}, {"DIR_NVM", Cloud.Path()}});
    for (const char* name : {"SIZE.ZIP", "TEXT.ZIP"}) {
        AgeFile(Backups.Write(name, "one"), 30 * 24h);
        AgeFile(otherBackups.Write(name, *name == 'S' ? "three" : "two"), 30 * 24h);
    }
    Tick();
    ASSERT_EQ(Cloud.Read("SIZE.ZIP") + Cloud.Read("TEXT.ZIP"), "threetwo");
    TDivision division(Context());
    const auto kept = [&] {
        division.Tick();
        return FilesBelow(Backups.Path()) + FilesBelow(otherBackups.Path());
    };

    EXPECT_THAT(kept(), ElementsAre("SIZE.ZIP", "TEXT.ZIP"));
    ASSERT_TRUE(QDir().rename(Cloud.Path(), Cloud.Path() + ".unmounted"));
    EXPECT_THAT(kept(), ElementsAre("SIZE.ZIP", "TEXT.ZIP"));
    ASSERT_TRUE(QDir().mkdir(Cloud.Path()));
    EXPECT_THAT(kept(), ElementsAre("SIZE.ZIP", "TEXT.ZIP"));
    ASSERT_TRUE(QDir().rmdir(Cloud.Path()) && QDir().rename(Cloud.Path() + ".unmounted", Cloud.Path()));
    EXPECT_THAT(ReportedErrors(),
                ElementsAre(HasText("SIZE.ZIP não será excluído"), HasText("TEXT.ZIP não será excluído")));

    // Whoever looks after the folder deletes old copies there too.
    ASSERT_TRUE(QFile::remove(Cloud.Path("SIZE.ZIP")));
    EXPECT_THAT(kept(), ElementsAre("TEXT.ZIP"));
}
