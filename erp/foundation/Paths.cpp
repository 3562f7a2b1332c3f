#include "erp/foundation/Paths.h"

#include "platform/rtl/Text.h"

#include <QDir>

QString NativePath(QString path)
{
    return path.replace('\\', '/');
}

QString JoinPath(const QString& folder, const QString& name)
{
    const QString start = NativePath(folder);
    return (start.endsWith('/') ? start : start + '/') + NativePath(name);
}

QString ExtractFileName(const QString& path)
{
    return path.sliced(ExtractFilePath(path).size());
}

QString ExtractFilePath(const QString& path)
{
    const QString native = NativePath(path);
    return native.first(native.lastIndexOf('/') + 1);
}

std::optional<QString> FindFileIgnoringCase(const QString& path)
{
    const QFileInfo exact(NativePath(path));
    if (exact.isFile())
        return exact.filePath();
    QStringList names = exact.dir().entryList(QDir::Files, QDir::NoSort);
    names.removeIf([wanted = exact.fileName()](const QString& name) { return !SameText(name, wanted); });
    return names.size() == 1 ? std::optional(ExtractFilePath(path) + names.first()) : std::nullopt;
}

QString LocateFile(const QString& path)
{
    return FindFileIgnoringCase(path).value_or(NativePath(path));
}
