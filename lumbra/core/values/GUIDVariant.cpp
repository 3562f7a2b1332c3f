#include "lumbra/core/values/GUIDVariant.h"

#include "lumbra/core/values/DataCompare.h"
#include "lumbra/core/values/DataConversion.h"
#include "platform/rtl/Format.h"
#include "platform/rtl/Text.h"
#include "platform/rtl/Variants.h"

QString GUIDToString(const QUuid& value)
{
    return value.toString(QUuid::WithBraces).toUpper();
}

std::optional<QUuid> TryStringToGUID(QStringView text)
{
    // QUuid forgives trailing text and answers every failure with the zero GUID, which is a valid one.
    const QUuid value = QUuid::fromString(text);
    return SameText(text, QStringView(value.toString(QUuid::WithBraces))) ? std::optional(value) : std::nullopt;
}

QUuid StringToGUID(QStringView text)
{
    if (const auto value = TryStringToGUID(text))
        return *value;
    throw EConvertError(Format("'%s' is not a valid GUID value", text));
}

bool VarIsGUID(const QVariant& value)
{
    return value.typeId() == QMetaType::QUuid;
}

QUuid VarToGUID(const QVariant& value)
{
    return VarIsGUID(value) ? value.toUuid() : StringToGUID(VarToStr(value));
}

int CompareGUIDVariants(const QVariant& left, const QVariant& right)
{
    if (!VarIsGUID(left) || !VarIsGUID(right))
        throw EVariantError("Invalid variant operation");
    return CompareBytes(GUIDToBytes(left.toUuid()), GUIDToBytes(right.toUuid()));
}
