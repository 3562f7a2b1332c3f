#include "erp/tools/setwell/backups/Downloads.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/foundation/cloud/BackupParts.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/OutsideNames.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

namespace {

constexpr const char* ManifestMissing = "Arquivo principal do backup não foi encontrado! Verifique!";
constexpr const char* PartsMissing =
    "Backup incompleto no servidor! Verifique!\rO backup ainda não foi completamente transmitido para o Azure. \r"
    "Algumas partes do backup ainda não foram sincronizadas, \rcaso seja um backup antigo favor avisar a equipe do "
    "backup para análise. \r Backup incompleto por instabilidade da internet ou rede, Favor pegar o próximo backup ou "
    "agendar um novo.  ";

} // namespace

QTemporaryDir NewSubfolder(const QString& folder, const QString& purpose)
{
    QTemporaryDir subfolder(QDir(folder).absoluteFilePath(purpose + "-XXXXXX"));
    if (!subfolder.isValid())
        throw EStreamError(Format("Não foi possível gravar na pasta %s: %s", folder, subfolder.errorString()));
    return subfolder;
}

QString BaixarBackup(TAzure& azure, const TCloudFile& manifest, const QString& folder,
                     const TAzure::TProgressHandler& progress)
{
    const QString base = BaseOfManifest(manifest.Name);
    if (!IsPlainFileName(base))
        throw EBackupIncompleto(ManifestMissing);
    // The folder itself may hold a manifest of the same name that vaultkeep has yet to send.
    const QTemporaryDir work = NewSubfolder(folder, "download");
    if (!azure.DownloadFile(manifest, work.path()))
        throw EBackupIncompleto(Format("%s\r%s", ManifestMissing, azure.GetLastError()));

    const QStringList parts = ReadManifest(work.filePath(manifest.Name));
    const TCloudListing listed = azure.GetFilesPrefixo(manifest.Container, manifest.Path, manifest.Path + base);
    if (!std::ranges::all_of(parts, [&](const QString& part) { return listed.contains(part); }))
        throw EBackupIncompleto(PartsMissing);

    QString archive = JoinPath(folder, UpperCase(base) + ".zip");
    if (!azure.DownloadJoined(parts, archive, progress))
        throw EStreamError(azure.GetLastError());
    // The manifest of a backup that is still on its way is vaultkeep's.
    if (const QString kept = JoinPath(folder, manifest.Name); !QFile::exists(kept))
        WriteFileBytes(kept, ReadFileBytes(work.filePath(manifest.Name)));
    return archive;
}

QString BaixarEDescompactar(TAzure& azure, const TCloudFile& archive, const QString& folder)
{
    QTemporaryDir work = NewSubfolder(folder, "download");
    if (!azure.DownloadFile(archive, work.path()))
        throw EStreamError(azure.GetLastError());
    Descompactar7Zip(work.filePath(archive.Name), work.path());
    work.setAutoRemove(false);
    return work.path();
}
