#include "erp/foundation/cloud/BackupArchive.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Format.h"

#include <QFileInfo>
#include <QRegularExpression>

namespace {

constexpr quint32 CompressionLevel = 5;

/// An archive of the same name may be half uploaded: it is never replaced.
QString UnusedArchiveName(const TModelEstacao& estacao)
{
    for (QDateTime moment = QDateTime::currentDateTime();; moment = moment.addSecs(1)) {
        const QString name = estacao.identificarSistema() + moment.toString("_yyyy-MM-dd_HH-mm-ss") + ".ZIP";
        if (const QString path = JoinPath(estacao.DiretorioBKP, name); !QFileInfo::exists(path))
            return path;
    }
}

} // namespace

QString ArquivoFBK(const TModelEstacao& estacao)
{
    return JoinPath(estacao.DiretorioBKP, estacao.identificarSistema() + ".FBK");
}

QString Compactar7Zip(const TModelEstacao& estacao, const T7zProgressHandler& onProgress)
{
    const QString source = LocateFile(ArquivoFBK(estacao));
    if (QFileInfo(source).size() == 0)
        throw EStreamError(Format("The backup \"%s\" is missing or empty", source));

    T7zOutArchive archive;
    archive.AddFileItem(source, ExtractFileName(ArquivoFBK(estacao)));
    archive.SetCompressionLevel(CompressionLevel);
    archive.SetProgressHandler(onProgress);
    QString target = UnusedArchiveName(estacao);
    archive.SaveArchiveToFile(target);
    return target;
}

QString SistemaDoArquivo(const QString& base)
{
    static const QRegularExpression Stamped(R"(\A(.*)_\d{4}-\d\d-\d\d_\d\d-\d\d-\d\d\z)");
    return Stamped.match(base).captured(1);
}

void Descompactar7Zip(const QString& arquivo, const QString& pasta)
{
    T7zInArchive archive;
    archive.OpenArchiveFile(LocateFile(arquivo));
    archive.ExtractToFolder(NativePath(pasta));
}

QString NomeArquivo7Zip(const QString& arquivo, const QString& pasta)
{
    T7zInArchive archive;
    archive.OpenArchiveFile(LocateFile(arquivo));
    for (int index = archive.ItemCount() - 1; index >= 0; --index)
        if (!archive.ItemIsFolder(index))
            return JoinPath(pasta, archive.ItemPath(index));
    return JoinPath(pasta, {});
}
