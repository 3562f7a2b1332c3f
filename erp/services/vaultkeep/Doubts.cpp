#include "erp/services/vaultkeep/Doubts.h"

#include "erp/foundation/config/Arquivo.h"
#include "platform/rtl/Streams.h"

#include <QFile>

namespace {

QString FileOfDoubt(const QString& archive)
{
    return NomeArmazenado(archive) + ".WARNING";
}

} // namespace

void RecordDoubt(const QString& archive, const QString& doubt)
{
    WriteFileBytes(FileOfDoubt(archive), doubt.toUtf8(), PrivateToGroup);
}

std::optional<QString> DoubtAbout(const QString& archive)
{
    const QString file = FileOfDoubt(archive);
    return QFile::exists(file) ? std::optional(QString::fromUtf8(ReadFileBytes(file))) : std::nullopt;
}

void ForgetDoubt(const QString& archive)
{
    QFile::remove(FileOfDoubt(archive));
}
