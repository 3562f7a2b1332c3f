#include "erp/services/vaultkeep/BackupRun.h"

#include "erp/foundation/Paths.h"
#include "erp/foundation/cloud/BackupArchive.h"
#include "erp/services/vaultkeep/Doubts.h"
#include "platform/firebird/Backups.h"
#include "platform/rtl/PendingFile.h"
#include "platform/system/Machine.h"

#include <QFileInfo>

#include <cmath>

using namespace std::chrono_literals;

namespace {

// Each try reads the whole database of a shop at work.
constexpr auto PauseAfterFailure = 1h;

} // namespace

void TBackupRun::Tick()
{
    if (!FContext.BeginTick("TBackupTimer"))
        return;
    for (const TModelHorarioExecucao& run : FContext.DM.Execucoes.listagemExecucao()) {
        if (MustWait(run))
            continue;
        if (const std::optional<QString> failure =
                FAttempts.FailureOf(run.Codigo, run.Estacao.ArquivoFDB, [&] { Work(run); }))
            PutOff(run, *failure);
    }
}

bool TBackupRun::MustWait(const TModelHorarioExecucao& run) const
{
    const QDateTime failedAt = FFailedAt.value(run.Codigo, FAttempts.KilledAt(run.Codigo));
    // Whoever has mended the cause sets a new time, and expects a backup then.
    if (FContext.BackupAskedAt.value(run.Estacao.Chave()) > failedAt)
        return false;
    // Either way round, so that a clock that is set back does not prolong the pause.
    return failedAt.isValid() && std::chrono::abs(FContext.AgeOf(failedAt)) < PauseAfterFailure;
}

void TBackupRun::Work(const TModelHorarioExecucao& run)
{
    const TModelEstacao& estacao = run.Estacao;
    FContext.Log(ArquivoFBK(estacao));
    if (!VerificarEspacoDisco(estacao))
        return;

    QString archive;
    const auto attempt = [&](TFirebirdProtocol protocol) {
        return FContext.FailureOf([&] { archive = BackUpAndPack(estacao, protocol); });
    };
    if (const std::optional<QString> firstFailure = attempt(TFirebirdProtocol::TcpIp)) {
        FContext.Log("Erro na primeira tentativa de backup!");
        FContext.Log("Inicio da segunda tentativa de backup!");
        if (const std::optional<QString> failure = attempt(TFirebirdProtocol::Local)) {
            FContext.Log("Erro na segunda tentativa de backup!");
            PutOff(run, *failure == *firstFailure ? *failure : *firstFailure + "\r\n" + *failure);
            return;
        }
        FContext.Log("Fim da segunda tentativa de backup!");
        // Where the station's server is another computer, the second attempt may have found a stale copy.
        if (!IsThisMachine(estacao.Maquina)) {
            const QString doubt =
                *firstFailure + "\r\nThe backup was made of " + estacao.ArquivoFDB + " on this computer instead";
            FContext.NoteError(estacao, doubt);
            RecordDoubt(archive, doubt);
        }
    }
    // Only here is it certain whose archive this is: stations may share both the folder and the database's name.
    FContext.RegisterArchive(estacao, archive);
    // Killed between the two, the service makes one backup more. The other way round the mark would stay.
    FAttempts.Forget(run.Codigo);
    RequireStored(FContext.DM.Execucoes.deletarPorCodigo(run), "the end of the backup");
    FFailedAt.remove(run.Codigo);
}

bool TBackupRun::VerificarEspacoDisco(const TModelEstacao& estacao)
{
    if (KeepsReserve(DiskSpace(NativePath(estacao.DiretorioBKP)), estacao.ReservaHD))
        return true;
    FContext.ReportError(estacao, "Espaço em disco insuficiente para efetuar o Backup! ");
    return false;
}

QString TBackupRun::BackUpAndPack(const TModelEstacao& estacao, TFirebirdProtocol protocol) const
{
    FContext.Log("Inicio -> FDIBBackup.Backup");
    FContext.Note(estacao, "Inicio gerar backup");
    // The disk may not hold the old backup and the new one; the old one lives on in its archive.
    QFile::remove(ArquivoFBK(estacao));
    TPendingFile backup(ArquivoFBK(estacao), "backup");
    TFirebirdServices(estacao.getServidor(protocol)).Backup(estacao.ArquivoFDB, backup.File(), [this](qint64) {
        FContext.AbortIfStopping();
    });
    backup.Commit();
    FContext.Log("Fim -> FDIBBackup.Backup");
    FContext.Note(estacao, "Fim gerar backup");

    FContext.Note(estacao, "Inicio Zip");
    FContext.Log("Inicio -> TUtilGeral.Compactar7ZIP");
    QString archive;
    try {
        archive = Compactar7Zip(estacao, [this](qint64, qint64) { FContext.AbortIfStopping(); });
    } catch (...) {
        MakeRoomForOthers(estacao);
        throw;
    }
    FContext.Log("Fim -> TUtilGeral.Compactar7ZIP");
    FContext.Note(estacao, "Fim Zip");
    return archive;
}

// A backup that leaves no room for its archive would fill the disk for nothing, and the ERP could not write any more.
void TBackupRun::MakeRoomForOthers(const TModelEstacao& estacao) const
{
    const QFileInfo backup(ArquivoFBK(estacao));
    const TDiskSpace disk = DiskSpace(NativePath(estacao.DiretorioBKP));
    if (!KeepsReserve({disk.Free - backup.size(), disk.Total}, 0) && QFile::remove(backup.filePath()))
        FContext.Log("Pouco espaço em disco: apaga " + backup.filePath());
}

void TBackupRun::PutOff(const TModelHorarioExecucao& run, const QString& failure)
{
    const bool reported = FFailedAt.contains(run.Codigo);
    FFailedAt[run.Codigo] = FContext.Now();
    // A run can outlive its station, and the central service would not know whose report it is.
    if (!reported && !run.Estacao.Contrato.isEmpty()) {
        FContext.NoteError(run.Estacao, failure);
        FContext.EstacaoEnvioLog(run.Estacao);
    }
}

bool KeepsReserve(const TDiskSpace& disk, int reservePercent)
{
    // Some network file systems tell no size at all; that is no reason to go without backups.
    if (disk.Total == 0)
        return true;
    return disk.Free >= 0 && std::nearbyint(100.0 * double(disk.Free) / double(disk.Total)) >= reservePercent;
}
