#include "erp/services/tallyrun/senders/EstornosPendentes.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/PendingFile.h"
#include "platform/rtl/Streams.h"
#include "platform/rtl/Text.h"

#include <QFile>

#include <algorithm>

namespace {

QList<qint64> EachOnce(QList<qint64> guids)
{
    std::sort(guids.begin(), guids.end());
    guids.erase(std::unique(guids.begin(), guids.end()), guids.end());
    return guids;
}

QList<qint64> ReadFile(const QString& fileName)
{
    QList<qint64> guids;
    if (!QFile::exists(fileName))
        return guids;
    for (const QString& word : QString::fromUtf8(ReadFileBytes(fileName)).simplified().split(' ', Qt::SkipEmptyParts)) {
        const std::optional<qint64> guid = TryStrToInt64(word);
        if (!guid)
            throw EConvertError(Format("%s: '%s' não é um Guid.", fileName, word));
        guids << *guid;
    }
    return guids;
}

} // namespace

TEstornosPendentes::TEstornosPendentes(const TStationRun& run)
    : FRun(run), FFileName(run.Frame.GetSettings().GetHome() +
                           Format("EstornosPendentes_%s_%d.txt", QString(run.Contrato.toUtf8().toPercentEncoding()),
                                  run.Plataforma))
{
    run.Memory.Estornos = EachOnce(run.Memory.Estornos + ReadFile(FFileName));
}

void TEstornosPendentes::Set(QList<qint64> guids)
{
    FRun.Memory.Estornos = EachOnce(std::move(guids));
    FRun.Frame.GetLog().Attempt([this] { Save(); }, "Estornos pendentes não gravados: ");
}

void TEstornosPendentes::Save() const
{
    if (Get().isEmpty()) {
        if (QFile file(FFileName); file.exists() && !file.remove())
            throw EStreamError(FFileName + ": " + file.errorString());
        return;
    }
    QByteArray lines;
    for (const qint64 guid : Get())
        lines += QByteArray::number(guid) + '\n';
    WriteFileBytes(FFileName, lines, PrivateToGroup);
    FlushToDisk(FRun.Frame.GetSettings().GetHome());
}
