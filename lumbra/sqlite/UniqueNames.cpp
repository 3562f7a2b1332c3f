#include "lumbra/sqlite/UniqueNames.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QSet>

QStringList UniqueNames(const QStringList& names)
{
    QStringList unique;
    QSet<QString> taken = {QString()};
    for (const QString& name : names) {
        QString candidate = name;
        for (int number = 1; taken.contains(LowerCase(candidate)); ++number)
            candidate = Format("%s_%d", name, number);
        taken.insert(LowerCase(candidate));
        unique.append(candidate);
    }
    return unique;
}
