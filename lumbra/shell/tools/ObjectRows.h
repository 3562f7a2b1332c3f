#pragma once

// What the tabs that show lists of plain objects have in common.

#include "lumbra/ui/objecteditor/ObjectDataSet.h"

/// The columns of a grid: pairs of a published property and its title in English.
class TColumnsViewModel : public TObjectViewModel {
protected:
    TColumnsViewModel(TClass sourceClass, std::initializer_list<std::pair<const char*, const char*>> columns);
};

/// Opens the dataset anew over the list, with the columns that are registered for its items.
void ShowObjectRows(TDLObjectDataSet& dataSet, TZentObjectListBase& items);
