#include "lumbra/dataio/rows/SetCells.h"

#include "lumbra/formats/TextValues.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/shell/common/TypedValues.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/grid/FieldsToWrite.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "platform/rtl/Localize.h"

void SetSelectedCellsValue(TZentDBGrid& grid, const QVariant& value)
{
    auto* rows = CheckedCast<TDLSQLDataSet>(grid.GetDataSet());
    if (!rows || !rows->GetActive())
        return;
    const TWaitCursor waitCursor;
    rows->CheckBrowseMode();
    const QList<TShownRow> selected = grid.GetShownSelection();
    const QList<TField*> fields = GetFieldsToWrite(grid);
    if (selected.isEmpty() || fields.isEmpty())
        return;

    const QString text = value.toString();
    const std::optional<QVariant> literal = VarIsNull(value) ? std::optional(QVariant()) : TryReadLiteral(text);
    TWriteProgress progress(*rows, Localize("Updating..."), selected.size());
    const TControlsDisabled disabled(*rows);
    rows->RunInSavepoint([&] {
        // Before the first is written: a trigger may then change the others.
        for (const TShownRow& row : selected) {
            progress.CheckStopped();
            rows->CheckUnchanged(row, fields);
        }
        for (const TShownRow& row : selected) {
            progress.NextRow();
            rows->GotoBookmark(row.Bookmark);
            rows->Edit();
            for (TField* field : fields) {
                // A blob that would have to be fetched has no say in what replaces it.
                const QVariant former = rows->HasFullData(*field) ? rows->GetActualValue(*field) : QVariant();
                CheckTypedNumber(*field, text, TFormatSettings::OfUser(), former);
                if (literal) {
                    CheckDigits(*field, *literal);
                    rows->SetActualValue(*field, *literal);
                } else {
                    AssignText(*field, text, TFormatSettings::OfUser(), former);
                }
            }
            rows->Post();
        }
    });
}
