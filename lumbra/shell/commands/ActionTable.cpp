#include "lumbra/shell/commands/ActionTable.h"

#include "lumbra/shell/commands/CommandState.h"

#include <functional>

namespace {

using S = TCommandState;

/// Nearly all commands wait while a design has unapplied changes. A condition is a flag of the state or a function.
template <auto... Conditions>
bool When(const S& state)
{
    return state.NoDesign && (std::invoke(Conditions, state) && ...);
}

template <auto Condition>
bool Not(const S& state)
{
    return !std::invoke(Condition, state);
}

/// Also in the middle of a design.
bool InText(const S& state)
{
    return state.TextFocus;
}

bool Tables(const S& state)
{
    return state.OwnSelection && state.SelectedTableCount > 0;
}

bool AnyTables(const S& state)
{
    return state.OwnSelection && state.SelectedTableCount + state.SelectedVirtualTableCount > 0;
}

bool Objects(const S& state)
{
    return state.OwnSelection && state.CurrentObject && state.SelectedObjectCount() > 0;
}

bool CurrentRecord(const S& state)
{
    return (state.Records || state.Editing) && !state.FilterRowFocus;
}

bool ChangeableRecords(const S& state)
{
    return state.Records && state.Modifiable && !state.FilterRowFocus;
}

/// The keys are the grid's own, and not those of an edit inside it.
bool GridHasKeys(const S& state)
{
    return !state.FilterRowFocus && !state.GridEditing;
}

constexpr auto Always = nullptr;
/// The search commands know what has been searched for.
constexpr auto OwnRule = nullptr;
constexpr auto WithDatabase = When<&S::Database>;
constexpr auto WithSQL = When<&S::Database, &S::SelectedSQL>;
constexpr int RecordKey = atNeedsRecord | atYieldsKey;

// clang-format off
constexpr TActionRow Actions[] = {
    {"acFileNew", "New Database", "pngFileNew", When<>},
    {"acFileNewMemory", "New In-Memory Database", "pngFileNewMemory", When<>},
    {"acFileOpen", "Open Database", "pngFileOpen", When<>},
    {"acFileOpenDemo", "Open Demo Database", "pngFileOpen", When<>},
    {"acFileClose", "Close Database", "pngFileClose", WithDatabase},
    {"acFileCloseAll", "Close All Databases", "pngFileCloseAll", WithDatabase},
    {"acFileRenameAlias", "Rename Database Alias", "pngRenameDatabase", WithDatabase},
    {"acFileAttach", "Attach Database", "pngFileAttach", WithDatabase},
    {"acFileDetach", "Detach Database", "", When<&S::Attached>},
    {"acFileExit", "Exit", "pngFileExit"},

    {"acViewTreePanel", "Tree panel", "pngTree"},
    {"acViewDatabaseTab", "Database tab", "pngTab"},
    {"acViewDataTab", "Data tab", "pngTab"},
    {"acViewDDLTab", "DDL tab", "pngTab"},
    {"acViewDesignTab", "Design tab", "pngTab"},
    {"acViewSQLTab", "SQL tab", "pngTab"},
    {"acViewLogTab", "Log tab", "pngTab"},

    {"acDatabaseRefresh", "Refresh", "pngDatabaseRefresh", WithDatabase},
    {"acIntegrityCheck", "Check", "pngDatabaseCheck", WithDatabase},
    {"acVacuum", "Vacuum", "pngDatabaseVacuum", WithDatabase},
    {"acReindexAllTables", "Reindex All Tables", "pngReindexAllTables", WithDatabase},
    {"acApplyDbProperties", "Apply", "pngApply"},
    {"acCancelDbProperties", "Cancel", "pngCancel"},

    {"acLoadExtension", "Load Extension", "pngFileLoadExtension", When<>},
    {"acUnloadExtension", "Unload Extension", "", When<&S::Extension>},
    {"acNewTable", "New Table", "pngNewTable", WithDatabase},
    {"acNewView", "New View", "pngNewView", WithDatabase},
    {"acNewVirtualTable", "New Virtual Table", "pngNewVirtualTable", WithDatabase},
    {"acRenameTable", "Rename Table", "pngRenameTable", When<&S::CurrentTable>},
    {"acReindexTable", "Reindex Table", "pngReindexTable", When<Tables>},
    {"acEmptyTable", "Empty Table", "pngEmptyTable", When<AnyTables>},
    {"acDeleteItem", "Delete", "pngDeleteItem", When<Objects, &S::TreeFocus>, "Del", atYieldsKey},
    {"acDeleteItem_Menu", "Delete", "pngDeleteItem", When<Objects>},
    {"acCopyItem", "Copy", "pngCopy", When<&S::CopyableSelection, Not<&S::TextFocus>>, "Ctrl+C", atYieldsKey},
    {"acPasteItem", "Paste", "pngPaste", When<&S::Database, &S::ObjectsOnClipboard, Not<&S::TextFocus>>, "Ctrl+V",
     atYieldsKey},

    {"acClearText", "Clear", "pngClear"},
    {"acCutText", "Cut", "pngCut", InText, "Ctrl+X", atYieldsKey},
    {"acCopyText", "Copy", "pngCopy", InText, "Ctrl+C", atYieldsKey},
    {"acPasteText", "Paste", "pngPaste", InText, "Ctrl+V", atYieldsKey},
    {"acSelectAllText", "Select All", "pngSelectAll", InText, "Ctrl+A"},
    {"acDeleteText", "Delete", "pngDeleteItem", InText, "Del", atYieldsKey},

    {"acRecordEditor", "Record Editor", "pngRecordEditor", When<CurrentRecord>, "", atNeedsRecord},
    {"acTextEditor", "Text Editor", "pngTextEditor", When<CurrentRecord>, "", atNeedsRecord},
    {"acImageEditor", "Image Editor", "pngImageEditor", When<CurrentRecord, &S::BlobField>, "", atNeedsRecord},
    {"acHexEditor", "Hex Editor", "pngHexEditor", When<CurrentRecord>, "", atNeedsRecord},
    {"acToggleCellSelect", "Switch to Cell Select Mode", ""},
    {"acSetCellsToValue", "Set Cells To Value", "pngSetCellsToValue", When<ChangeableRecords>, "", atNeedsRecord},
    {"acSetCellsToNull", "Set Cells To Null", "pngSetCellsToNull", When<ChangeableRecords>, "", atNeedsRecord},
    {"acDeleteSelectedRows", "Delete Selected Rows", "pngDeleteItem", When<ChangeableRecords>, "Del", RecordKey},
    {"acSelectColumns", "Select Columns", "pngSelectColumns", When<&S::Rows>},
    {"acGenerateRandomData", "Generate Random Data", "pngGenerateRandomData", When<&S::Modifiable>, "", atNeedsRecord},
    {"acCopyRecords", "Copy Records", "pngCopy", When<&S::Records, GridHasKeys>, "Ctrl+C", RecordKey},
    {"acPasteRecords", "Paste Records", "pngPaste", When<&S::Modifiable, GridHasKeys>, "Ctrl+V", RecordKey},
    {"acCloneRecord", "Clone Record", "pngCopy", When<ChangeableRecords>, "", atNeedsRecord},

    {"acViewSQLResults", "Show results window", "pngTab"},
    {"acFormatSQL", "Format SQL", "pngFormatSQL", WithSQL},
    {"acExecuteSQL", "Execute SQL", "pngExecuteSQL", WithSQL, "F5"},
    {"acExecuteCurrentSQLLine", "Execute SQL (current line)", "pngExecuteSQL", When<&S::Database, &S::SQLLine>,
     "Shift+F5"},
    {"acExecuteCurrentSQLStatement", "Execute SQL (current statement)", "pngExecuteSQL", WithSQL, "Ctrl+F5"},
    {"acStopQuery", "Stop Query", "pngStopQuery"},
    {"acNewSQLTab", "New SQL Tab", "pngNewSQLTab", When<>},
    {"acCloseSQLTab", "Close SQL Tab", "pngCloseSQLTab", When<&S::SQLTab>},
    {"acCloseSQLTabFromTab", "Close SQL Tab", "pngCloseSQLTab", When<&S::PopupTab>},
    {"acCloseOtherSQLTabsFromTab", "Close Other SQL Tabs", "pngCloseSQLTab", When<&S::OtherSQLTabs>},
    {"acOpenSQLScript", "Open SQL Script", "pngLoadSQLScript", When<>},
    {"acSaveSQLScript", "Save SQL Script", "pngSaveSQLScript", When<>, "Ctrl+S", atKeyInSQLTab},
    {"acSaveSQLScriptAs", "Save SQL Script as...", "pngSaveSQLScript", When<>},

    {"acFind", "Find...", "pngFind", OwnRule, "Ctrl+F"},
    {"acFindNext", "Find next...", "pngFindNext", OwnRule, "F3"},
    {"acFindPrev", "Find previous...", "pngFindPrev", OwnRule, "Shift+F3"},
    {"acReplace", "Replace...", "pngReplace", OwnRule, "Ctrl+H"},
    {"acCommentText", "Comment/Uncomment Text", "pngCommentText", Always, "Ctrl+/"},

    {"acBeginTransaction", "Begin Transaction", "pngBeginTransaction", When<&S::NoTransaction>},
    {"acSavepoint", "New Savepoint", "pngSavepoint", WithDatabase},
    {"acCommit", "Commit", "pngCommit", When<&S::InTransaction>},
    {"acReleaseSavepoint", "Release Savepoint", "pngReleaseSavepoint", When<&S::Savepoints>},
    {"acRollback", "Rollback", "pngRollback", When<&S::InTransaction>},
    {"acRollbackToSavepoint", "Rollback To Savepoint", "pngRollbackToSavepoint", When<&S::Savepoints>},

    {"acDataTransferWizard", "Data Transfer Wizard", "pngLoadSQLScript", WithDatabase},
    {"acToolsOptions", "Options", "pngToolsOptions"},
    // Without "Num", a key is also that of the numeric pad.
    {"acIncreaseFontSize", "Increase Font Size", "pngIncreaseFontSize", Always, "Ctrl++"},
    {"acDecreaseFontSize", "Decrease Font Size", "pngDecreaseFontSize", Always, "Ctrl+-"},

    {"acHelpContents", "Contents", "pngHelpContents"},
    {"acLumbraHomepage", "Lumbra Homepage", "pngLumbraHomepage"},
    {"acSQLiteOnlineHelp", "SQLite Online Help", "pngSQLiteOnlineHelp"},
    {"acSQLiteHomepage", "SQLite Homepage", "pngSQLiteHomepage"},
    {"acSendFeedback", "Send Feedback", "pngSendFeedback"},
    {"acCheckForNewVersion", "Check For New Version", "pngCheckForNewVersion"},
    {"acHelpAbout", "About Lumbra", "pngHelpAbout"},

    {"acViewSchemaTab", "Schema tab", "pngTab"},
    {"acViewQueryBuilderTab", "Query builder tab", "pngTab"},
    {"acViewExtensionsTab", "Extensions tab", "pngTab"},
    {"acBuildSQL", "Build SQL", "pngNewSQLTab", OwnRule},
    {"acBuildAndExecuteSQL", "Build and Execute SQL", "pngExecuteSQL", OwnRule},
};
// clang-format on

} // namespace

std::span<const TActionRow> ActionTable()
{
    return Actions;
}
