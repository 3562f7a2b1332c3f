#include "platform/firebird/Backups.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/tools/setwell/backups/FirebirdRestore.h"
#include "erp/tools/setwell/backups/ListaBackup.h"
#include "erp/tools/setwell/backups/RestauraBackup.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"
#include "tests/erp/tools/setwell/SetwellFixture.h"
#include "tests/support/azurite/TestStorage.h"

#include <QLineEdit>
#include <QPlainTextEdit>
#include <QTimer>

#include <sys/stat.h>

using namespace std::chrono_literals;

namespace {

class Restore : public TSetwellFixture {
protected:
    Restore()
    {
        Home.Set(Setting::FirebirdAdminPassword, Firebird.Server().Password);
        const auto database = Firebird.Connect(Database);
        database->ExecSQL("CREATE TABLE FOTO (ID INTEGER, CHAVES VARCHAR(8000))");
        for (int id = 0; id < 300; ++id)
            database->ExecSQL("INSERT INTO FOTO VALUES (:ID, :CHAVES)",
                              {{"ID", id}, {"CHAVES", QString(RandomBytes(6000, id).toBase64())}});
    }

    /// Afterwards the database gets a row that the backup lacks.
    QString MakeBackup() const
    {
        QFile backup(Backups.Path("LOJA.FBK"));
        OpenFile(backup, QIODevice::WriteOnly);
        TFirebirdServices(Firebird.Server()).Backup(Database, backup);
        Firebird.Connect(Database)->ExecSQL("INSERT INTO FOTO (ID) VALUES (-1)");
        return backup.fileName();
    }

    void RestoreOverTheDatabase(const QString& source, std::initializer_list<TDialogDriver::TStep> steps) const
    {
        TFrmRestoreBackup dialog(Home.Settings(), {.ArquivoFDB = Database, .Porta = Firebird.Server().Port}, nullptr);
        TypeInto(dialog, "Banco", Database);
        TypeInto(dialog, "Arquivo", source);
        const TDialogDriver user(steps);
        PressButton(dialog, "Restaura");
    }

    qint64 Rows(const QString& database) const
    {
        return Firebird.Connect(database)->Open("SELECT count(*) FROM FOTO").Row(0).Field(0).AsInt64();
    }

    QStringList Databases() const { return QDir(Firebird.Path({})).entryList({"*.fdb"}); }

    TTestFirebird Firebird;
    TTempFolder Backups;
    const QString Database = Firebird.Create(TTestDatabase::Empty, "loja.fdb");
    const TDialogDriver::TStep Replacing = Reading("Deseja substituí-lo", "Sim");
};

TEST_F(Restore, FromANewStationThroughTheCloudToItsRestoredDatabase)
{
    TTestStorage storage;
    storage.StoreIn(Home.Settings(), TContainer::ctBackupContrato2019);
    Home.Write("acessowebservice.dsm", {});
    Press(Qt::Key_F2);
    TypeInto(Window(), "Contrato", "00122019");
    TypeInto(Window(), "Porta", QString::number(Firebird.Server().Port));
    ChooseItem(Window(), "Partes de", "1");
    {
        const TDialogDriver user({Choosing(Database), Choosing(Backups.Path())});
        ClickNamed(Window(), "Escolher o banco");
        ClickNamed(Window(), "Escolher o diretório de backup");
    }
    {
        const TDialogDriver user({Reading("ainda não tem horário")});
        Press(Qt::Key_F8);
    }
    Press(Qt::Key_F3);
    GoToTab(Window(), "Horários");
    Press(Qt::Key_F2);
    const QDateTime due = QDateTime::currentDateTime();
    TypeInto(Window(), "Horário", due.toString("HHmm"));
    Press(Qt::Key_F8);
    Press(Qt::Key_F8);
    ASSERT_THAT(Home.Column("SELECT CONTRATO || FILIAL || PLATAFORMA || DIVISAO || SENHA FROM ESTACAO"),
                ElementsAre("00122019111"));
    ASSERT_THAT(Monitored(), ElementsAre("SETWELL", "VAULTKEEP"));
    for (const char* folder : {"1", "1/fragmento"}) {
        struct stat status = {};
        stat(Backups.Path(folder).toUtf8(), &status);
        EXPECT_EQ(status.st_mode & 07777, 02770U) << folder;
    }

    // What watchpost would do; and no waiting for the clock, or for room on the test machine's disk.
    Home.Column("UPDATE SERVICO SET EXECUTAR = MONITORAR");
    Home.Column("UPDATE ESTACAO SET RESERVA_HD = 0");
    Home.Write("vaultkeep.lastcheck", due.addSecs(-300).toString("yyyy-MM-ddTHH:mm").toLatin1());
    for (const char* timer : {"VAULTKEEP_BACKUP", "VAULTKEEP_DIVISAO", "VAULTKEEP_TRANSMISSAO"})
        Home.SetTimer(timer, 100);
    TTestProcess vaultkeep(PROGRAM_FOLDER "vaultkeep");
    ASSERT_TRUE(WaitUntil([&] { return Home.Column("SELECT SINCRONIZADO FROM ARQUIVO") == QStringList("S"); }, 3min))
        << Home.Log(TEnumSistema::Vaultkeep).join('\n');
    EXPECT_EQ(vaultkeep.Terminate(), 0);
    EXPECT_GE(storage.Names("00122019").size(), 3);

    const QFileInfo original(Home.Column("SELECT NOME FROM ARQUIVO").first());
    const QString joined = Firebird.Path(original.completeBaseName() + ".zip");
    const QStringList backedUp = Firebird.Dump(Database);
    Firebird.Connect(Database)->ExecSQL("INSERT INTO FOTO (ID) VALUES (-1)");
    const auto download = [](QDialog& browser) {
        ProcessEvents();
        DoubleClick(Control<QTableView>(browser), 0, "Sistema");
        browser.close();
    };
    const auto restore = [](QDialog& dialog) {
        ClickNamed(dialog, "Escolher o backup");
        PressButton(dialog, "Restaura");
        EXPECT_THAT(dialog.findChild<QPlainTextEdit*>()->toPlainText(), Says("300 records restored"));
    };
    const TDialogDriver user(
        {download, Reading("Download efetuado com sucesso!"), restore, Choosing(joined),
         Reading("com sucesso!\nOs dados estão no novo banco " + Firebird.Path("loja_RESTORE.FDB")),
         Reading("LOJA.FBK foi descompactado só para a restauração.\nDeseja apagá-lo?", "Sim"),
         Reading(joined + " é o próprio backup.\nDeseja apagá-lo?", "Não")});
    RunCommand(Window(), "Download novo");
    RunCommand(Window(), "Restaurar banco");

    EXPECT_TRUE(ReadFileBytes(joined) == ReadFileBytes(original.filePath()));
    EXPECT_TRUE(Firebird.Dump(Firebird.Path("loja_RESTORE.FDB")) == backedUp);
    EXPECT_EQ(Rows(Database), 301);
    EXPECT_THAT(QDir(Firebird.Path({})).entryList({"download-*", "restore-*"}), IsEmpty());
}

TEST_F(Restore, ADatabaseInUseIsNotReplaced)
{
    const QString backup = MakeBackup();
    auto client = Firebird.Connect(Database);
    RestoreOverTheDatabase(backup, {Replacing, Reading("restaurado está em " + Firebird.Path("loja_NOVO1.FDB") +
                                                       "\nSe alguém ainda está conectado, feche o ERP")});
    client->ExecSQL("INSERT INTO FOTO (ID) VALUES (-2)");
    client.reset();
    EXPECT_EQ(Rows(Database), 302);
    EXPECT_EQ(Rows(Firebird.Path("loja_NOVO1.FDB")), 300);
}

TEST_F(Restore, ADatabaseThatOnlyItsServerSeesIsNamedAsExisting)
{
    const TFirebirdRestore restore{.Server = Firebird.Server(), .Source = MakeBackup(), .Target = Database};
    EXPECT_RAISES(restore.Run(TFirebirdRestore::TExisting::IsRefused, {}), EFirebirdError,
                  Format("O banco %s já existe. Só pode substituí-lo quem pode gravar na pasta dele, no próprio "
                         "servidor.",
                         Database));
    EXPECT_EQ(Rows(Database), 301);
}

TEST_F(Restore, ADatabaseWithoutAllIndexesIsNoSuccessAndReplacesNone)
{
    RunScript(*Firebird.Connect(Database), "CREATE TABLE PRODUTO (EAN VARCHAR(20));"
                                           "CREATE UNIQUE INDEX UM_EAN ON PRODUTO (EAN);"
                                           "INSERT INTO PRODUTO VALUES ('7891-01');"
                                           "INSERT INTO PRODUTO VALUES ('7891-02')");
    DamageValue(Database, "7891-02", "7891-01");
    const QString backup = MakeBackup();
    TFrmRestoreBackup dialog(Home.Settings(), {.ArquivoFDB = Database, .Porta = Firebird.Server().Port}, nullptr);
    TypeInto(dialog, "Arquivo", backup);
    const auto restoreInto = [&](const QString& restored, std::initializer_list<TDialogDriver::TStep> steps) {
        const TDialogDriver user(steps);
        PressButton(dialog, "Restaura");
        EXPECT_THAT(Control<QPlainTextEdit>(dialog).toPlainText(),
                    AllOf(Says(restored), Says("cannot commit index UM_EAN"), Says("'7891-01'")));
        EXPECT_EQ(Rows(restored), 300);
    };
    restoreInto(Firebird.Path("loja_RESTORE.FDB"), {Reading("loja_RESTORE.FDB, mas faltam índices")});
    TypeInto(dialog, "Banco", Database);
    restoreInto(Firebird.Path("loja_NOVO1.FDB"), {Replacing, Reading("loja.fdb não foi substituído")});
    EXPECT_EQ(Rows(Database), 301);
    EXPECT_TRUE(QFile::exists(backup));
}

TEST_F(Restore, ACutOffBackupOrANoLeavesTheOldDatabaseAndNothingElse)
{
    const QString backup = MakeBackup();
    RestoreOverTheDatabase(backup, {Pressing("Não")});
    ASSERT_TRUE(QFile::resize(backup, QFileInfo(backup).size() / 2));
    const QString archive = Compactar7Zip({.ArquivoFDB = Database, .DiretorioBKP = Backups.Path()});
    RestoreOverTheDatabase(archive, {Replacing, Reading("Erro ao tentar restaurar o backup!")});
    EXPECT_EQ(Rows(Database), 301);
    EXPECT_THAT(Databases(), ElementsAre("loja.fdb"));
    EXPECT_THAT(FilesBelow(Backups.Path()), ElementsAre("LOJA.FBK", QFileInfo(archive).fileName()));
}

TEST_F(Restore, AFreeDatabaseIsReplacedAndTheNewestBackupLeftAlone)
{
    MakeBackup();
    const QString archive = Compactar7Zip({.ArquivoFDB = Database, .DiretorioBKP = Backups.Path()});
    Backups.Write("LOJA.FBK", "newer");
    RestoreOverTheDatabase(archive, {Replacing, Reading(Format("O banco %s foi substituído", Database)),
                                     Pressing("Sim"), Pressing("Sim")});
    EXPECT_EQ(Rows(Database), 300);
    EXPECT_THAT(Databases(), ElementsAre("loja.fdb"));
    EXPECT_THAT(FilesBelow(Backups.Path()), ElementsAre("LOJA.FBK"));
    EXPECT_EQ(Backups.Read("LOJA.FBK"), "newer");
}

TEST_F(Restore, AMistypedPathLeavesTheDialogOpen)
{
    TFrmRestoreBackup dialog(Home.Settings(), {.ArquivoFDB = Database, .Porta = Firebird.Server().Port}, nullptr);
    const TDialogDriver user({Reading("LOJA.FBQ não existe"), Reading(Backups.Path() + " não existe"),
                              Reading("/lojas/ não existe", "Não")});
    for (const QString& source : {Backups.Path("LOJA.FBQ"), Backups.Path(), MakeBackup()}) {
        TypeInto(dialog, "Arquivo", source);
        TypeInto(dialog, "Banco", Firebird.Path("lojas/LOJA.FDB"));
        PressButton(dialog, "Restaura");
        EXPECT_TRUE(dialog.isVisible());
    }
}

TEST_F(Restore, CannotBeCutOffByClosingTheDialog)
{
    TFrmRestoreBackup dialog(Home.Settings(), {.ArquivoFDB = Database, .Porta = Firebird.Server().Port}, nullptr);
    TypeInto(dialog, "Arquivo", MakeBackup());
    QTimer::singleShot(0, &dialog, [&] { EXPECT_FALSE(dialog.close()); });
    const TDialogDriver user({Reading("sucesso"), Pressing("Não")});
    PressButton(dialog, "Restaura");
    EXPECT_EQ(Rows(Firebird.Path("loja_RESTORE.FDB")), 300);
}

TEST_F(Restore, TheProposedServerIsThatOfThisMachineWhereverItListens)
{
    const TTestFirebird debian(TFirebirdProtocol::Local);
    TFrmRestoreBackup dialog(Home.Settings(), {.ArquivoFDB = debian.Path("loja.fdb"), .Porta = debian.Server().Port},
                             nullptr);
    TypeInto(dialog, "Arquivo", MakeBackup());
    const TDialogDriver user({Reading("sucesso"), Pressing("Não")});
    PressButton(dialog, "Restaura");
    EXPECT_EQ(debian.Dump(debian.Path("loja_RESTORE.FDB")).size(), 301);
}

class Browser : public TSetwellFixture {
protected:
    Browser()
    {
        Storage.StoreIn(Home.Settings(), TContainer::ctBackupHQBird);
        Storage.Put("00122019/1/LANTIX_A.0001", "one");
        Storage.Put("00122019/1/LANTIX_A.0002", "two");
        Storage.Put("00122019/1/FMD_LANTIX_A.FMD", "LANTIX_A.0001\r\nLANTIX_A.0002\r\n");
        Storage.Put("00122019/2/FMD_MERRANT_B.FMD", "../MERRANT_B.0001\r\n");
        Folder.Write("LANTIX_A.0001", "not sent yet");
        Form.emplace(Home.Settings(), TBackupAccount::HQBird,
                     TModelEstacao{.Contrato = "00122019", .Filial = 1, .ArquivoFDB = Folder.Path("loja.fdb")},
                     nullptr);
        ShowActive(*Form);
        ProcessEvents();
    }

    QTableView& Grid() { return Control<QTableView>(*Form); }

    void Download(const QString& message)
    {
        const TDialogDriver user({Reading(message)});
        DoubleClick(Grid(), 0, "Sistema");
    }

    TTestStorage Storage;
    TTempFolder Folder;
    std::optional<TFrmListaBackup> Form;
};

TEST_F(Browser, OnlyTheArchiveAndItsManifestStay)
{
    // The parts arrive in the wrong order.
    Storage.Intercept([](const TServerRequest&, const TTestStorage::TForward& forward) {
        THttpResponse reply = forward();
        std::this_thread::sleep_for(reply.Body == "one" ? 300ms : 0ms);
        return reply;
    });
    Download("sucesso");
    EXPECT_THAT(FilesBelow(Folder.Path()), ElementsAre("FMD_LANTIX_A.FMD", "LANTIX_A.0001", "LANTIX_A.zip"));
    EXPECT_EQ(Folder.Read("LANTIX_A.zip"), "onetwo");
    EXPECT_EQ(Folder.Read("LANTIX_A.0001"), "not sent yet");
}

TEST_F(Browser, AFailedDownloadSaysWhyAndChangesNothing)
{
    Storage.Refuse("GET", "FMD_LANTIX_A.FMD");
    Download("Arquivo principal do backup não foi encontrado!");
    Storage.Refuse("GET", "LANTIX_A.0002");
    Download("Download incompleto. Verifique!\nHTTP");
    Storage.Intercept([](const TServerRequest&, const TTestStorage::TForward& forward) {
        THttpResponse reply = forward();
        if (reply.Body == "two")
            reply.Body = "twO";
        return reply;
    });
    Download("\"LANTIX_A.0002\" has not arrived as the storage lists it");
    Storage.Delete("00122019/1/LANTIX_A.0002");
    Download("Backup incompleto no servidor!");
    ClickNamed(*Form, "Avançar");
    Download("is not a list of parts");
    ClickNamed(*Form, "Ver Discos Locais");
    Download("Informe uma pasta para download!");
    EXPECT_THAT(QDir(Folder.Path()).entryList(QDir::AllEntries | QDir::Hidden | QDir::NoDotAndDotDot),
                ElementsAre("LANTIX_A.0001"));
}

TEST_F(Browser, GoesThroughBranchesAndContracts)
{
    ClickNamed(*Form, "Avançar");
    EXPECT_THAT(ColumnTexts(Grid(), "Sistema"), ElementsAre("MERRANT"));
    ClickNamed(*Form, "Todos os Contratos");
    EXPECT_THAT(ColumnTexts(Grid(), "Nome"), ElementsAre("00122019"));
    DoubleClick(Grid(), 0, "Nome");
    EXPECT_THAT(ColumnTexts(Grid(), "Sistema"), ElementsAre("LANTIX"));
}

} // namespace
