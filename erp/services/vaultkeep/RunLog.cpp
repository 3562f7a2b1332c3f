#include "erp/services/vaultkeep/RunLog.h"

#include <utility>

namespace {

// Weeks without the central service must not end in a report that is too large for it to accept.
constexpr qsizetype MaxLines = 5000;

void Append(TRunLog& log, const TRunLog& later)
{
    log.Lines += later.Lines;
    // What each tick repeats goes first, so that it does not push out what happened only once.
    if (log.Lines.size() > MaxLines)
        log.Lines.removeDuplicates();
    if (log.Lines.size() > MaxLines)
        log.Lines.remove(0, log.Lines.size() - MaxLines);
    log.TransmitirAzure |= later.TransmitirAzure;
    log.ErroValidacao |= later.ErroValidacao;
    if (later.TamanhoArquivo != 0)
        log.TamanhoArquivo = later.TamanhoArquivo;
}

} // namespace

void TRunLogs::Add(const TChaveEstacao& station, const TRunLog& news)
{
    const std::lock_guard lock(FMutex);
    Append(FLogs[station], news);
}

TRunLog TRunLogs::Peek(const TChaveEstacao& station)
{
    const std::lock_guard lock(FMutex);
    return FLogs[station];
}

TRunLog TRunLogs::Take(const TChaveEstacao& station)
{
    const std::lock_guard lock(FMutex);
    return std::exchange(FLogs[station], {});
}

void TRunLogs::PutBack(const TChaveEstacao& station, TRunLog unsent)
{
    const std::lock_guard lock(FMutex);
    Append(unsent, FLogs[station]);
    FLogs[station] = std::move(unsent);
}
