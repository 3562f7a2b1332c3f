#include "lumbra/sqlite/UniqueNames.h"

#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"

#include <QHash>
#include <QSet>

QStringList UniqueNames(const QStringList& names)
{
    QStringList unique;
    QSet<QString> taken = {QString()};
    QHash<QString, int> lastNumbers;
    for (const QString& name : names) {
        QString candidate = name;
        int& number = lastNumbers[LowerCase(name)];
        while (taken.contains(LowerCase(candidate)))
            candidate = Format("%s_%d", name, ++number);
        taken.insert(LowerCase(candidate));
        unique.append(candidate);
    }
    return unique;
}
