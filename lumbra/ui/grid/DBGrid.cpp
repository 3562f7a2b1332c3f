#include "lumbra/ui/grid/DBGrid.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/grid/DataController.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "lumbra/ui/grid/clipboard/RowClipboard.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QKeyEvent>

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

} // namespace

void TZentDBGrid::CopySelection(const QString& privateFormat)
{
    TZentGridDBDataController& data = GetDataController();
    TDataSet* dataSet = data.GetOpenDataSet();
    if (!dataSet)
        return;
    const TGridSelection marked = GetView().GetSelection();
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
    const std::unique_ptr<TImportedRows> rows = ReadRowsFromClipboard();
    if (!rows)
        return;

    QStringList sourceFields = FieldNamesOf(rows->GetDataSet());
    QStringList destFields = FieldNamesOf(*target);
    if (mapping == TFieldMapping::Ask && OnMapFields) {
        OnMapFields(this, &rows->GetDataSet(), target, sourceFields, destFields,
                    Localize("Please review the field mapping for the Paste operation:"));
    } else {
        sourceFields.removeIf([&](const QString& name) { return !target->FindField(name); });
        destFields = sourceFields;
    }
    if (!target)
        return;
    const TWaitCursor waitCursor;
    TWriteProgress progress(*target, Localize("Pasting..."), rows->GetRowCount());
    rows->BeforeRow = {&progress, &TWriteProgress::NextRow};
    rows->InsertInto(*target, sourceFields, destFields);
}

bool TZentDBGrid::HandleKey(const QKeyEvent& key)
{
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
