#pragma once

#include "erp/foundation/config/Estacao.h"

#include <list>
#include <map>
#include <mutex>

/// What has happened to one station's backups since its last report.
struct TRunLog {
    QStringList Lines = {};
    /// An archive has arrived where it belongs.
    bool TransmitirAzure = false;
    bool ErroValidacao = false;
    /// Of the archive that was taken up last; 0 for none.
    qint64 TamanhoArquivo = 0;

    bool IsWorthReporting() const { return TransmitirAzure || ErroValidacao; }
};

/// The run logs of all stations. Both threads add to them and report from them. They are kept in a file until the
/// central service has confirmed them, so a restart may repeat a report but loses none.
class TRunLogs {
public:
    using TFailureEvent = std::function<void(const QString& message)>;

    /// Takes up what the file holds, and keeps it up to date. Only the first call counts. A file that cannot be read
    /// or written goes to `onFailure` and stops nothing: a full disk is just what must still be reported.
    void KeepIn(const QString& fileName, TFailureEvent onFailure);

    void Add(const TChaveEstacao& station, const TRunLog& news);
    TRunLog Peek(const TChaveEstacao& station);
    /// Takes the log out for `send`, so that the other thread cannot send the same lines. When that raises, the log
    /// goes back in front of what was added meanwhile.
    void Deliver(const TChaveEstacao& station, const std::function<void(const TRunLog&)>& send);

private:
    void Load();
    void Save() const;

    std::mutex FMutex;
    std::map<TChaveEstacao, TRunLog> FLogs;
    std::list<std::pair<const TChaveEstacao, TRunLog>> FOnTheirWay;
    QString FFileName;
    TFailureEvent FOnFailure;
};
