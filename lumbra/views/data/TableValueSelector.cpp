#include "lumbra/views/data/TableValueSelector.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/ui/controls/Buttons.h"
#include "lumbra/ui/grid/StoppableWork.h"
#include "lumbra/ui/grid/cells/StoredValue.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "lumbra/views/common/Bindings.h"
#include "lumbra/views/data/SQLiteDBGrid.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/MainThread.h"

TfrmTableValueSelector::TfrmTableValueSelector(TDLSQLiteDatabase& database, const TQualifiedName& table,
                                               const QString& fieldName)
    : TSideButtonsForm("TableValueSelector", {}), FFieldName(fieldName)
{
    const QString tableName = QuoteName(table.Schema, table.Name);
    SetCaption(Localize("Select foreign key ") + NormalizeQualifiedName(RemoveMainSchema(tableName)) + u'.' +
               QuoteNameIfNeeded(fieldName));
    FQuery.SetDatabase(&database);
    FQuery.SetSQLText("select * from " + tableName);
    FQuery.SetReadOnly(true);
    FDataSource.SetDataSet(&FQuery);
    CreateGrid();
    AddOkAndCancel()->SetDefault(true);
    OnCloseQuery = {this, [this](QObject*, bool&) {
                        if (GetModalResult() == mrOk)
                            FQuery.CheckRowIsChosen();
                    }};
}

void TfrmTableValueSelector::CreateGrid()
{
    auto* grid = new TSQLiteDBGrid(this);
    grid->SetReadOnly(true);
    grid->SetSorting(true);
    grid->SetDataSource(&FDataSource);
    BindProperties(CheckedCast<QObject>(GetUISettings().get()), grid,
                   {"ShowFilter", "ShowCellHints", "CellAutoHeight", "ShowImages", "ShowNullValues", "ShowHyperlinks",
                    "HighlightSuspiciousValues"});
    grid->BeforeSort = {this, [this](QObject*) { FKeyBeforeSort = CurrentKey(); }};
    grid->AfterSort = {this, [this](QObject*) { GoToKey(FKeyBeforeSort); }};
    // Else Enter behind a typed text would take whatever row is the current one.
    grid->OnKeyPress = [grid](QObject*, QChar& character) {
        if (character.isLetterOrNumber() && grid->TypeIntoFilter(character))
            character = {};
    };
    grid->OnDblClick = {this, [this](QObject*) { SetModalResult(mrOk); }};
    SetMainControl(*grid);
}

QVariant TfrmTableValueSelector::CurrentKey()
{
    return ReadStoredValue(FQuery.FieldByName(FFieldName));
}

void TfrmTableValueSelector::GoToKey(const QVariant& key)
{
    if (key.isValid())
        RunStoppable(&FQuery, [&] { FQuery.Locate(QuoteName(FFieldName), IsRawText(key) ? StoredText(key) : key); });
}

/// A record is known by its name, not by its number.
void TfrmTableValueSelector::GoToFirstText()
{
    const auto isText = [](const TField* field) { return TextFieldTypes.Contains(field->GetDataType()); };
    const auto text = std::ranges::find_if(FQuery.GetFields(), isText);
    if (text != FQuery.GetFields().end())
        FQuery.DataEvent(deFocusField, *text);
}

bool TfrmTableValueSelector::SelectTableValue(TDLSQLiteDatabase& database, const TQualifiedName& table,
                                              const QString& fieldName, QVariant& value)
{
    const std::unique_ptr<TfrmTableValueSelector> form(new TfrmTableValueSelector(database, table, fieldName));
    {
        const TWaitCursor waitCursor;
        form->FQuery.Open();
        form->GoToKey(value);
    }
    // Behind the grid's own call that makes its columns.
    MainThread::Post([&form = *form] { form.GoToFirstText(); }, form->findChild<TSQLiteDBGrid*>());
    if (form->ShowModal() != mrOk || form->FQuery.IsEmpty())
        return false;
    const QVariant chosen = form->CurrentKey();
    if (chosen.metaType() == value.metaType() && chosen == value)
        return false;
    value = chosen;
    return true;
}
