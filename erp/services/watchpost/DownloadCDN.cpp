#include "erp/services/watchpost/DownloadCDN.h"

#include "erp/foundation/Geral.h"
#include "platform/net/HttpClient.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

namespace {

constexpr qint64 PercentBetweenLines = 20;
constexpr double Megabyte = 1024 * 1024;

QString PackageUrl(const TSettings& settings, const TUpdatePackage& package)
{
    QString store = settings.Require(Setting::InstallerStore);
    if (store.endsWith('/'))
        store.chop(1);
    return store + "/updatesistema/" + package.FileName();
}

} // namespace

TFrmDownloadCDN::TFrmDownloadCDN(const TServiceThread& thread, TUpdatePackage package)
    : FThread(thread), FPackage(std::move(package))
{}

bool TFrmDownloadCDN::Baixar()
{
    QString url;
    QString path;
    const auto fetch = [&](const QString& from, const QString& to,
                           const std::function<void(qint64, qint64)>& onProgress) {
        url = from;
        path = to;
        Download(url, path, onProgress);
    };
    try {
        const QString package = PackageUrl(FThread.GetFrame().GetSettings(), FPackage);
        // The small file first: without it the large one is of no use.
        fetch(package + TUpdatePackage::SignatureSuffix, FPackage.SignaturePath(), [](qint64, qint64) {});
        fetch(package, FPackage.Path(), [this](qint64 received, qint64 total) { LogProgress(received, total); });
        FPackage.Verify();
        return true;
    } catch (const Exception& failure) {
        FPackage.Remove();
        FThread.Log(failure.Message());
        FThread.GetFrame().GetLog().Attempt([&] { WriteErrorFile(failure.Message(), path, url); });
        return false;
    }
}

void TFrmDownloadCDN::Download(const QString& url, const QString& path,
                               const std::function<void(qint64, qint64)>& onProgress) const
{
    qint64 announced = 0;
    THttpClient client({.IsCancelled = [this] { return FThread.Stopping(); },
                        .OnProgress =
                            [&](const TTransferProgress& progress) {
                                announced = progress.TotalToReceive;
                                onProgress(progress.Received, announced);
                            }});
    client.Download({"GET", url}, path);
    if (const qint64 size = TamanhoArquivo(path); size != announced)
        throw EUpdateError(Format("%s has %d bytes, but the store announced %d", path, size, announced));
}

void TFrmDownloadCDN::LogProgress(qint64 received, qint64 total)
{
    const qint64 percent = total > 0 ? received * 100 / total : 0;
    if (percent / PercentBetweenLines <= FLoggedPercent / PercentBetweenLines)
        return;
    FLoggedPercent = percent;
    FThread.Log(Format("Baixando ... %.3f MBs", static_cast<double>(received) / Megabyte));
    FThread.Log(Format("Download em ... %d%%", percent));
}

void TFrmDownloadCDN::WriteErrorFile(const QString& message, const QString& path, const QString& url) const
{
    const QString text = "Erro   : " + message + CrLf + "Caminho: " + path + CrLf + "url    : " + url + CrLf;
    WriteFileBytes(FThread.GetFrame().GetSettings().GetHome() + "ErroDownload.log", text.toUtf8());
}
