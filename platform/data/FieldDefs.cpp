#include "platform/data/FieldDefs.h"

#include "platform/data/Fields.h"
#include "platform/rtl/Text.h"

TFieldDef& TFieldDefs::operator[](int index) const
{
    CheckIndex(index, GetCount());
    return *FItems[index];
}

TFieldDef* TFieldDefs::Find(const QString& name) const
{
    const auto found = std::ranges::find_if(FItems, [&](const auto& def) { return SameText(def->Name, name); });
    return found == FItems.end() ? nullptr : found->get();
}

TFieldDef& TFieldDefs::Add(const QString& name, TFieldType dataType, int size, TFieldAttributes attributes)
{
    TFieldDef& def = *FItems.emplace_back(CreateItem());
    def.Name = name;
    def.DataType = dataType;
    def.Size = size;
    def.Attributes = attributes;
    return def;
}

void TFieldDefs::AddFrom(const TFields& fields)
{
    for (const TField* field : fields) {
        TFieldDef& def = Add(field->GetFieldName(), field->GetDataType(), field->GetSize());
        def.Precision = field->GetPrecision();
        def.SetRequired(field->GetRequired());
    }
}
