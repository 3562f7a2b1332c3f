#include "platform/archive/Archive.h"

#include "platform/rtl/OutsideNames.h"

QString CheckedItemPath(const QString& path)
{
    if (const std::optional<QString> confined = ConfinedPath(path))
        return *confined;
    throw EArchiveError(QString("The archive item \"%1\" points outside its folder").arg(path));
}

void RefuseLink(const QString& path)
{
    throw EArchiveError(QString("The archive item \"%1\" is a link or a special file").arg(path));
}
