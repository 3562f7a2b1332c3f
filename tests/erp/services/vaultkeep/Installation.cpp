#include "tests/erp/services/vaultkeep/Installation.h"

#include "platform/archive/SevenZip.h"

#include <QBuffer>

TInstallation::TInstallation()
{
    Home.AddProgram(TEnumSistema::Vaultkeep);
    Central.StoreIn(Home.Settings());
}

TStepContext& TInstallation::Context()
{
    if (!FContext) {
        FFrame = Home.CreateFrame(TEnumSistema::Vaultkeep);
        FContext.emplace(FThread.emplace(*FFrame), FRunLogs);
        FContext->Now = [this] { return Clock.isValid() ? Clock : QDateTime::currentDateTime(); };
    }
    return *FContext;
}

TTestStorage& TInstallation::UseStorage()
{
    FStorage.emplace().StoreIn(Home.Settings(), TContainer::ctBackupContrato2019);
    return *FStorage;
}

TModelEstacao TInstallation::AddStation(const QVariantMap& columns)
{
    QVariantMap all = {
        {"ARQ_FDB", "/erp/LOJA.FDB"}, {"DIR_BKP", Backups.Path()}, {"PORTA", 1}, {"DIVISAO", 1}, {"RESERVA_HD", 0}};
    all.insert(columns);
    return Home.AddStation(all);
}

void TInstallation::AddSchedule(const QString& hora, const QStringList& days, int filial)
{
    Home.DM().SQLiteConnection.Run(QString("INSERT INTO HORARIO (CONTRATO, FILIAL, HORA, %1) VALUES (:C, :F, :H%2)")
                                       .arg(days.join(", "), QString(", 'S'").repeated(days.size())),
                                   {{"C", Contract}, {"F", filial}, {"H", hora}});
}

QString TInstallation::AddArchive(const QString& name, qsizetype size)
{
    QBuffer backup;
    backup.setData(RandomBytes(size));
    backup.open(QIODevice::ReadOnly);
    T7zOutArchive archive;
    archive.AddStreamItem(backup, "LOJA.FBK");
    archive.SetCompressionLevel(0);
    archive.SaveArchiveToFile(Backups.Path(name));
    return Backups.Path(name);
}

void TInstallation::Break(const QString& statement)
{
    Home.Column("CREATE TRIGGER BROKEN BEFORE " + statement + " BEGIN SELECT RAISE(ABORT, 'disk I/O error'); END");
}

void TInstallation::Mend()
{
    Home.Column("DROP TRIGGER BROKEN");
}

QStringList TInstallation::States()
{
    return Home.Column("SELECT SINCRONIZADO || DIVIDIDO FROM ARQUIVO ORDER BY CODIGO");
}

QList<AzureTorvaleBackup> TInstallation::Reports() const
{
    QList<AzureTorvaleBackup> reports;
    for (const TCentralCall& call : Central.Calls("SetTorvaleBackup"))
        reports.append(call.Parameter<AzureTorvaleBackup>("backup"));
    return reports;
}

QStringList TInstallation::ReportedErrors() const
{
    QStringList logs;
    for (const AzureTorvaleBackup& report : Reports())
        if (report.validacao == 1)
            logs.append(report.log.value());
    return logs;
}
