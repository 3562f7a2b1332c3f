#include "erp/foundation/Paths.h"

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
