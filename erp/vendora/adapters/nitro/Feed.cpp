#include "erp/vendora/adapters/nitro/Feed.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

namespace Nitro {
namespace {

QString FileName(const TShopSession& session, const QString& name)
{
    const QString contrato = session.Row.Estacao.Contrato.toUtf8().toPercentEncoding();
    return session.Row.Frame.GetSettings().GetHome() +
           Format("%s_%s_%d_%d.txt", name, contrato, session.Settings.Filial, session.Settings.ID);
}

} // namespace

TNumberedFeed::TNumberedFeed(TShopSession& session, const QString& name, qint64 highest)
    : FSession(session), FFileName(FileName(session, name))
{
    // An unreadable content counts as 0, which asks for everything again.
    if (QFile::exists(FFileName))
        FKept = ReadFileBytes(FFileName).trimmed().toLongLong();
    FAfter = std::min(highest, FKept.value_or(highest));
}

void TNumberedFeed::Keep(std::optional<qint64> number)
{
    if (number == FKept)
        return;
    if (number)
        WriteFileBytes(FFileName, QByteArray::number(*number));
    else if (QFile file(FFileName); !file.remove())
        throw EStreamError("Cannot remove " + FFileName + ": " + file.errorString());
    FKept = number;
}

} // namespace Nitro
