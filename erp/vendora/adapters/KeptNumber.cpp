#include "erp/vendora/adapters/KeptNumber.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Streams.h"

namespace {

QString FileName(const TShopSession& session, const QString& name)
{
    const TModelEstacao& estacao = session.Row.Estacao;
    const QString contrato = estacao.Contrato.toUtf8().toPercentEncoding();
    return session.Row.Frame.GetSettings().GetHome() +
           Format("%s_%s_%d_%d.txt", name, contrato, estacao.Filial, session.Settings.ID);
}

} // namespace

TKeptNumber::TKeptNumber(const TShopSession& session, const QString& name) : FFileName(FileName(session, name))
{
    if (QFile::exists(FFileName))
        FNumber = ReadFileBytes(FFileName).trimmed().toLongLong();
}

void TKeptNumber::Keep(std::optional<qint64> number)
{
    if (number == FNumber)
        return;
    if (number)
        WriteFileBytes(FFileName, QByteArray::number(*number));
    else if (QFile file(FFileName); !file.remove())
        throw EStreamError("Cannot remove " + FFileName + ": " + file.errorString());
    FNumber = number;
}
