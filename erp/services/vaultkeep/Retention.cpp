#include "erp/services/vaultkeep/Retention.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "platform/rtl/Format.h"

#include <QFile>

namespace {

constexpr int FewestDays = 7;
constexpr int FewestBackups = 10;

/// Manifests whose names have no time stamp all count as those of one database.
QString DatabaseOf(const TCloudFile& manifest)
{
    return SistemaDoArquivo(BaseOfManifest(manifest.Name));
}

} // namespace

void TRetention::Tick()
{
    if (FContext.BeginTick("TManutencaoAzure"))
        FContext.ForEachActiveStation([this](const TModelEstacao& estacao) { ManutencaoAzure(estacao); });
    FContext.Log("TManutencaoAzure fim execução");
}

// The stations of one branch on different platforms share its folder in the cloud: the most cautious one decides.
TRetention::TLimits TRetention::LimitsOf(const TModelEstacao& estacao) const
{
    TLimits limits{std::max(FewestDays, estacao.AzureDias), std::max(FewestBackups, estacao.AzureTotal)};
    for (const TModelEstacao& other : FContext.DM.Estacoes.listagemAtivas())
        if (other.Contrato == estacao.Contrato && other.Filial == estacao.Filial)
            limits = {std::max(limits.Days, other.AzureDias), std::max(limits.Total, other.AzureTotal)};
    return limits;
}

void TRetention::ManutencaoAzure(const TModelEstacao& estacao) const
{
    QList<TCloudFile> manifests = FContext.ListBlobs(estacao, "FMD_").values();
    manifests.removeIf(
        [](const TCloudFile& blob) { return blob.FileType != cftFile || BaseOfManifest(blob.Name).isEmpty(); });
    std::stable_sort(manifests.begin(), manifests.end(),
                     [](const TCloudFile& a, const TCloudFile& b) { return a.DateTime < b.DateTime; });
    const TLimits limits = LimitsOf(estacao);
    FContext.Log(
        Format("AzureDias --> %d. AzureTotal --> %d. AzureAtivos --> %d", limits.Days, limits.Total, manifests.size()));

    QHash<QString, int> backupsOfDatabase;
    for (const TCloudFile& manifest : std::as_const(manifests))
        ++backupsOfDatabase[DatabaseOf(manifest)];
    for (const TCloudFile& manifest : std::as_const(manifests)) {
        int& count = backupsOfDatabase[DatabaseOf(manifest)];
        const bool isOld = WholeDays(FContext.AgeOf(manifest.DateTime)) > limits.Days;
        if (isOld && count > limits.Total && DeleteBackup(estacao, manifest))
            --count;
    }
}

bool TRetention::DeleteBackup(const TModelEstacao& estacao, const TCloudFile& manifest) const
{
    TAzure& azure = FContext.StorageOf(estacao);
    if (!azure.DownloadFile(manifest, estacao.DiretorioBKP)) {
        FContext.AbortIfStopping();
        FContext.Log(Format("Cannot download %s: %s", manifest.Name, azure.GetLastError()));
        return false;
    }
    QFile::remove(JoinPath(estacao.DiretorioBKP, manifest.Name));

    const QString base = BaseOfManifest(manifest.Name);
    const TCloudListing blobs = FContext.ListBlobs(estacao, base + '.');
    FContext.Log("Apagando PARTES do azure --> " + manifest.Name);
    for (const TCloudFile& blob : blobs)
        if (blob.FileType == cftFile && IsPartName(blob.Name, base))
            FContext.DeleteBlob(blob);

    FContext.Log("Apagando FMD    do azure --> " + manifest.Name);
    FContext.DeleteBlob(manifest);
    return true;
}
