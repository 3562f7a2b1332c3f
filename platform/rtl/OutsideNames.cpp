#include "platform/rtl/OutsideNames.h"

#include <QStringList>

std::optional<QString> ConfinedPath(const QString& name)
{
    const QString path = QString(name).replace('\\', '/');
    const bool namesDrive = path.size() >= 2 && path[0].isLetter() && path[1] == ':';
    if (path.startsWith('/') || namesDrive || path.contains(QChar::Null))
        return std::nullopt;

    QStringList parts = path.split('/', Qt::SkipEmptyParts);
    parts.removeAll(".");
    if (parts.isEmpty() || parts.contains(".."))
        return std::nullopt;
    return parts.join('/');
}

bool IsPlainFileName(const QString& name)
{
    return !name.contains('/') && ConfinedPath(name) == name;
}
