#include "erp/foundation/cloud/Azure.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "platform/firebird/Backups.h"
#include "platform/rtl/Streams.h"
#include "tests/support/azurite/TestStorage.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/firebird/TestFirebird.h"

using testing::ElementsAre;

namespace {

/// A backup's way from a real database to the cloud and back, one step at a time.
class WholeWay : public testing::Test {
protected:
    WholeWay()
    {
        Firebird.Connect(Estacao.ArquivoFDB)->ExecSQL("CREATE TABLE VENDA (ID INTEGER, CHAVE VARCHAR(36))");
        Firebird.Connect(Estacao.ArquivoFDB)
            ->ExecSQL("EXECUTE BLOCK AS DECLARE I INTEGER = 0; BEGIN WHILE (I < 3000) DO BEGIN "
                      "INSERT INTO VENDA VALUES (:I, UUID_TO_CHAR(GEN_UUID())); I = I + 1; END END");
        Azure.LicencaSerie = "12342019/1";
    }

    void BackUp()
    {
        QFile backup(ArquivoFBK(Estacao));
        OpenFile(backup, QIODevice::WriteOnly);
        Services.Backup(Estacao.ArquivoFDB, backup);
    }

    /// Gives the names of the parts.
    QStringList PackAndUpload()
    {
        QStringList parts = DivideArquivo(Compactar7Zip(Estacao), 20'000, Shop.Path());
        const QString manifest = parts.takeLast();
        EXPECT_GE(parts.size(), 3);
        EXPECT_EQ(Azure.SendFileAzureMonitor(parts, 3), parts);
        EXPECT_TRUE(Azure.SendFileContainerBlob(manifest));
        return ReadManifest(manifest);
    }

    void DownloadAndRestore()
    {
        const TTempFolder office;
        const TCloudFile manifest = Azure.GetFilesPrefixo("12342019", "1/", "1/FMD_").first();
        const QString base = BaseOfManifest(manifest.Name);
        ASSERT_TRUE(Azure.DownloadFile(manifest, office.Path()));
        ASSERT_TRUE(Azure.DownloadListFile(Azure.GetFilesPrefixo("12342019", "1/", "1/" + base).keys(), office.Path()));

        const QString archive = office.Path(base + ".zip");
        JuntarArquivos(office.Path(base + ".0001"), archive);
        Descompactar7Zip(archive, QFileInfo(archive).path());
        QFile backup(NomeArquivo7Zip(archive, QFileInfo(archive).path()));
        OpenFile(backup, QIODevice::ReadOnly);
        Services.Restore(backup, Restored);
    }

    TTestFirebird Firebird{TFirebirdProtocol::Embedded};
    TFirebirdServices Services{Firebird.Server()};
    TTestStorage Storage;
    TTempFolder Shop;
    TAzure Azure{[this](TContainer) { return Storage.Account(); }};
    const TModelEstacao Estacao{.ArquivoFDB = Firebird.Create(TTestDatabase::Lantix), .DiretorioBKP = Shop.Path()};
    const QString Restored = Firebird.Path("RESTORED.FDB");
};

} // namespace

TEST_F(WholeWay, TheRestoredDatabaseHasTheSameRows)
{
    BackUp();
    PackAndUpload();
    DownloadAndRestore();

    const QStringList rows = Firebird.Dump(Estacao.ArquivoFDB);
    EXPECT_GT(rows.size(), 3000);
    EXPECT_TRUE(Firebird.Dump(Restored) == rows);
}

TEST_F(WholeWay, AMissingLastPartEndsInAnError)
{
    BackUp();
    const QString last = PackAndUpload().last();
    Storage.Delete("12342019/1/" + last);

    EXPECT_TRUE(RaisedMessage<EStreamError>([&] { DownloadAndRestore(); }).contains(last));
}

TEST_F(WholeWay, ACutOffBackupEndsInAnErrorAndLeavesNoDatabase)
{
    BackUp();
    QFile backup(ArquivoFBK(Estacao));
    ASSERT_TRUE(backup.resize(backup.size() * 9 / 10));
    PackAndUpload();

    EXPECT_THROW(DownloadAndRestore(), EFirebirdError);
    EXPECT_FALSE(QFile::exists(Restored));
}

TEST(BackupArchive, AMissingOrEmptyBackupIsNotPacked)
{
    const TTempFolder folder;
    const TModelEstacao estacao{.ArquivoFDB = "D:\\ERP\\lantix.fdb", .DiretorioBKP = folder.Path()};

    EXPECT_THROW(Compactar7Zip(estacao), EStreamError);
    folder.Write("LANTIX.FBK", "");
    EXPECT_THROW(Compactar7Zip(estacao), EStreamError);
    EXPECT_THAT(FilesBelow(folder.Path()), ElementsAre("LANTIX.FBK"));

    folder.Write("LANTIX.FBK", "backup");
    const QString first = Compactar7Zip(estacao);
    EXPECT_NE(Compactar7Zip(estacao), first);
    EXPECT_EQ(SistemaDoArquivo(BaseNameOf(first)), "LANTIX");
    EXPECT_EQ(RunTool("bsdtar", {"-xOf", first, "LANTIX.FBK"}), "backup");
}
