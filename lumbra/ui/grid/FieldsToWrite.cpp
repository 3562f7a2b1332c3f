#include "lumbra/ui/grid/FieldsToWrite.h"

#include "lumbra/core/dataset/RecData.h"
#include "lumbra/ui/grid/DBGridDX.h"

QList<TField*> GetFieldsToWrite(const TZentDBGridDX& grid)
{
    QList<TField*> fields = grid.GetSelectedFields();
    if (fields.isEmpty())
        fields.append(grid.GetSelectedField());
    fields.removeIf([](const TField* field) { return !field || TDLRecData::IsRowIndexField(*field); });
    return fields;
}
