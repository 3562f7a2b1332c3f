#include "lumbra/shell/commands/Menus.h"

#include "platform/rtl/Localize.h"

namespace {

/// "FileNew" is the item miFileNew for the action acFileNew; an empty name is a separator.
struct TEntry {
    TEntry(const char* name) : Name(name), Action(name) {}
    TEntry(const char* name, const char* action, const char* caption = "")
        : Name(name), Action(action), Caption(caption)
    {}

    QString Name;
    /// Empty for a sub-menu.
    QString Action;
    QString Caption;
    QString ImageName;
    std::vector<TEntry> Entries;
};
using TEntries = std::vector<TEntry>;

constexpr const char* Separator = "";

TEntry SubMenu(const char* name, const char* caption, TEntries entries)
{
    TEntry entry(name, "", caption);
    entry.Entries = std::move(entries);
    return entry;
}

/// The window fills it from the settings.
TEntry RecentFiles(const char* name, const char* caption, const char* imageName)
{
    TEntry entry = SubMenu(name, caption, {});
    entry.ImageName = imageName;
    return entry;
}

TEntry RecentScripts()
{
    return RecentFiles("OpenRecentSQLScript", "Open Recent SQL Script", "pngLoadSQLScript");
}

void Fill(TZentMenu& menu, const TEntries& entries, const QString& parentName = {})
{
    for (const TEntry& entry : entries) {
        const QString name = "mi" + entry.Name;
        const QString caption = entry.Caption.isEmpty() ? QString() : Localize(entry.Caption);
        if (entry.Name.isEmpty())
            menu.AddSeparator(parentName);
        else if (entry.Action.isEmpty())
            menu.AddSubItem(name, parentName, caption, entry.ImageName);
        else
            menu.Add(name, parentName, "ac" + entry.Action, caption);
        Fill(menu, entry.Entries, name);
    }
}

// clang-format off
TEntries MainMenuEntries()
{
    return {
        SubMenu("File", "File", {
            "FileNew", "FileNewMemory", "FileOpen", RecentFiles("FileReopen", "Open Recent Database", "pngFileOpen"),
            "FileOpenDemo", "FileClose", "FileCloseAll", "FileRenameAlias", Separator,
            "FileAttach", {"FileDetach", "FileDetach", "Detach Database"}, Separator,
            "FileExit"}),
        SubMenu("View", "View", {
            "ViewTreePanel", "ViewDatabaseTab", "ViewDataTab", "ViewDDLTab", "ViewDesignTab", "ViewSQLTab",
            "ViewSchemaTab", "ViewQueryBuilderTab", "ViewExtensionsTab",
            {"ViewSQLResults", "ViewSQLResults", "SQL tab results"}, "ViewLogTab"}),
        SubMenu("Database", "Database", {"DatabaseRefresh", "IntegrityCheck", "Vacuum", "ReindexAllTables"}),
        SubMenu("Object", "Object", {
            "NewTable", "NewView", "NewVirtualTable", "RenameTable", "ReindexTable", "EmptyTable",
            {"DeleteItem", "DeleteItem_Menu"}}),
        SubMenu("SQL", "SQL", {
            "ExecuteSQL", "ExecuteCurrentSQLLine", "ExecuteCurrentSQLStatement", Separator,
            "FormatSQL", Separator,
            "NewSQLTab", "CloseSQLTab", Separator,
            "OpenSQLScript", RecentScripts(), "SaveSQLScript", "SaveSQLScriptAs"}),
        SubMenu("Transaction", "Transaction", {
            "BeginTransaction", "Savepoint", "Commit", "ReleaseSavepoint", "Rollback", "RollbackToSavepoint"}),
        SubMenu("Tools", "Tools", {
            "DataTransferWizard", Separator,
            "ToolsOptions", Separator,
            "IncreaseFontSize", "DecreaseFontSize"}),
        SubMenu("Help", "Help", {
            "HelpContents", "LumbraHomepage", "SQLiteOnlineHelp", "SQLiteHomepage", "SendFeedback",
            "CheckForNewVersion", Separator,
            "HelpAbout"}),
    };
}

TEntries ToolbarEntries()
{
    return {
        SubMenu("File", "File", {
            "FileNew", "FileNewMemory", "FileOpen", "FileClose", "FileRenameAlias", "FileAttach",
            {"FileLoadExtension", "LoadExtension"}, "FileExit"}),
        SubMenu("Database", "Database", {"DatabaseRefresh", "IntegrityCheck", "Vacuum", "ReindexAllTables"}),
        SubMenu("Table", "Table", {"NewTable", "ReindexTable", "NewView"}),
        SubMenu("SQL", "SQL", {"ExecuteSQL"}),
        SubMenu("Transaction", "Transaction", {"BeginTransaction", "Commit", "Rollback"}),
        SubMenu("Tools", "Tools", {"ToolsOptions", "IncreaseFontSize", "DecreaseFontSize"}),
        SubMenu("Help", "Help", {"HelpContents", "CheckForNewVersion", "HelpAbout"}),
    };
}

TEntries TreeEntries()
{
    return {
        "FileNew", "FileNewMemory", "FileOpen", RecentFiles("FileReopen", "Open Recent Database", "pngDatabaseReopen"),
        "FileOpenDemo", "FileClose", "FileCloseAll", "FileRenameAlias", "DatabaseRefresh", Separator,
        "FileAttach", {"FileDetach", "FileDetach", "Detach Database"}, Separator,
        {"FileLoadExtension", "LoadExtension"}, {"FileUnloadExtension", "UnloadExtension", "Unload Extension"},
        Separator,
        "NewTable", "NewVirtualTable", "RenameTable", "ReindexTable", "EmptyTable", "DeleteItem", Separator,
        "NewView", Separator,
        "CopyItem", "PasteItem",
    };
}

TEntries MainDataEntries()
{
    return {
        "RecordEditor", "TextEditor", "ImageEditor", "HexEditor", Separator,
        "SetCellsToValue", "SetCellsToNull", Separator,
        "DeleteSelectedRows", "GenerateRandomData", Separator,
        "ToggleCellSelect", "SelectColumns", Separator,
        "CopyRecords", "PasteRecords", "CloneRecord", Separator,
        "Find", "FindNext", "FindPrev",
    };
}

TEntries SQLEntries()
{
    return {
        "ViewSQLResults", Separator,
        "ExecuteSQL", "ExecuteCurrentSQLLine", "ExecuteCurrentSQLStatement", Separator,
        "FormatSQL", "CommentText", Separator,
        "NewSQLTab", "CloseSQLTab", Separator,
        "OpenSQLScript", RecentScripts(), "SaveSQLScript", "SaveSQLScriptAs", Separator,
        "Find", "FindNext", "FindPrev", "Replace", Separator,
        SubMenu("Edit", "Edit", {"CutText", "CopyText", "PasteText", "SelectAllText", "DeleteText"}),
    };
}
// clang-format on

} // namespace

TMainMenus::TMainMenus()
{
    Fill(MainMenu, MainMenuEntries());
    Fill(ToolbarMenu, ToolbarEntries());
    Fill(TreePopupMenu, TreeEntries());
    Fill(MainDataPopupMenu, MainDataEntries());
    Fill(DataPopupMenu, {"CopyRecords", Separator, "Find", "FindNext", "FindPrev"});
    Fill(SQLPopupMenu, SQLEntries());
    Fill(SQLTabPopupMenu,
         {"NewSQLTab", {"CloseSQLTab", "CloseSQLTabFromTab"}, {"CloseOtherSQLTabs", "CloseOtherSQLTabsFromTab"}});
    Fill(TextPopupMenu, {"CopyText", "SelectAllText", Separator, "Find", "FindNext", "FindPrev", "Replace"});
    Fill(ExtensionPopupMenu, {TEntry("LoadExtension"), TEntry("UnloadExtension")});
}
