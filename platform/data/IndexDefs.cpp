#include "platform/data/IndexDefs.h"

#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

QStringList TIndexDefs::GetItemNames() const
{
    QStringList names;
    for (const TIndexDef& def : FItems)
        names.append(def.Name);
    return names;
}

const TIndexDef* TIndexDefs::Find(const QString& name) const
{
    for (const TIndexDef& def : FItems)
        if (SameText(def.Name, name))
            return &def;
    return nullptr;
}

const TIndexDef& TIndexDefs::IndexByName(const QString& name) const
{
    if (const TIndexDef* def = Find(name))
        return *def;
    throw EDatabaseError(Localize("Index '%s' not found", name));
}
