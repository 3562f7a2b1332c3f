#pragma once

#include "erp/foundation/cloud/Azure.h"
#include "erp/foundation/frame/ServiceThread.h"
#include "erp/foundation/webservice/CentralService.h"
#include "erp/services/vaultkeep/RunLog.h"

#include <QMap>

/// What the steps of one thread work with: the configuration database, the two logs, the clock, and that thread's own
/// clients of the storage and the central service. Only that thread may call it.
class TStepContext {
public:
    TStepContext(TServiceThread& thread, TRunLogs& runLogs);

    TServiceThread& Thread;
    TFrmDM& DM;
    TRunLogs& RunLogs;
    std::function<QDateTime()> Now = [] { return QDateTime::currentDateTime(); };
    /// When each station's schedule last asked for a backup.
    QMap<TChaveEstacao, QDateTime> BackupAskedAt;

    const TSettings& Settings() const { return Thread.GetFrame().GetSettings(); }
    /// Set to the station's account, container and folder.
    TAzure& StorageOf(const TModelEstacao& estacao);
    /// The blobs in the station's folder whose file names begin with `prefix`.
    TCloudListing ListBlobs(const TModelEstacao& estacao, const QString& prefix);
    /// An entry of the most recent listing. Raises ENetError.
    void DeleteBlob(const TCloudFile& blob);

    std::chrono::seconds AgeOf(const QDateTime& moment) const { return std::chrono::seconds(moment.secsTo(Now())); }
    /// Since the file was last written.
    std::chrono::seconds AgeOfFile(const QString& path) const;

    /// Into the program's log.
    void Log(const QString& line) const { Thread.Log(line); }
    /// Into the station's next report.
    void Note(const TModelEstacao& estacao, const QString& line) const;
    void LogAndNote(const TModelEstacao& estacao, const QString& line) const;
    /// Makes a report due, with the error flag.
    void NoteError(const TModelEstacao& estacao, const QString& message) const;
    /// Logs it, and sends that report at once.
    void ReportError(const TModelEstacao& estacao, const QString& message);
    /// Sends the station's run log to the central service. When that fails, the lines wait for the next report.
    void EstacaoEnvioLog(const TModelEstacao& estacao);

    /// Puts a new archive on its way, as that station's.
    void RegisterArchive(const TModelEstacao& estacao, const QString& path) const;
    /// True when a readable folder no longer holds the file, which is reported. Should it return, it counts as new.
    bool GiveUpIfGone(const TModelArquivo& arquivo);

    /// The beginning of every tick: false when the program's row forbids work.
    bool BeginTick(const QString& timer) const;
    /// A failure is logged, and the next station follows.
    void ForEachActiveStation(const std::function<void(const TModelEstacao&)>& work) const;
    /// The message of the work's failure, which is logged; nothing when it succeeded. Work that is cut short because
    /// the service stops has not failed: that raises EAbort, and the next start takes it up again.
    std::optional<QString> FailureOf(const std::function<void()>& work) const;
    /// For the progress callbacks of long work.
    void AbortIfStopping() const;

private:
    TTransferOptions Interruptible(TTransferOptions options) const;

    std::unique_ptr<servicowebSoap> FWebService;
    TAzure FAzure;
};

/// A failed write to the configuration database is only logged, and answers false. This raises for it, where going on
/// would lose a backup.
void RequireStored(bool stored, const QString& what);

/// Whether the file's folder no longer holds it. One that cannot be read to its end says nothing about the file.
bool IsGone(const QString& path);

/// As the log has always written truth values.
inline const char* TrueOrFalse(bool value)
{
    return value ? "True" : "False";
}

inline qint64 WholeDays(std::chrono::seconds time)
{
    return std::chrono::duration_cast<std::chrono::days>(time).count();
}
