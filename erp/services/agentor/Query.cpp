#include "erp/services/agentor/Query.h"

#include "erp/foundation/models/Properties.h"
#include "platform/rtl/Format.h"

QString ForSizes(const QString& pattern)
{
    QStringList items;
    for (int position = 1; position <= SizeCount; ++position)
        items << QString(pattern).replace("##", SizeColumn({}, position));
    return items.join(", ");
}

QString OrEmpty(const QString& columns)
{
    QStringList items;
    // Appending makes a VARCHAR of a CHAR, whose length is not known here.
    for (const QString& column : columns.split(", "))
        items << Format("coalesce(%0:s || '', '') as %0:s", column);
    return items.join(", ");
}

QString DateText(const QString& value, const QString& name)
{
    return AsVarChar(Format("coalesce(cast(cast(%s as date) as varchar(10)), '')", value), 10,
                     name.isEmpty() ? value : name);
}

QString AsVarChar(const QString& value, int length, const QString& name)
{
    return Format("cast(%s as varchar(%d)) as %s", value, length, name);
}
