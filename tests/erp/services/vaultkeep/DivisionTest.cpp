#include "erp/services/vaultkeep/Division.h"

#include "platform/archive/SevenZip.h"
#include "tests/erp/services/vaultkeep/Installation.h"

#include <QDir>
#include <QRegularExpression>

namespace {

class Division : public TInstallation {
protected:
    Division() { AddStation(); }

    void Tick() { Step.Tick(); }
    QStringList PartRows() { return Home.Column("SELECT NOME FROM ARQUIVO_PARTES ORDER BY NOME"); }

    TDivision Step{Context()};
};

} // namespace

TEST_F(Division, ANewArchiveIsRegisteredCheckedAndSplitInOneTick)
{
    AddArchive("loja.zip", 2 * MegaByte);
    Backups.Write("LOJA.FBK", "the newest backup");
    Backups.Write(".packing-0.partial", "what a killed run left");

    Tick();
    Tick();

    EXPECT_THAT(States(), ElementsAre("NS"));
    EXPECT_THAT(Fragments(), ElementsAre("FMD_LOJA.FMD", "LOJA.0001", "LOJA.0002", "LOJA.0003"));
    EXPECT_EQ(PartRows(), Fragments().replaceInStrings(QRegularExpression("^"), Backups.Path("fragmento/")));
    EXPECT_EQ(Backups.Read("LOJA.FBK"), "the newest backup");
    EXPECT_THAT(Reports(), IsEmpty());
}

TEST_F(Division, DamageCountsOnlyInAFileThatNobodyHasTouchedForAnHour)
{
    const QString archive = AddArchive("A.ZIP");
    ASSERT_TRUE(QFile::resize(archive, 500));
    AddArchive("B.ZIP");

    AgeFile(archive, 58min);
    Tick();
    EXPECT_THAT(States(), ElementsAre("NN", "NS"));
    EXPECT_THAT(Reports(), IsEmpty());

    AgeFile(archive, 61min);
    Tick();
    Tick();
    EXPECT_THAT(States(), ElementsAre("CC", "NS"));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("Erro arquivo ZIP. ")));
    EXPECT_THAT(Log(), Contains(HasText("Erro arquivo ZIP. ")));
}

TEST_F(Division, AnArchiveThatCannotBeCheckedIsNotGivenUp)
{
    T7zOutArchive locked;
    locked.AddFileItem(Backups.Write("source", "content"), "LOJA.FBK");
    locked.SetArchivePassword("secret");
    locked.SaveArchiveToFile(Backups.Path("A.ZIP"));
    AgeFile(Backups.Path("A.ZIP"), 2h);

    Tick();
    Tick();

    EXPECT_THAT(States(), ElementsAre("NN"));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("needs a password")));
}

TEST_F(Division, AFullDiskHoldsUpOnlyTheArchiveThatDoesNotFit)
{
    AddStation({{"DIVISAO", 0}});
    AgeFile(AddArchive("A.ZIP", 5 * MegaByte), 2h);
    AddArchive("B.ZIP");
    {
        const TFullDisk full(2 * MegaByte);
        Tick();
        Tick();
    }
    EXPECT_THAT(States(), ElementsAre("NN", "NS"));
    EXPECT_THAT(Fragments(), ElementsAre("B.0001", "FMD_B.FMD"));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("Cannot write file")));

    Tick();
    EXPECT_THAT(States(), ElementsAre("NS", "NS"));
    EXPECT_EQ(Backups.Read("fragmento/A.0001").size(), 4 * MegaByte);
}

TEST_F(Division, ASplitThatWouldEatIntoTheReserveIsNotBegun)
{
    AddStation({{"RESERVA_HD", 101}});
    AddArchive("A.ZIP");
    Backups.Write("fragmento/A.0001", "of a split that was killed");

    Tick();
    Tick();
    EXPECT_THAT(Fragments(), IsEmpty());
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("No room to divide A.ZIP")));

    AddStation();
    Tick();
    EXPECT_THAT(States(), ElementsAre("NS"));
}

TEST_F(Division, AFileIsGivenUpOnlyWhenItsFolderShowsThatItIsGone)
{
    const TModelEstacao estacao = AddStation();
    for (const char* name : {"GONE.ZIP", "not mounted/AWAY.ZIP"})
        Context().RegisterArchive(estacao, Backups.Path(name));

    Tick();
    TDivision(Context()).Tick();

    EXPECT_THAT(ReportedErrors().filter("GONE.ZIP"), ElementsAre(HasText("is gone before it was sent")));
    EXPECT_THAT(Home.Column("SELECT NOME FROM ARQUIVO WHERE SINCRONIZADO = 'N'"), ElementsAre(HasText("AWAY.ZIP")));
}

TEST_F(Division, ASoundArchiveUnderANameThatWasGivenUpGoesOnItsWay)
{
    AgeFile(Backups.Write("NIGHT.ZIP", "no archive"), 2h);
    Tick();
    ASSERT_THAT(States(), ElementsAre("CC"));

    AgeFile(AddArchive("NIGHT.ZIP"), 30 * 24h);
    Tick();
    Tick();

    EXPECT_THAT(States(), ElementsAre("NS"));
}

TEST_F(Division, AnUnwritableFragmentFolderIsReported)
{
    AddArchive("A.ZIP");
    Backups.Write("fragmento", "a file in its place");

    Tick();

    EXPECT_THAT(States(), ElementsAre("NN"));
    EXPECT_THAT(Log(), Contains("Verifique a permissão da pasta " + Backups.Path()));
    EXPECT_THAT(ReportedErrors(), ElementsAre(HasText("Verifique a permissão da pasta")));
}

TEST_F(Division, AnArchiveCountsAsDividedOnlyWithExactlyItsOwnRows)
{
    AddArchive("A.ZIP", 2 * MegaByte);
    for (const char* statement : {"INSERT ON ARQUIVO_PARTES WHEN NEW.NOME LIKE '%2'", "UPDATE ON ARQUIVO"}) {
        Break(statement);
        Tick();
        Mend();
        EXPECT_THAT(States(), ElementsAre("NN"));
    }

    AddStation({{"DIVISAO", 4}});
    Tick();
    EXPECT_THAT(States(), ElementsAre("NS"));
    EXPECT_THAT(PartRows(), ElementsAre(HasText("/A.0001"), HasText("/FMD_A.FMD")));
}

TEST_F(Division, OldArchivesGoOnlyWhenNoPlatformWaitsForThem)
{
    AddStation({{"PLATAFORMA", 2}});
    constexpr auto Day = 24h;
    const QString abandoned = "LOJA_2024-01-01_08-00-00.ZIP";
    for (const QString& name : {abandoned, QString("HALF.ZIP"), QString("OLD.ZIP"), QString("WAITING.ZIP")})
        AgeFile(AddArchive(name), 8 * Day + 1h);
    AgeFile(AddArchive("YOUNG.ZIP"), 8 * Day - 1h);
    Tick();
    Backups.Write("fragmento/notes.txt", "not ours");
    Home.Column("UPDATE ARQUIVO SET SINCRONIZADO = 'I' WHERE NOME LIKE '%/" + abandoned + "'");
    Home.Column("UPDATE ARQUIVO SET SINCRONIZADO = 'S' WHERE NOME LIKE '%/OLD.ZIP' OR NOME LIKE '%/YOUNG.ZIP' "
                "OR NOME LIKE '%/HALF.ZIP' AND PLATAFORMA = 2");

    Tick();

    EXPECT_THAT(QDir(Backups.Path()).entryList(QDir::Files), ElementsAre("HALF.ZIP", "WAITING.ZIP", "YOUNG.ZIP"));
    EXPECT_THAT(Fragments(), ElementsAre("FMD_HALF.FMD", "FMD_WAITING.FMD", "HALF.0001", "WAITING.0001", "notes.txt"));
}

TEST_F(Division, SomebodysOwnFilesThatWereNeverSentStay)
{
    const QString photo = Backups.Write("photo.jpg", RandomBytes(MegaByte));
    for (const char* name : {"Fotos da loja.zip", "NOTAS.ZIP"})
        RunTool("bsdtar", {"--format=zip", "-cf", name, photo}, Backups.Path());
    Backups.Write("LOJA_2023-10-01_08-00-00.ZIP", "no archive");
    for (const QString& name : FilesBelow(Backups.Path()))
        AgeFile(Backups.Path(name), 60 * 24h);

    Tick();
    EXPECT_THAT(States(), ElementsAre("CC", "CC", "CC"));
    Tick();
    Tick();

    EXPECT_THAT(FilesBelow(Backups.Path()), ElementsAre("Fotos da loja.zip", "NOTAS.ZIP", "photo.jpg"));
}

TEST_F(Division, AnArchiveThatWaitsUnderAnotherPathStays)
{
    ASSERT_TRUE(QFile::link(Backups.Path(), Home.Path("link")));
    AddStation({{"PLATAFORMA", 2}, {"DIR_BKP", Home.Path("link")}});
    AgeFile(AddArchive("OLD.ZIP"), 30 * 24h);
    Tick();
    Home.Column("UPDATE ARQUIVO SET SINCRONIZADO = 'S' WHERE PLATAFORMA = 2");

    Tick();

    EXPECT_TRUE(QFile::exists(Backups.Path("OLD.ZIP")));
}

TEST_F(Division, StationsThatShareAFolderEachGetTheirOwnArchives)
{
    AddStation({{"FILIAL", 2}, {"ARQ_FDB", "/erp/LOJA2.FDB"}});
    AddArchive("LOJA_2024-01-01_08-00-00.ZIP");
    AddArchive("LOJA2_2024-01-01_08-00-00.ZIP");

    Tick();

    EXPECT_THAT(Home.Column("SELECT NOME FROM ARQUIVO WHERE FILIAL = 1"), ElementsAre(HasText("/LOJA_")));
    EXPECT_THAT(Home.Column("SELECT NOME FROM ARQUIVO WHERE FILIAL = 2"), ElementsAre(HasText("/LOJA2_")));
}
