#include "bench/support/Comparison.h"
#include "erp/tools/setwell/backups/Downloads.h"
#include "erp/tools/setwell/backups/RestauraBackup.h"
#include "platform/firebird/Backups.h"
#include "platform/rtl/Format.h"
#include "platform/system/Processes.h"
#include "platform/ui/Modal.h"
#include "tests/support/azurite/TestStorage.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/files/TestFiles.h"
#include "tests/support/firebird/Sales.h"

#include <QAbstractButton>
#include <QApplication>

#include <curl/curl.h>

namespace {

constexpr qint64 MegaByte = 1024 * 1024;
constexpr qint64 PartSize = 4 * MegaByte;

void RestoreThroughTheDialog(const TSettings& settings, const TModelEstacao& estacao, const QString& backup)
{
    TFrmRestoreBackup dialog(settings, estacao, nullptr);
    dialog.show();
    dialog.findChild<QLineEdit*>("Arquivo")->setText(backup);
    for (QAbstractButton* button : dialog.findChildren<QAbstractButton*>()) {
        if (button->text() == "Restaura")
            button->click();
    }
}

void CompareRestoring()
{
    const TTestFirebird firebird;
    const TFirebirdServer& server = firebird.Server();
    const QString database = firebird.Create(TTestDatabase::Lantix);
    const QString backup = firebird.Path("LANTIX.FBK");
    const QString restored = firebird.Path("LANTIX_RESTORE.FDB");
    FillWithSales(firebird, database, ScaledSize(1024 * MegaByte));
    TFirebirdServices(server).BackupOnServer(database, backup, {});
    const TTestHome home;
    home.Set(Setting::FirebirdAdminPassword, server.Password);
    ModalHook().Redirect([](QDialog&) { return QDialog::Rejected; });

    const auto ours = [&] {
        RestoreThroughTheDialog(home.Settings(), {.ArquivoFDB = database, .Porta = server.Port}, backup);
        Assert(QFile::exists(restored), "The database was not restored");
    };
    const auto gbak = [&] {
        TCommand{"gbak",
                 {"-c", "-v", "-se", server.ConnectionText("service_mgr"), "-user", server.User, "-password",
                  server.Password, backup, restored},
                 {},
                 std::nullopt}
            .RunChecked();
    };
    Compare({.Name = "setwell: restoring 1 GB / gbak -c -v",
             .Ours = ours,
             .Reference = gbak,
             .Prepare = [&] { QFile::remove(restored); },
             .Rounds = 3,
             .Clock = TComparison::TClock::Wall});
}

void FetchIntoOneFile(const QString& folderUrl, const QStringList& parts, const QString& fileName)
{
    const std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(QFile::encodeName(fileName).constData(), "wb"), fclose);
    const std::unique_ptr<CURL, void (*)(CURL*)> curl(curl_easy_init(), curl_easy_cleanup);
    curl_easy_setopt(curl.get(), CURLOPT_WRITEDATA, file.get());
    curl_easy_setopt(curl.get(), CURLOPT_FAILONERROR, 1L);
    for (const QString& part : parts) {
        curl_easy_setopt(curl.get(), CURLOPT_URL, (folderUrl + part).toUtf8().constData());
        Assert(curl_easy_perform(curl.get()) == CURLE_OK, "Cannot fetch " + part);
    }
}

void CompareDownloading()
{
    const TAzurite azurite(TAzurite::TService::Blob);
    TAzureBlobService blobs(azurite.Account());
    // Open to all, so that the reference needs no signatures.
    blobs.CreateContainer("00122019", baContainer);
    QStringList parts;
    while (parts.size() * PartSize < ScaledSize(256 * MegaByte)) {
        parts << Format("LANTIX.%.4d", parts.size() + 1);
        blobs.PutBlob("00122019", "1/" + parts.last(), RandomBytes(PartSize), {});
    }
    blobs.PutBlob("00122019", "1/FMD_LANTIX.FMD", parts.join("\r\n").toUtf8(), {});

    std::optional<TTempFolder> folder;
    TAzure azure([&](TContainer) { return azurite.Account(); });
    const TCloudFile manifest = azure.GetFilesPrefixo("00122019", "1/", "1/FMD_").first();
    Compare(
        {.Name = "setwell: downloading and joining 256 MB / libcurl",
         .Ours = [&] { BaixarBackup(azure, manifest, folder->Path()); },
         .Reference =
             [&] { FetchIntoOneFile(azurite.Account().BlobEndpoint + "/00122019/1/", parts, folder->Path("joined")); },
         .Prepare = [&] { folder.emplace(); },
         .Clock = TComparison::TClock::Wall});
}

} // namespace

int main(int argc, char** argv)
{
    qputenv("QT_QPA_PLATFORM", "offscreen");
    const QApplication application(argc, argv);
    CompareRestoring();
    CompareDownloading();
}
