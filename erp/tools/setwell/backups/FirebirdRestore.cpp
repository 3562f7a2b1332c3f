#include "erp/tools/setwell/backups/FirebirdRestore.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/tools/setwell/backups/Downloads.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/SharedFile.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"
#include "platform/system/Machine.h"

#include <unistd.h>

namespace {

QString WithoutEnding(const QString& path)
{
    for (const QString ending : {".FDB", ".FBK", ".ZIP"}) {
        if (EndsText(ending, path))
            return path.chopped(ending.size());
    }
    return path;
}

QString UnusedNameBeside(const QString& database)
{
    for (int number = 1;; ++number) {
        if (const QString name = Format("%s_NOVO%d.FDB", WithoutEnding(database), number); !QFileInfo::exists(name))
            return name;
    }
}

/// The old database stays in use until the new one is whole.
void RestoreOver(const TFirebirdServices& services, QFile& backup, const QString& target,
                 const TFirebirdServices::TLineEvent& onLine)
{
    const QString restored = UnusedNameBeside(target);
    services.Restore(backup, restored, onLine);
    try {
        services.ReplaceDatabase(target, restored);
    } catch (const EFirebirdError& failure) {
        throw EFirebirdError(Format("%s\rO banco %s não foi substituído. O banco restaurado está em %s\r"
                                    "Se alguém ainda está conectado, feche o ERP e o overseer e pare os serviços: "
                                    "systemctl stop 'torvale*'. Depois de restaurar, systemctl start torvalewatchpost.",
                                    failure.Message(), target, restored));
    }
}

/// Whoever may not enter the database's folder only learns from the server that it exists.
void RestoreAsNew(const TFirebirdServices& services, QFile& backup, const QString& target,
                  const TFirebirdServices::TLineEvent& onLine)
{
    try {
        services.Restore(backup, target, onLine);
    } catch (const EFirebirdError& failure) {
        if (!failure.Message().contains("use the -REP switch"))
            throw;
        throw EFirebirdError(Format("O banco %s já existe. Só pode substituí-lo quem pode gravar na pasta dele, no "
                                    "próprio servidor.",
                                    target));
    }
}

} // namespace

QString ProposedTarget(const QString& path)
{
    return WithoutEnding(path) + "_RESTORE.FDB";
}

bool TFirebirdRestore::SourceIsArchive() const
{
    return EndsText(".ZIP", Source);
}

bool TFirebirdRestore::WouldReplace() const
{
    const QFileInfo target(Target);
    return target.isAbsolute() && target.isFile() && IsThisMachine(Server.EffectiveHost());
}

QString TFirebirdRestore::Run(TExisting existing, const TFirebirdServices::TLineEvent& onLine) const
{
    // Behind a link it is the database that must be replaced, not the link.
    const QFileInfo old(QFileInfo(Target).canonicalFilePath());
    if (existing == TExisting::IsReplaced && access(QFile::encodeName(old.path()).constData(), W_OK | X_OK) != 0)
        throw EStreamError(Format("O usuário %s não pode gravar na pasta %s", UserName(), old.path()));

    TSharedFile backup(Source);
    std::optional<QTemporaryDir> unpacked;
    if (SourceIsArchive()) {
        // The archive's own folder may hold a newer backup of the same name.
        unpacked = NewSubfolder(QFileInfo(Source).path(), "restore");
        Descompactar7Zip(Source, unpacked->path());
        backup.setFileName(NomeArquivo7Zip(Source, unpacked->path()));
    }
    OpenFile(backup, QIODevice::ReadOnly);

    const TFirebirdServices services(Server);
    if (existing == TExisting::IsReplaced)
        RestoreOver(services, backup, old.filePath(), onLine);
    else
        RestoreAsNew(services, backup, Target, onLine);
    if (unpacked)
        unpacked->setAutoRemove(false);
    return backup.fileName();
}
