#include "lumbra/shell/commands/CommandState.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/ConnectionState.h"
#include "lumbra/shell/sql/ScriptFile.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/editor/SynEdit.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/grid/clipboard/ClipObjects.h"
#include "lumbra/ui/grid/clipboard/Clipboard.h"
#include "lumbra/ui/objecteditor/lists/ListGrid.h"

#include <QSet>
#include <QTreeView>

#include <algorithm>

namespace {

void ReadDatabase(TCommandState& state, const TDLSQLiteDatabase& database)
{
    state.Database = true;
    state.InTransaction = database.GetInTransaction();
    state.NoTransaction = !state.InTransaction;
    state.Savepoints = database.GetSavepointCount() > 0;
    state.Attached = !AttachedSchemaNames(database).isEmpty();
}

void ReadSelection(TCommandState& state, const TZentObjectListBase& selection, TDLSQLiteMetadata* current)
{
    QSet<TDLSQLiteMetadata*> owners;
    for (int index = 0; index < selection.Count(); ++index) {
        QObject* item = selection.GetItem(index);
        if (qobject_cast<TSQLiteTableInfo*>(item))
            ++state.SelectedTableCount;
        else if (qobject_cast<TSQLiteVirtualTableInfo*>(item))
            ++state.SelectedVirtualTableCount;
        else if (qobject_cast<TSQLiteViewInfo*>(item))
            ++state.SelectedViewCount;
        else
            continue;
        owners.insert(GetOwningMetadata(item));
    }
    state.OwnSelection = owners == QSet{current};
    state.CopyableSelection = owners.size() == 1 && state.SelectedObjectCount() == selection.Count();
}

void ReadFocus(TCommandState& state, const TLumbraMainViewModel& main)
{
    const QWidget* control = main.GetActiveControl();
    state.TreeFocus = qobject_cast<const QTreeView*>(control) != nullptr;
    state.TextFocus = qobject_cast<const TSynMemo*>(control) || qobject_cast<const TZentMemo*>(control) ||
                      qobject_cast<const QLineEdit*>(control);
    state.FilterRowFocus = main.GetCurrentGrid() && main.GetCurrentGrid()->IsFilterRowFocused();
    state.GridEditing = main.GetIsGridEditing();
}

void ReadRows(TCommandState& state, const TDataSet& dataSet)
{
    state.Rows = true;
    state.Records = dataSet.GetRecordCount() > 0;
    state.Modifiable = dataSet.GetCanModify();
    state.Editing = dataSet.IsEditing();
}

void ReadTabs(TCommandState& state, const TLumbraMainViewModel& main)
{
    state.SQLTab = main.Tabs().SQLTabOnShow() != nullptr;
    state.SelectedSQL = !IsBlankText(main.GetSelectedSQL());
    state.SQLLine = !IsBlankText(main.GetCurrentSQLLine());
    state.PopupTab = main.GetLastPopupTab() != nullptr;
    state.OtherSQLTabs = main.Tabs().SQLTabOfPage(main.GetLastPopupTab()) && main.Tabs().SQLTabs().size() > 1;
}

} // namespace

TCommandState ReadCommandState(const TLumbraMainViewModel& main)
{
    TCommandState state;
    state.NoDesign = !main.GetDesignModified();
    state.Extension = main.GetCurrentExtension() != nullptr;
    if (const TDLSQLiteDatabase* database = main.CurrentDatabase())
        ReadDatabase(state, *database);

    QObject* object = main.GetCurrentObject();
    state.CurrentTable = qobject_cast<TSQLiteTableInfo*>(object) || qobject_cast<TSQLiteVirtualTableInfo*>(object);
    state.CurrentObject = state.CurrentTable || qobject_cast<TSQLiteViewInfo*>(object);
    if (const TZentObjectListBase* selection = main.GetSelection())
        ReadSelection(state, *selection, main.GetCurrentMetadata());

    // A designer's list has commands of its own for the same keys, and its rows are no records of a database.
    const bool inList = qobject_cast<TZentListGrid*>(main.GetCurrentGrid()) != nullptr;
    if (const TDataSet* dataSet = main.GetCurrentDataSet(); dataSet && dataSet->GetActive() && !inList)
        ReadRows(state, *dataSet);
    const TField* field = main.GetCurrentField();
    state.BlobField = field && (field->GetDataType() == ftBlob || field->GetDataType() == ftGraphic);

    ReadFocus(state, main);
    ReadTabs(state, main);
    // Asking means waiting for the program that owns the clipboard, so it is never done while the user types.
    state.ObjectsOnClipboard = state.Database && !state.TextFocus && ClipboardHasFormat(ObjectClipboardFormat);
    return state;
}
