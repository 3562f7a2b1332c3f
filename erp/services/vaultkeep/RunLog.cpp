#include "erp/services/vaultkeep/RunLog.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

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

QJsonObject ToJson(const std::pair<const TChaveEstacao, TRunLog>& entry)
{
    const auto& [station, log] = entry;
    return {{"contrato", station.Contrato},     {"filial", station.Filial},
            {"plataforma", station.Plataforma}, {"lines", QJsonArray::fromStringList(log.Lines)},
            {"arrived", log.TransmitirAzure},   {"error", log.ErroValidacao},
            {"size", log.TamanhoArquivo}};
}

std::pair<TChaveEstacao, TRunLog> FromJson(const QJsonObject& entry)
{
    return {{entry["contrato"].toString(), entry["filial"].toInt(), entry["plataforma"].toInt()},
            {.Lines = entry["lines"].toVariant().toStringList(),
             .TransmitirAzure = entry["arrived"].toBool(),
             .ErroValidacao = entry["error"].toBool(),
             .TamanhoArquivo = entry["size"].toInteger()}};
}

} // namespace

void TRunLogs::KeepIn(const QString& fileName, TFailureEvent onFailure)
{
    const std::lock_guard lock(FMutex);
    if (!FFileName.isEmpty())
        return;
    FFileName = fileName;
    FOnFailure = std::move(onFailure);
    try {
        if (QFile::exists(FFileName))
            Load();
    } catch (const Exception& failure) {
        FOnFailure(failure.Message());
    }
}

void TRunLogs::Add(const TChaveEstacao& station, const TRunLog& news)
{
    const std::lock_guard lock(FMutex);
    Append(FLogs[station], news);
    Save();
}

TRunLog TRunLogs::Peek(const TChaveEstacao& station)
{
    const std::lock_guard lock(FMutex);
    return FLogs[station];
}

void TRunLogs::Deliver(const TChaveEstacao& station, const std::function<void(const TRunLog&)>& send)
{
    std::unique_lock lock(FMutex);
    // The other thread has taken the failure along. An empty report behind it would say that all is well.
    if (!FLogs[station].IsWorthReporting())
        return;
    const auto taken = FOnTheirWay.emplace(FOnTheirWay.end(), station, std::exchange(FLogs[station], {}));
    lock.unlock();
    try {
        send(taken->second);
    } catch (...) {
        lock.lock();
        Append(taken->second, FLogs[station]);
        FLogs[station] = std::move(taken->second);
        FOnTheirWay.erase(taken);
        throw;
    }
    lock.lock();
    FOnTheirWay.erase(taken);
    Save();
}

void TRunLogs::Load()
{
    const QJsonDocument document = QJsonDocument::fromJson(ReadFileBytes(FFileName));
    if (!document.isArray())
        throw EStreamError(Format("\"%s\" is damaged: the reports that waited in it are lost", FFileName));
    for (const QJsonValue& entry : document.array()) {
        const auto [station, log] = FromJson(entry.toObject());
        Append(FLogs[station], log);
    }
}

void TRunLogs::Save() const
{
    if (FFileName.isEmpty())
        return;
    QJsonArray entries;
    std::transform(FOnTheirWay.begin(), FOnTheirWay.end(), std::back_inserter(entries), ToJson);
    std::transform(FLogs.begin(), FLogs.end(), std::back_inserter(entries), ToJson);
    try {
        WriteFileBytes(FFileName, QJsonDocument(entries).toJson(), PrivateToGroup);
    } catch (const Exception& failure) {
        FOnFailure(failure.Message());
    }
}
