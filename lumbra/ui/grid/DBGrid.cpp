#include "lumbra/ui/grid/DBGrid.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/forms/MessageDlg.h"
#include "lumbra/ui/grid/DataController.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "lumbra/ui/grid/clipboard/RowClipboard.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QKeyEvent>
#include <QScopeGuard>

#include <map>

namespace {

using TRecordsByRow = std::map<int, std::unique_ptr<TRecordBuffer>>;

TRecordsByRow CloneRecordsOnShow(const TZentGridDBDataController& data, const TGridSelection& selection)
{
    TRecordsByRow records;
    const auto clone = [&](int row) {
        if (const TRecordBuffer* record = selection.ContainsRow(row) ? data.Model.GetRecord(row) : nullptr)
            records[row] = record->Clone();
    };
    clone(data.View.GetCurrentRow());
    const TGridRange rows = data.View.GetRowsOnShow();
    for (int row = rows.First; row <= rows.Last; ++row)
        clone(row);
    return records;
}

/// What is to be copied, whatever another program has moved meanwhile.
struct TSelectedRows {
    TGridSelection Selection;
    /// These are copied as they show.
    TRecordsByRow OnShow;
    /// All selected rows, or none. Those out of view are found by their keys.
    QList<TShownRow> Remembered;
};

void WalkRemembered(TDataSet& dataSet, const TSelectedRows& rows, const TRecordVisitor& visit)
{
    const QList<int> numbers = rows.Selection.ListRows(std::numeric_limits<int>::max());
    Assert(numbers.size() == rows.Remembered.size(), "Other rows are remembered than are selected");
    for (qsizetype at = 0; at < numbers.size(); ++at) {
        if (const auto shown = rows.OnShow.find(numbers[at]); shown != rows.OnShow.end())
            visit(*shown->second);
        else if (const std::optional<qint64> index = dataSet.IndexOf(rows.Remembered[at].Bookmark))
            ForEachRecord(dataSet, visit, *index, 1);
    }
}

void WalkSelection(TDataSet& dataSet, const TSelectedRows& selected, const TRecordVisitor& visit)
{
    if (!selected.Remembered.isEmpty())
        return WalkRemembered(dataSet, selected, visit);
    for (const TGridRange rows : selected.Selection.GetRows()) {
        int next = rows.First;
        auto shown = selected.OnShow.lower_bound(next);
        for (; shown != selected.OnShow.end() && shown->first <= rows.Last; ++shown) {
            ForEachRecord(dataSet, visit, next, shown->first - next);
            visit(*shown->second);
            next = shown->first + 1;
        }
        ForEachRecord(dataSet, visit, next, rows.Last + 1 - next);
    }
}

QStringList FieldNamesOf(const TDataSet& dataSet)
{
    QStringList names;
    for (const TField* field : dataSet.GetFields())
        names.append(field->GetFieldName());
    return names;
}

/// A typed one is refused until it is clear. Nobody wants to write a whole list anew.
void AskAboutOpenNumbers(TImportedRows& rows, const std::optional<TOpenNumber>& open)
{
    if (!open)
        return;
    const TModalResult answer = ShowMessageDlg(Localize("In this list, %s may mean %s or %s. Does it mean %s?",
                                                        open->Text, open->Thousands, open->Fraction, open->Thousands),
                                               mtConfirmation, mbYes | mbNo | mbCancel);
    if (answer == mrCancel)
        throw EAbort();
    if (answer == mrYes)
        rows.TakePointForThousands();
}

} // namespace

void TZentDBGrid::CopySelection(const QString& privateFormat)
{
    TZentGridDBDataController& data = GetDataController();
    TDataSet* dataSet = data.GetOpenDataSet();
    if (!dataSet)
        return;
    const TGridSelection marked = GetView().GetSelection();
    if (marked.IsEmpty())
        dataSet->CheckRowIsChosen();
    const TGridSelection selection = GetView().GetSelectionOrCurrent();
    const QList<TField*> fields = GetSelectedFields();
    if (selection.IsAll())
        dataSet->CheckBrowseMode();
    const TSelectedRows selected{selection, selection.IsAll() ? TRecordsByRow() : CloneRecordsOnShow(data, selection),
                                 data.GetRememberedSelection()};
    const auto walk = [&](const TRecordVisitor& visit) { WalkSelection(*dataSet, selected, visit); };

    const int currentRow = GetView().GetCurrentRow();
    const bool wasEditing = dataSet->IsEditing();
    const TDataSetRows rows(*dataSet, fields.isEmpty() ? ExportedFields(*dataSet) : fields, walk);
    const auto copy = [&] { CopyRowsToClipboard(rows, privateFormat); };
    // Fetching a blob would post the edit, and a write must not be stopped.
    wasEditing ? copy() : RunLongWork(copy);
    // Fetching blobs moves the cursor there and back, which costs the selection.
    if (!wasEditing && GetView().GetCurrentRow() == currentRow)
        GetView().SetSelection(marked);
}

void TZentDBGrid::PasteData(const QString& privateFormat, TFieldMapping mapping)
{
    const QPointer<TDataSet> target = GetDataController().GetWritableDataSet();
    if (!target || (!privateFormat.isEmpty() && !ClipboardHasFormat(privateFormat)))
        return;
    if (const QString value = ReadValueFromClipboard(); !value.isEmpty())
        return TypeText(value);
    const std::unique_ptr<TImportedRows> rows = ReadRowsFromClipboard(*target);
    if (!rows)
        return;
    const bool asks = mapping == TFieldMapping::Ask && OnMapFields;
    if (asks && rows->IsOneValue() && (rows->IsText() || !GetSelectedFields().isEmpty()))
        return PasteCell(*rows);

    QStringList sourceFields = FieldNamesOf(rows->GetDataSet());
    QStringList destFields = FieldNamesOf(*target);
    if (asks) {
        rows->HideTakenNumbers(*target);
        OnMapFields(this, &rows->GetDataSet(), target, sourceFields, destFields,
                    Localize("Rows to be added: %d", rows->GetRowCount()) + u'\n' +
                        Localize("Please review the field mapping for the Paste operation:"));
    } else {
        sourceFields.removeIf([&](const QString& name) { return !target->FindField(name); });
        destFields = sourceFields;
    }
    if (target)
        AskAboutOpenNumbers(*rows, rows->FindOpenNumber(*target, sourceFields, destFields));
    if (!target || sourceFields.isEmpty())
        return;
    const TWaitCursor waitCursor;
    TWriteProgress progress(*target, Localize("Pasting..."), rows->GetRowCount());
    rows->BeforeRow = {&progress, &TWriteProgress::NextRow};
    // Otherwise what is typed instead of the refused rows would replace the last record.
    const TInsertion open = IsInEmptyRow(*target) ? GetInsertion(*target) : nullptr;
    auto openNewRow = qScopeGuard([&] {
        if (target && open && target->GetState() == dsBrowse)
            Guard([&] { (target.data()->*open)(); });
    });
    rows->InsertInto(*target, sourceFields, destFields);
    openNewRow.dismiss();
    // Not seeing them, one would take them for lost, and paste them again.
    if (const auto* filtered = qobject_cast<TDLDataSet*>(target.get());
        filtered && filtered->GetFiltered() && !filtered->GetFilter().isEmpty())
        ShowMessageDlg(
            Localize("Rows added: %d. Those that don't match the filter are not on show.", rows->GetRowCount()),
            mtInformation);
}

/// As it was copied: the cell's editor would change a text of several lines, and knows neither bytes nor Null. The row
/// stays open, so that Esc takes the value back.
void TZentDBGrid::PasteCell(TImportedRows& rows)
{
    TZentGridDBDataController& data = GetDataController();
    if (GetView().RowCount() == 0)
        data.BeginRow(0);
    const TGridColumn* column = data.FindColumn(GetView().GetCurrentColumn());
    if (!column || column->Properties.ReadOnly || column->Field->GetReadOnly() ||
        column->Field->GetFieldKind() != fkData)
        return;
    data.CheckIsNoRowNumber();
    if (data.Edit())
        rows.WriteCell(*column->Field);
}

bool TZentDBGrid::HandleKey(const QKeyEvent& key)
{
    // Otherwise the next paste would bring what was copied before.
    if (key.matches(QKeySequence::Cut))
        throw EDatabaseError(Localize("Nothing can be cut here: copy it with Ctrl+C, and Backspace empties a cell."));
    if (!key.matches(QKeySequence::Copy))
        return TZentDBGridDX::HandleKey(key);
    CopySelection();
    return true;
}

void TZentDBGrid::resizeEvent(QResizeEvent* event)
{
    TZentDBGridDX::resizeEvent(event);
    Guard([this] { OnResize(this); });
}
