#include "erp/tools/setwell/backups/MongoRestore.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Format.h"
#include "platform/system/SystemError.h"

#include <QDirIterator>
#include <QProcess>
#include <QRegularExpression>
#include <QStandardPaths>

namespace {

const QString Tool = "mongorestore";

struct TDump {
    QString Folder;
    bool Gzip = false;
};

/// Given a folder above the dump, the tool would restore nothing and call that a success.
TDump FindDump(const QString& top)
{
    TDump dump;
    for (QDirIterator files(QDir(top).absolutePath(), {"*.bson", "*.bson.gz"}, QDir::Files,
                            QDirIterator::Subdirectories);
         files.hasNext();) {
        const QFileInfo file = files.nextFileInfo();
        if (!dump.Folder.isEmpty() && dump.Folder != file.path())
            throw EStreamError(Format("Há mais de um backup em %s: %s e %s", top, dump.Folder, file.path()));
        dump.Folder = file.path();
        dump.Gzip |= file.suffix() == "gz";
    }
    if (dump.Folder.isEmpty())
        throw EStreamError("Nenhum arquivo .bson ou .bson.gz foi encontrado em " + top);
    return dump;
}

qint64 FailedDocuments(const QString& line)
{
    static const QRegularExpression summary(
        R"(\d+ document\(s\) restored successfully\. (\d+) document\(s\) failed to restore\.)");
    return summary.match(line).captured(1).toLongLong();
}

} // namespace

QString FindMongoTools()
{
    return ExtractFilePath(QStandardPaths::findExecutable(Tool));
}

void TMongoRestore::Run(const std::function<void(const QString& line)>& onLine) const
{
    const TDump dump = FindDump(BackupFolder);
    QStringList arguments = {"--db=" + Database};
    if (Gzip.value_or(dump.Gzip))
        arguments << "--gzip";

    QProcess process;
    process.setProcessChannelMode(QProcess::MergedChannels);
    process.setStandardInputFile(QProcess::nullDevice());
    process.start(QDir(ToolsFolder).absoluteFilePath(Tool), arguments << dump.Folder);
    if (!process.waitForStarted(-1))
        throw ESystemError(Format("Não foi possível iniciar %s: %s", process.program(), process.errorString()));

    qint64 failed = 0;
    for (bool running = true; running;) {
        running =
            process.waitForReadyRead(-1) || (process.state() != QProcess::NotRunning && !process.waitForFinished(-1));
        while (process.canReadLine() || (!running && process.bytesAvailable() > 0)) {
            const QString line = QString::fromUtf8(process.readLine()).trimmed();
            failed += FailedDocuments(line);
            onLine(line);
        }
    }
    if (process.exitStatus() != QProcess::NormalExit)
        throw ESystemError(Tool + " foi interrompido.");
    if (process.exitCode() != 0)
        throw ESystemError(Format("%s terminou com o código %d.", Tool, process.exitCode()));
    if (failed > 0)
        throw ESystemError(Format("%s não restaurou %d documento(s).", Tool, failed));
}
