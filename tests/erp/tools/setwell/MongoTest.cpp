#include "erp/tools/setwell/backups/ListaBackupMongo.h"
#include "erp/tools/setwell/backups/MongoRestore.h"
#include "platform/archive/SevenZip.h"
#include "tests/erp/tools/setwell/SetwellFixture.h"
#include "tests/support/azurite/TestStorage.h"

#include <QPlainTextEdit>

namespace {

class Mongo : public TSetwellFixture {
protected:
    /// It records its arguments, and the files of the last one, before it does as it is told.
    void InstallTool(const QByteArray& ending) const
    {
        const QString tool = Tools.Write("mongorestore", "#!/bin/sh\nfor last; do echo \"$last\"; done > \"$0.call\"\n"
                                                         "ls \"$last\" >> \"$0.call\"\n" +
                                                             ending);
        QFile::setPermissions(tool, QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner);
    }

    QStringList Call() const { return QString(Tools.Read("mongorestore.call")).split('\n', Qt::SkipEmptyParts); }

    QString Outcome() const
    {
        return RaisedMessage([&] { TMongoRestore{Tools.Path(), "00132020", Dumps.Path()}.Run([](const QString&) {}); });
    }

    TTempFolder Tools;
    TTempFolder Dumps;
};

TEST_F(Mongo, OnlyAWholeRestoreIsASuccess)
{
    Dumps.Write("my dump/loja/vendas.bson.gz", "x");
    EXPECT_THAT(Outcome(), Says("Não foi possível iniciar"));
    const std::pair<const char*, const char*> cases[] = {
        {"echo '9 document(s) restored successfully. 0 document(s) failed to restore.' >&2", "(no failure)"},
        {"echo done", "(no failure)"},
        {"exit 1", "código 1"},
        {"kill -9 $$", "interrompido"},
        {"printf '7 document(s) restored successfully. 20 document(s) failed to restore.' >&2", "20 documento(s)"}};
    for (const auto& [ending, outcome] : cases) {
        InstallTool(ending);
        EXPECT_THAT(Outcome(), Says(outcome));
    }
    EXPECT_THAT(Call(), ElementsAre("--db=00132020", "--gzip", Dumps.Path("my dump/loja"), "vendas.bson.gz"));
}

TEST_F(Mongo, TheDumpMustLieInExactlyOneFolder)
{
    InstallTool("");
    EXPECT_THAT(Outcome(), Says("Nenhum arquivo"));
    Dumps.Write("a/vendas.bson", "x");
    Dumps.Write("b/vendas.bson", "x");
    EXPECT_THAT(Outcome(), Says("mais de um backup"));
    EXPECT_FALSE(QFile::exists(Tools.Path("mongorestore.call")));
}

TEST_F(Mongo, ADownloadIsRestoredFromAFolderOfItsOwn)
{
    T7zOutArchive archive;
    archive.AddFileItem(Dumps.Write("older.bson", "x"), "dump/vendas.bson");
    archive.SaveArchiveToFile(Tools.Path("loja.7z"));
    TTestStorage storage;
    storage.StoreIn(Home.Settings(), TContainer::ctBackupMongo);
    storage.Put("00122019/loja.7z", Tools.Read("loja.7z"));
    InstallTool("echo restoring vendas");

    TFrmListaBackupMongo form(Home.Settings(), nullptr);
    ShowActive(form);
    ProcessEvents();
    const TDialogDriver user({Choosing(Dumps.Path()), Choosing(Tools.Path()), Reading("Contrato inválido."),
                              Reading("Download efetuado com sucesso!"), Reading("Download incompleto. Verifique!")});
    DoubleClick(Control<QTableView>(form), 0, "Nome");
    ClickNamed(form, "Escolher o caminho do backup");
    ClickNamed(form, "Escolher a pasta do mongorestore");
    for (const char* contract : {"0013202", "00132020"}) {
        TypeInto(form, "Novo contrato", contract);
        PressButton(form, "Restaurar");
    }
    EXPECT_THAT(Call(), ElementsAre("--db=00132020", Says("/dump"), "vendas.bson"));
    EXPECT_EQ(Control<QPlainTextEdit>(form).toPlainText(), "restoring vendas");

    storage.Refuse("GET", "loja.7z");
    PressButton(form, "Restaurar");
    EXPECT_THAT(FilesBelow(Dumps.Path()), ElementsAre("older.bson"));
}

} // namespace
