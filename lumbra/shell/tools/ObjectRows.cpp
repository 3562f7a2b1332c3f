#include "lumbra/shell/tools/ObjectRows.h"

#include "platform/rtl/Localize.h"

TColumnsViewModel::TColumnsViewModel(TClass sourceClass,
                                     std::initializer_list<std::pair<const char*, const char*>> columns)
    : TObjectViewModel(sourceClass)
{
    for (const auto& [name, title] : columns)
        Add(name, {}, {{"ColumnTitle", Localize(title)}});
}

void ShowObjectRows(TDLObjectDataSet& dataSet, TZentObjectListBase& items)
{
    dataSet.Close();
    dataSet.SetItems(&items);
    dataSet.ApplyColumnAttributes();
    dataSet.Open();
}
