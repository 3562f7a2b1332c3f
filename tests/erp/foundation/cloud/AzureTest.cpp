#include "erp/foundation/cloud/Azure.h"

#include "tests/support/azurite/TestStorage.h"
#include "tests/support/files/TestFiles.h"

#include <latch>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

constexpr qsizetype MegaByte = 1024 * 1024;

class AzureClient : public testing::Test {
protected:
    AzureClient() { Azure.LicencaSerie = "Box/1"; }

    TTestStorage Storage;
    TTempFolder Local;
    TAzure Azure{[this](TContainer) { return Storage.Account(); }};
};

} // namespace

TEST_F(AzureClient, FilesGoUpAreListedComeDownAndAreDeleted)
{
    QStringList status;
    Azure.OnStatus = [&](const QString& message) { status.append(message); };
    const QString name = "relatório #1 100%+?.SVG";
    EXPECT_FALSE(Azure.GetListFile(""));

    EXPECT_TRUE(Azure.SendFileContainerBlob(Local.Write(name, "picture")));
    EXPECT_TRUE(Azure.SendFileContainerBlob(Local.Write("empty.txt", "")));
    EXPECT_THAT(status, ElementsAre("Criando pasta: Box", "Enviado arquivo: " + name, "Criando pasta: Box",
                                    "Enviado arquivo: empty.txt"));
    EXPECT_THAT(Storage.Names("box"), ElementsAre("1/empty.txt", "1/" + name));
    EXPECT_FALSE(Azure.CriarContainer("BOX"));
    EXPECT_THAT(Azure.GetFilesPrefixo("", "", "").keys(), ElementsAre("box"));

    const TCloudListing byPrefix = Azure.GetFilesPrefixo("box", "/1", "1/relató");
    ASSERT_THAT(byPrefix.keys(), ElementsAre(name));
    EXPECT_EQ(byPrefix[name].Path, "1/");
    EXPECT_EQ(byPrefix[name].Size, 7);
    EXPECT_LT(qAbs(byPrefix[name].DateTime.secsTo(QDateTime::currentDateTime())), 600);

    const QList<TCloudFile> pictures = Azure.GetListFile(".svg").value();
    ASSERT_EQ(pictures.size(), 1);
    EXPECT_EQ(pictures[0].Name, name);
    EXPECT_TRUE(Azure.DownloadListFile({name, "empty.txt"}, Local.Path("down")));
    EXPECT_EQ(Local.Read("down/" + name), "picture");

    EXPECT_TRUE(Azure.DeleteFile("not listed"));
    EXPECT_TRUE(Azure.DeleteFile("empty.txt"));
    EXPECT_TRUE(Azure.DeleteFile(byPrefix[name]));
    EXPECT_THAT(Storage.Names("box"), IsEmpty());
}

TEST_F(AzureClient, TheFolderOneIsNotTheFolderTen)
{
    for (const char* blob : {"box/1/a", "box/1/sub/b", "box/10/c", "box/1x"})
        Storage.Put(blob, blob);
    ASSERT_THAT(Azure.GetFilesPrefixo("box", "", "").keys(), ElementsAre("1", "10", "1x"));

    EXPECT_TRUE(Azure.DownloadFile("1", Local.Path()));
    EXPECT_THAT(FilesBelow(Local.Path()), ElementsAre("1/a", "1/sub/b"));
    EXPECT_TRUE(Azure.DeleteFile("1"));
    EXPECT_THAT(Storage.Names("box"), ElementsAre("10/c", "1x"));

    Azure.GetFilesPrefixo("", "", "");
    EXPECT_TRUE(Azure.DownloadFile("box", Local.Path("all")));
    EXPECT_THAT(FilesBelow(Local.Path("all")), ElementsAre("box/10/c", "box/1x"));
    EXPECT_TRUE(Azure.DeleteFile("box"));
    EXPECT_THAT(Azure.GetFilesPrefixo("", "", ""), IsEmpty());
}

TEST_F(AzureClient, FailuresShowInTheResultAndDestroyNothing)
{
    Storage.Put("box/a", "new a");
    Storage.Put("box/b", "new b");
    Local.Write("b", "old b");
    Azure.GetFilesPrefixo("box", "", "");

    Storage.Refuse("GET", "/box/b");
    EXPECT_FALSE(Azure.DownloadListFile({"b", "a"}, Local.Path()));
    EXPECT_EQ(Azure.GetLastError(), "HTTP/1.1 503 Service Unavailable");
    EXPECT_EQ(Local.Read("a") + Local.Read("b"), "new aold b");
    EXPECT_FALSE(Azure.DownloadFile("not listed", Local.Path()));
    EXPECT_FALSE(Azure.DownloadFile("a", Local.Path("b/below a file")));
    EXPECT_EQ(Azure.GetLastError(), "Ocorreu um Erro na Criação do Diretório!");
    Storage.Refuse("DELETE", "");
    EXPECT_FALSE(Azure.DeleteFile("a"));
    EXPECT_FALSE(Azure.SendFileContainerBlob(Local.Path("missing")));

    TCloudConnection wrongKey = Storage.Account();
    wrongKey.AccountKey = "d3Jvbmc=";
    TAzure refused([&](TContainer) { return wrongKey; });
    EXPECT_THROW(refused.GetFilesPrefixo("box", "", ""), EStorageError);
    EXPECT_FALSE(refused.SendFileContainerBlob(Local.Path("a")));
}

TEST_F(AzureClient, AParallelUploadKeepsItsLimitAndNamesExactlyWhatArrived)
{
    constexpr int Threads = 3;
    QStringList paths;
    for (int number = 0; number < 9; ++number)
        paths.append(Local.Write("P." + QString::number(number), RandomBytes(1000, number)));
    std::latch together(Threads);
    std::atomic<int> arrivals = 0;
    std::atomic<bool> overLimit = false;
    Storage.Intercept([&](const TServerRequest& request, const TTestStorage::TForward& forward) {
        if (request.Path.contains("/P.") && ++arrivals <= Threads)
            together.arrive_and_wait();
        if (TCloudPopulator::MonitorBackup(Threads + 1))
            overLimit = true;
        return request.Path.endsWith("P.4") ? THttpResponse{500} : forward();
    });

    const QStringList sent = Azure.SendFileAzureMonitor(paths + QStringList{Local.Path("missing")}, Threads);

    paths.removeAt(4);
    EXPECT_EQ(sent, paths);
    EXPECT_EQ(Storage.Names("box").size(), 8);
    EXPECT_TRUE(Storage.Get("box/1/P.8") == RandomBytes(1000, 8));
    EXPECT_FALSE(overLimit);
    EXPECT_FALSE(TCloudPopulator::MonitorBackup(1));
    EXPECT_FALSE(TCloudTransferManager::Instance().TakeSent(paths[0]));
}

TEST_F(AzureClient, AnEarlierUploadStaysWholeUntilTheNewOneIsComplete)
{
    const QByteArray first = RandomBytes(8 * MegaByte + 1, 1);
    const QByteArray second = RandomBytes(4 * MegaByte + 1, 2);
    Azure.SendFileAzure(Local.Write("big.dat", first));
    EXPECT_THAT(FilesBelow(Local.Path()), ElementsAre("big.dat"));

    Storage.Refuse("PUT", "big.0002");
    EXPECT_THROW(Azure.SendFileAzure(Local.Write("big.dat", second)), ENetError);
    EXPECT_THAT(FilesBelow(Local.Path()), ElementsAre("big.0001", "big.0002", "big.dat", "big.fmd"));
    EXPECT_THAT(Storage.Names("box"), ElementsAre("1/big.0001", "1/big.0002", "1/big.0003", "1/big.fmd"));
    EXPECT_TRUE(Storage.Get("box/1/big.0001") == first.first(4 * MegaByte));

    Storage.Intercept({});
    Azure.SendFileAzure(Local.Path("big.dat"), "big");
    EXPECT_THAT(Storage.Names("box"), ElementsAre("1/big.0001", "1/big.0002", "1/big.fmd"));
    EXPECT_TRUE(Storage.Get("box/1/big.0001") + Storage.Get("box/1/big.0002") == second);
    EXPECT_EQ(Storage.Get("box/1/big.fmd"), "big.0001\r\nbig.0002\r\n");
}

TEST_F(AzureClient, AListIsSentAgainABoundedNumberOfTimes)
{
    Azure.Marca = 5;
    Azure.SubPasta = "fotos";
    const QStringList lista = {Local.Write("a.jpg", "a"), Local.Write("b.jpg", "b")};
    std::atomic<int> failuresLeft = 4;
    THttpResponse failure{201};
    Storage.Intercept([&](const TServerRequest& request, const TTestStorage::TForward& forward) {
        return request.Path.endsWith("b.jpg") && failuresLeft-- > 0 ? failure : forward();
    });

    // Four times the storage says yes and keeps nothing; the very last try counts.
    EXPECT_TRUE(Azure.SendFileAzure(lista));
    EXPECT_THAT(Storage.Names("box"), ElementsAre("1/5/fotos/a.jpg", "1/5/fotos/b.jpg"));
    EXPECT_EQ(Storage.Requested("PUT").size(), 6);
    EXPECT_EQ(Azure.LicencaSerie, "Box/1");

    // The older blob of the same size is not the file.
    failure = {500};
    failuresLeft = 5;
    EXPECT_FALSE(Azure.SendFileAzure(lista));

    Storage.Refuse("GET", "");
    EXPECT_FALSE(Azure.SendFileAzure(lista));
    EXPECT_EQ(Azure.GetLastError(), "Erro: 3\rHTTP/1.1 503 Service Unavailable");
}

TEST_F(AzureClient, AFolderGoesUpWithItsStructureWhileListenersWatch)
{
    struct TListener : ITransferJobListener {
        std::atomic<int> Ended = 0;
        void JobUpdated(const TCloudTransferJob& job) override
        {
            Ended += job.GetJobStatus() == tjsFINISHED;
            throw Exception("a broken listener");
        }
    } first, second;
    const THandledFailures failures;
    for (const char* name : {"a", "sub/b", ".git/c", "$RECYCLE.BIN/d"})
        Local.Write(name, name);
    const auto populator = CreatePopulator(Storage.Account());
    EXPECT_FALSE(populator->UploadFile({"tree", Local.Path(), lftDirectory}));
    populator->CreateContainer("box", baBlob);
    populator->SetPath("box", "below");

    TCloudTransferManager::Instance().AddListener(first);
    TCloudTransferManager::Instance().AddListener(second);
    EXPECT_TRUE(populator->UploadFileThread({"tree", Local.Path(), lftDirectory}, "base/"));
    EXPECT_EQ(populator->FinishTransfers().Succeeded.size(), 2);
    TCloudTransferManager::Instance().RemoveListener(first);
    TCloudTransferManager::Instance().RemoveListener(second);

    EXPECT_THAT(Storage.Names("box"), ElementsAre("below/base/a", "below/base/sub/b"));
    EXPECT_EQ(second.Ended, 2);
    EXPECT_EQ(failures.Messages().size(), 8);
}

TEST(AzureTables, RowsStayInTheirOwnPartitionWhateverItsKeyHolds)
{
    const TAzurite azurite(TAzurite::TService::Table);
    TAzureTableService(azurite.Account()).CreateTable("MIDIASSOCIAIS");
    TAzure azure([&](TContainer) { return azurite.Account(); });
    azure.LicencaSerie = "12342019";
    TMidiasSociais own{"x' or PartitionKey ne 'y", "1", "site", "Loja \"São\" João", "a@b.example"};
    const TMidiasSociais other{"999", "1", "fone", "", "555"};
    const auto rows = [&](const TMidiasSociais& midia) {
        return azure.GetRowTable(midia, TAzure::TAmbiente::Producao);
    };
    EXPECT_FALSE(azure.CreateRowTable(own));

    azure.TableName = tnMidiaSocial;
    EXPECT_TRUE(azure.CreateRowTable(own));
    EXPECT_TRUE(azure.CreateRowTable(other));
    EXPECT_FALSE(azure.CreateRowTable(other));
    EXPECT_EQ(rows(own), QList{own});

    TMidiasSociais changed = other;
    changed.Contato = "556";
    EXPECT_TRUE(azure.UpdateRowTable(changed));
    EXPECT_EQ(rows(other), QList{changed});
    EXPECT_TRUE(azure.DeleteRowTable(other));
    EXPECT_FALSE(azure.UpdateRowTable(other));
    EXPECT_EQ(rows(other), QList<TMidiasSociais>());
    EXPECT_FALSE(azure.GetRowTable(own, TAzure::TAmbiente::Teste));
}
