#include "bench/support/Comparison.h"
#include "erp/services/vaultkeep/BackupRun.h"
#include "erp/services/vaultkeep/Division.h"
#include "platform/firebird/Backups.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/PendingFile.h"
#include "tests/support/erp/TestHome.h"
#include "tests/support/firebird/Sales.h"

#include <QCoreApplication>

namespace {

constexpr qint64 DatabaseSize = 1024 * 1024 * 1024;

void Run(const QString& program, const QStringList& arguments, const QString& output = QProcess::nullDevice())
{
    QProcess tool;
    tool.setStandardOutputFile(output);
    tool.start(program, arguments);
    tool.waitForFinished(-1);
    Assert(tool.error() == QProcess::UnknownError && tool.exitCode() == 0,
           program + ": " + tool.readAllStandardError());
}

void RunGbak(const TFirebirdServer& server, const QString& database, const QString& backup)
{
    const QString service = Format("%s/%d:service_mgr", server.Host, server.Port);
    Run("gbak", {"-b", "-se", service, "-user", server.User, "-password", server.Password, database, "stdout"}, backup);
}

void CompareTheBackupAlone(const TFirebirdServer& server, const QString& database)
{
    const TTempFolder folder;
    const auto backUp = [&] {
        TPendingFile backup(folder.Path("ours.fbk"), "backup");
        TFirebirdServices(server).Backup(database, backup.File());
        backup.Commit();
    };
    Compare({.Name = "vaultkeep: its backup alone / gbak",
             .Ours = backUp,
             .Reference = [&] { RunGbak(server, database, folder.Path("reference.fbk")); },
             .Rounds = 3,
             .Clock = TComparison::TClock::Wall});
}

void BackUpWithTheTools(const TFirebirdServer& server, const QString& database)
{
    const TTempFolder folder;
    RunGbak(server, database, folder.Path("backup.fbk"));
    Run("7z", {"a", "-mx=5", "-mmt=2", folder.Path("backup.7z"), folder.Path("backup.fbk")});
    Run("7z", {"t", folder.Path("backup.7z")});
    Run("split", {"--bytes=4M", folder.Path("backup.7z"), folder.Path("part")});
}

} // namespace

int main(int argc, char** argv)
{
    const QCoreApplication application(argc, argv);
    const TTestFirebird firebird;
    const QString database = firebird.Create(TTestDatabase::Lantix);
    FillWithSales(firebird, database, ScaledSize(DatabaseSize));
    CompareTheBackupAlone(firebird.Server(), database);

    TTestHome home;
    const TTempFolder backups;
    home.AddProgram(TEnumSistema::Vaultkeep);
    const TModelEstacao estacao =
        home.AddStation(firebird.Server(), database, {{"DIR_BKP", backups.Path()}, {"RESERVA_HD", 0}});
    const auto frame = home.CreateFrame(TEnumSistema::Vaultkeep);
    TServiceThread thread(*frame);
    TRunLogs runLogs;
    TStepContext context(thread, runLogs);

    const auto backUp = [&] {
        Assert(home.DM().Execucoes.inserirAtualizar({.Estacao = estacao}), "The backup was not queued");
        TBackupRun(context).Tick();
        TDivision(context).Tick();
        Assert(home.DM().Arquivos.listagemPor("N", "S").size() == 1, "The backup was not made and divided");
    };
    Compare({.Name = "vaultkeep: 1 GB database / gbak, 7z a, 7z t, split",
             .Ours = backUp,
             .Reference = [&] { BackUpWithTheTools(firebird.Server(), database); },
             .Rounds = 1,
             .Clock = TComparison::TClock::Wall});
}
