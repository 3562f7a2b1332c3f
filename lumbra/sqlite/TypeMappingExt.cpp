#include "lumbra/sqlite/TypeMappingExt.h"

#include "platform/rtl/Text.h"

void TDLTypeMappingExt::SetDisplayType(const QString& value)
{
    if (ChangeProperty(FMapping.DataType, NameToFieldType(value), "DataType"))
        NotifyPropertyChanged("DisplayType");
}

void TDLTypeMappingsExt::Sort()
{
    const auto name = [](QObject* item) { return static_cast<TDLTypeMappingExt*>(item)->GetDeclaredType(); };
    Update([&] { Sort([&](QObject* a, QObject* b) { return CompareText(name(a), name(b)) < 0; }); });
}

void TDLTypeMappingsExt::Assign(const TDLTypeMappings& source)
{
    Update([&] {
        Clear();
        for (const TDLTypeMapping& mapping : source.Items())
            Add(std::make_unique<TDLTypeMappingExt>(mapping));
    });
}

void TDLTypeMappingsExt::AssignTo(TDLTypeMappings& target) const
{
    QList<TDLTypeMapping> mappings;
    for (const TDLTypeMappingExt* item : *this)
        mappings.append(item->GetMapping());
    target.SetItems(std::move(mappings));
}
