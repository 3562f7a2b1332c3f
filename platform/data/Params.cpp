#include "platform/data/Params.h"

#include "platform/data/Field.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

namespace {

template <class TItems>
auto* FindByName(TItems& items, const QString& name)
{
    const auto found = std::ranges::find_if(items, [&](const TParam& item) { return SameText(item.GetName(), name); });
    return found == items.end() ? nullptr : &*found;
}

} // namespace

TFieldType FieldTypeOfValue(const QVariant& value)
{
    switch (VarType(value)) {
    case TVarType::Boolean: return ftBoolean;
    case TVarType::Integer: return ftLargeint;
    case TVarType::Currency: return ftCurrency;
    case TVarType::Float: return ftFloat;
    case TVarType::DateTime: return ftDateTime;
    case TVarType::String: return ftWideString;
    case TVarType::Bytes: return ftBlob;
    default: return value.typeId() == QMetaType::QUuid ? ftGuid : ftUnknown;
    }
}

void TParam::SetValue(const QVariant& value)
{
    SetValue(value, VarIsNull(value) ? FDataType : FieldTypeOfValue(value));
}

void TParam::SetValue(const QVariant& value, TFieldType type)
{
    FValue = value;
    FDataType = type;
    FBound = true;
}

void TParam::Clear()
{
    FValue.clear();
    FBound = false;
}

TParam& TParams::operator[](int index)
{
    CheckIndex(index, GetCount());
    return FItems[index];
}

const TParam& TParams::operator[](int index) const
{
    CheckIndex(index, GetCount());
    return FItems[index];
}

TParam* TParams::FindParam(const QString& name)
{
    return FindByName(FItems, name);
}

TParam& TParams::ParamByName(const QString& name)
{
    if (TParam* param = FindParam(name))
        return *param;
    throw EDatabaseError(Localize("Parameter '%s' not found", name));
}

void TParams::AssignValues(const TParams& source)
{
    for (TParam& param : FItems) {
        if (const TParam* namesake = FindByName(source.FItems, param.GetName())) {
            param.SetValue(namesake->GetValue(), namesake->GetDataType());
            param.SetBound(namesake->GetBound());
        }
    }
}
