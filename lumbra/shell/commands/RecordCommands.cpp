#include "lumbra/shell/commands/RecordCommands.h"

#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/sqlite/dataset/Query.h"
#include "lumbra/sqlite/dataset/Table.h"
#include "lumbra/sqlite/dataset/UntouchedRow.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/grid/FieldsToWrite.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "lumbra/ui/objecteditor/dialogs/InputQuery.h"
#include "lumbra/ui/objecteditor/dialogs/SelectFields.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

constexpr qint64 DefaultRandomRecordCount = 100;

/// Quoted and with its schema; empty unless the rows are those of one table.
QString GetDataSetTableName(const TDLSQLDataSet& rows)
{
    if (rows.GetTableInfoRecs().size() != 1)
        return {};
    const TTableInfoRec& table = rows.GetTableInfoRecs().first();
    return QuoteQualifiedName(SchemaOrMain(table.DatabaseName), table.TableName);
}

/// The copy is left for the user to post. A key that is the row id stays empty, so that SQLite gives it the next one.
void CloneRecord(TDLSQLDataSet& rows)
{
    rows.CheckBrowseMode();
    rows.CheckRowIsChosen();
    const TTableShape shape = rows.GetDatabase()->GetTableShape(GetDataSetTableName(rows));
    QList<std::pair<TField*, QVariant>> values;
    for (const TFieldInfoRec& source : rows.GetFieldInfoRecs()) {
        const TTableShape::TColumn* column = shape.FindColumn(source.FieldName);
        TField* field = rows.FindField(source.FinalName);
        if (field && column && !column->Generated && !shape.HoldsRowID(column->Name))
            values.append({field, rows.GetActualValue(*field)});
    }
    rows.AppendKeepingNulls();
    for (const auto& [field, value] : std::as_const(values))
        rows.SetActualValue(*field, value);
}

void PasteRecords(TZentDBGrid& grid)
{
    if (const std::shared_ptr<IMapFields> mapFields = TryGetService<IMapFields>()) {
        grid.OnMapFields = [mapFields](QObject*, TDataSet* source, TDataSet* dest, QStringList& sourceFields,
                                       QStringList& destFields, const QString& prompt) {
            if (!mapFields->DataMapFields(*source, *dest, sourceFields, destFields, prompt))
                throw EAbort();
        };
    }
    grid.PasteData({}, TFieldMapping::Ask);
}

void SetCells(TZentDBGrid& grid, const QVariant& value)
{
    if (const auto* rows = CheckedCast<TDLSQLDataSet>(grid.GetDataSet()); rows && rows->GetActive())
        GetService<ICellValues>()->SetSelectedCellsValue(grid, *rows->GetDatabase(), value);
}

/// Where a value would go: what is selected may be out of sight.
QString ValuePrompt(const TZentDBGrid& grid)
{
    constexpr qsizetype MostNames = 3;
    const QList<TField*> fields = GetFieldsToWrite(grid);
    if (fields.isEmpty())
        throw EDatabaseError(Localize("The numbers of the records can't be changed. Select cells of another column."));
    QStringList names;
    for (const TField* field : fields)
        names.append(QuotedStr(field->GetDisplayLabel(), u'"'));
    const QString columns = names.size() > MostNames ? Localize("%d columns", names.size()) : names.join(", ");
    const qint64 records = grid.GetSelectedCount();
    return records == 1 ? Localize("Enter the value for %s in one record:", columns)
                        : Localize("Enter the value for %s in %d records:", columns, records);
}

QStringList OfferedColumns(TDLSQLDataSet& rows, const ILumbraBaseSettings& settings)
{
    QStringList names;
    if (settings.GetShowRecordNumbers())
        names.append(RowIndexFieldName);
    if (const auto* table = qobject_cast<TDLTable*>(&rows)) {
        // A table's dataset reads, and so knows, only the columns that are on show.
        const TTableShape shape = rows.GetDatabase()->GetTableShape(table->GetTableName());
        if (settings.GetShowRowid() && !shape.RowIDNames.isEmpty())
            names.append(shape.RowIDNames.first());
        for (const TTableShape::TColumn& column : shape.Columns)
            names.append(column.Name);
        return names;
    }
    for (const auto& def : rows.GetFieldDefs()) {
        if (!def->Attributes.testFlag(faHiddenCol))
            names.append(def->Name);
    }
    return names;
}

QStringList VisibleColumns(const TDataSet& rows)
{
    QStringList names;
    for (const TField* field : rows.GetFields()) {
        if (field->GetVisible())
            names.append(field->GetFieldName());
    }
    return names;
}

void ShowColumns(TDLSQLDataSet& rows, const QStringList& names, TLumbraSettings& settings)
{
    const TRecordNumbers numbers = settings.GetShowRecordNumbers() ? TRecordNumbers::Show : TRecordNumbers::Hide;
    auto* table = qobject_cast<TDLTable*>(&rows);
    if (!table)
        return RebuildDataSetFields(*CheckedCast<TDLQuery>(&rows), names, numbers);
    RebuildDataSetFields(*table, names, numbers);
    settings.GetColumnsCache()->SetColumns(rows.GetDatabase()->GetAliasName(), table->GetTableName(), names);
}

} // namespace

TRecordCommands::TRecordCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    Answer("acToggleCellSelect", [&main] { main.SetCellSelect(!main.GetCellSelect()); });
    AnswerWithGrid("acDeleteSelectedRows", &TZentDBGrid::PromptDeleteSelectedRows);
    AnswerWithGrid("acCopyRecords", [](TZentDBGrid& grid) { grid.CopySelection(); });
    AnswerWithGrid("acPasteRecords", PasteRecords);
    AnswerWithRows("acCloneRecord", CloneRecord);
    AnswerWithRows("acSelectColumns", [this](TDLSQLDataSet& rows) { SelectColumns(rows); });
    if (TryGetService<IRecordEditors>())
        AnswerEditors();
    if (TryGetService<ICellValues>()) {
        AnswerWithGrid("acSetCellsToNull", [](TZentDBGrid& grid) { SetCells(grid, {}); });
        AnswerWithGrid("acSetCellsToValue", [this](TZentDBGrid& grid) { SetCellsToValue(grid); });
    }
    if (TryGetService<IRandomData>())
        AnswerWithRows("acGenerateRandomData", [this](TDLSQLDataSet& rows) { GenerateRandomData(rows); });
}

void TRecordCommands::AnswerEditors()
{
    Answer("acRecordEditor", [this] {
        if (TDataSet* rows = FMain.GetCurrentDataSet())
            GetService<IRecordEditors>()->EditRecord(*rows);
    });
    const auto answerWithField = [this](const QString& actionName, void (IRecordEditors::*edit)(TField&)) {
        Answer(actionName, [this, edit] {
            TField* field = FMain.GetCurrentField();
            if (!field)
                return;
            field->GetDataSet()->CheckRowIsChosen();
            std::invoke(edit, GetService<IRecordEditors>(), *field);
        });
    };
    answerWithField("acTextEditor", &IRecordEditors::EditText);
    answerWithField("acImageEditor", &IRecordEditors::EditImage);
    answerWithField("acHexEditor", &IRecordEditors::EditBlob);
}

void TRecordCommands::AnswerWithGrid(const QString& actionName, std::function<void(TZentDBGrid&)> handler)
{
    Answer(actionName, [this, handler = std::move(handler)] {
        if (TZentDBGrid* grid = FMain.GetCurrentGrid())
            handler(*grid);
    });
}

void TRecordCommands::AnswerWithRows(const QString& actionName, std::function<void(TDLSQLDataSet&)> handler)
{
    Answer(actionName, [this, handler = std::move(handler)] {
        if (auto* rows = CheckedCast<TDLSQLDataSet>(FMain.GetCurrentDataSet()); rows && rows->GetActive())
            handler(*rows);
    });
}

void TRecordCommands::SetCellsToValue(TZentDBGrid& grid)
{
    const TSelectionHold selection(grid);
    const QString key = "LastSetCellValue";
    const QString last = FMain.Settings().GetValues(key);
    QString text = last;
    if (!InputQuery(Localize("Set cells to the same value"), ValuePrompt(grid), text, TInputStyle::Multiline,
                    TSameValue::Accept, last))
        return;
    SetCells(grid, text);
    FMain.Settings().SetValues(key, text);
}

void TRecordCommands::GenerateRandomData(TDLSQLDataSet& rows)
{
    if (!rows.GetCanModify())
        return;
    // The dialog may begin a transaction and take it back; the row that is being edited must not go with it.
    rows.CheckBrowseMode();
    const QString key = "RandomRecordCount";
    qint64 count = TryStrToInt64(FMain.Settings().GetValues(key)).value_or(DefaultRandomRecordCount);
    const bool added =
        GetService<IRandomData>()->GenerateRandomData(*rows.GetDatabase(), GetDataSetTableName(rows), count);
    FMain.Settings().SetValues(key, QString::number(count));
    if (added && rows.GetActive())
        rows.Refresh();
}

void TRecordCommands::SelectColumns(TDLSQLDataSet& rows)
{
    const QStringList names = OfferedColumns(rows, FMain.Settings());
    QStringList displayNames = names;
    std::ranges::replace(displayNames, RowIndexFieldName, Localize("RecNo"));
    QStringList chosen = VisibleColumns(rows);
    if (!SelectFields(names, displayNames, chosen, Localize("Select columns to display")) || !rows.GetActive())
        return;

    if (!IsInUntouchedRow(rows))
        rows.CheckBrowseMode();
    const TUntouchedRowPause untouchedRow(rows);
    // What is typed next is meant for the record that was current.
    rows.RefreshKeepingChoice([&] {
        const TBookmark current = rows.GetBookmark();
        ShowColumnsKeepingFilter(rows, chosen);
        RunStoppable(&rows, [&] { MoveOrStay(rows, [&] { rows.TryGotoBookmark(current); }); });
    });
}

void TRecordCommands::ShowColumnsKeepingFilter(TDLSQLDataSet& rows, const QStringList& names)
{
    TZentDBGrid* grid = FMain.GetCurrentGrid();
    if (!grid || grid->GetDataSet() != &rows)
        return ShowColumns(rows, names, FMain.Settings());
    // The filter may name a column that goes.
    const TZentFilterCriteria filter = grid->SaveFilter();
    grid->ClearFilter();
    ShowColumns(rows, names, FMain.Settings());
    grid->LoadFilter(filter);
}
