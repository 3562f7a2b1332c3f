#include "erp/foundation/cloud/BackupParts.h"

#include "erp/foundation/Paths.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/OutsideNames.h"
#include "platform/rtl/PendingFile.h"
#include "platform/rtl/Streams.h"

#include <QDir>
#include <QScopeGuard>

namespace {

constexpr qint64 MaxParts = 65'535;
const QString ManifestPrefix = "FMD_";
const QString ManifestSuffix = ".FMD";

QString PartName(const QString& base, qint64 number)
{
    return Format("%s.%.4d", base, number);
}

QString PlainManifestName(const QString& base)
{
    return base + ".fmd";
}

qint64 CountParts(const QFile& source, qint64 partSize)
{
    if (partSize < 1)
        throw EStreamError(Format("Cannot split \"%s\" into parts of %d bytes", source.fileName(), partSize));
    const qint64 count = std::max<qint64>(source.size() - 1, 0) / partSize + 1;
    if (count > MaxParts)
        throw EStreamError(Format("\"%s\" would need %d parts, more than %d", source.fileName(), count, MaxParts));
    return count;
}

void RefuseOverwriting(const QFile& source, const QStringList& paths)
{
    const QFileInfo original(source);
    for (const QString& path : paths)
        if (path.endsWith(original.fileName()) && QFileInfo(path) == original)
            throw EStreamError(Format("Splitting \"%s\" would overwrite it", source.fileName()));
}

QStringList Split(const QString& fileName, qint64 partSize, const QDir& folder, const QString& manifestName)
{
    QFile source(LocateFile(fileName));
    OpenFile(source, QIODevice::ReadOnly | QIODevice::Unbuffered);
    const qint64 size = source.size();

    QStringList parts;
    QByteArray lines;
    for (qint64 number = 1, count = CountParts(source, partSize); number <= count; ++number) {
        const QString name = PartName(BaseNameOf(fileName), number);
        parts.append(folder.filePath(name));
        lines += name.toUtf8() + "\r\n";
    }
    const QString manifestPath = folder.filePath(manifestName);
    const QStringList written = parts + QStringList(manifestPath);
    RefuseOverwriting(source, written);

    // The manifest of an earlier split must not vouch for a mixture of old and new parts.
    QFile::remove(manifestPath);
    auto cleanUp = qScopeGuard([&] {
        for (const QString& path : written)
            QFile::remove(path);
    });
    for (const QString& path : std::as_const(parts)) {
        QFile part(path);
        OpenFile(part, QIODevice::WriteOnly | QIODevice::Unbuffered);
        CopyFileBytes(source, part, std::min(partSize, size - source.pos()));
    }
    // Only now: waiting for each part in turn would leave the disk idle while the next one is copied.
    for (const QString& path : std::as_const(parts))
        FlushToDisk(path);

    TPendingFile manifest(manifestPath, "manifest");
    manifest.Write(lines);
    manifest.Commit();
    cleanUp.dismiss();
    return written;
}

/// Without a manifest nothing tells of a missing last part, but a gap shows: every number up to the highest is asked
/// for.
QStringList PartsToJoin(const QDir& folder, const QString& base)
{
    for (const QString& name : {ManifestName(base), PlainManifestName(base)})
        if (const QString manifest = LocateFile(folder.filePath(name)); QFile::exists(manifest))
            return ReadManifest(manifest);

    qint64 highest = 1;
    for (const QString& name : folder.entryList(QDir::Files))
        if (const qint64 number = name.section('.', -1).toLongLong(); IsPartName(name, base) && number <= MaxParts)
            highest = std::max(highest, number);
    QStringList names;
    for (qint64 number = 1; number <= highest; ++number)
        names.append(PartName(base, number));
    return names;
}

} // namespace

QString BaseNameOf(const QString& fileName)
{
    return QFileInfo(NativePath(fileName)).completeBaseName();
}

QString ManifestName(const QString& base)
{
    return ManifestPrefix + base + ManifestSuffix;
}

QString BaseOfManifest(const QString& name)
{
    if (!name.startsWith(ManifestPrefix, Qt::CaseInsensitive) || !name.endsWith(ManifestSuffix, Qt::CaseInsensitive))
        return {};
    return name.sliced(ManifestPrefix.size()).chopped(ManifestSuffix.size());
}

bool IsPartName(const QString& name, const QString& base)
{
    if (!name.startsWith(base + '.', Qt::CaseInsensitive))
        return false;
    const QStringView number = QStringView(name).sliced(base.size() + 1);
    return !number.isEmpty() && std::all_of(number.begin(), number.end(), [](QChar c) { return c >= '0' && c <= '9'; });
}

QStringList ReadManifest(const QString& fileName)
{
    const QStringList names = QString::fromUtf8(ReadFileBytes(fileName)).remove('\r').split('\n', Qt::SkipEmptyParts);
    if (names.isEmpty() || !std::all_of(names.begin(), names.end(), IsPlainFileName))
        throw EStreamError(Format("\"%s\" is not a list of parts", fileName));
    return names;
}

QStringList DivideArquivo(const QString& fileName, qint64 sizeofFiles, const QString& pathDestino)
{
    return Split(NativePath(fileName), sizeofFiles, NativePath(pathDestino), ManifestName(BaseNameOf(fileName)));
}

QStringList SplitLocalFile(const QString& fileName, qint64 sizeofFiles)
{
    const QString path = NativePath(fileName);
    return Split(path, sizeofFiles, QFileInfo(path).dir(), PlainManifestName(BaseNameOf(path)));
}

void JuntarArquivos(const QString& firstPart, const QString& target)
{
    const QDir folder = QFileInfo(NativePath(firstPart)).dir();
    const QStringList names = PartsToJoin(folder, BaseNameOf(firstPart));

    TPendingFile joined(NativePath(target), "joining");
    for (const QString& name : names) {
        QFile part(LocateFile(folder.filePath(name)));
        OpenFile(part, QIODevice::ReadOnly | QIODevice::Unbuffered);
        joined.Append(part);
    }
    joined.Commit();
}
