#pragma once

#include "erp/foundation/config/Estacao.h"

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

/// The run logs of all stations. Both threads add to them and report from them.
class TRunLogs {
public:
    void Add(const TChaveEstacao& station, const TRunLog& news);
    TRunLog Peek(const TChaveEstacao& station);
    /// Takes the log out for a report, so that the other thread cannot send the same lines.
    TRunLog Take(const TChaveEstacao& station);
    /// After a report that failed: in front of what was added meanwhile.
    void PutBack(const TChaveEstacao& station, TRunLog unsent);

private:
    std::mutex FMutex;
    std::map<TChaveEstacao, TRunLog> FLogs;
};
