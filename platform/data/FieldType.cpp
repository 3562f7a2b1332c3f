#include "platform/data/FieldType.h"

#include <QMetaEnum>

QString FieldTypeName(TFieldType type)
{
    return QString::fromLatin1(QMetaEnum::fromType<TFieldType>().valueToKey(type));
}
