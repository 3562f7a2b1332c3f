#include "platform/data/FieldType.h"

#include "platform/rtl/Rtti.h"

QString FieldTypeName(TFieldType type)
{
    return EnumName(QMetaType::fromType<TFieldType>(), type);
}
