#include "lumbra/views/design/ItemViewModels.h"

#include "lumbra/schema/items/SQLiteObjects.h"
#include "platform/rtl/Localize.h"

namespace {

const QString RowOnly = "ColumnVisible=False";
const QString ColumnOnly = "ShowInEditor=False,ReadOnly=True";
const QString OrderedList = "ColumnVisible=False,Sortable=True,AllowCopyPaste=True";
const QString FillsPage = ",AlignToClient=True";
const QString SQLText = "MultiLine=True,Syntax=SQL,AlignToClient=True";

const QStringList ConflictClauses{"", "ROLLBACK", "ABORT", "FAIL", "IGNORE", "REPLACE"};
const QStringList KeyActions{"", "SET NULL", "SET DEFAULT", "CASCADE", "RESTRICT", "NO ACTION"};

} // namespace

bool& ShowConstraintNamesFlag()
{
    static bool show = false;
    return show;
}

TSQLiteViewModel::TSQLiteViewModel(TClass sourceClass, const char* title, TRole role) : TObjectViewModel(sourceClass)
{
    Title = Localize(title);
    ShowList = false;
    ShowOkButton = AskBeforeDiscarding = role == TRole::Dialog;
    ShowApplyButton = role == TRole::Designer;
}

void TSQLiteViewModel::BeginPage(const char* page, const char* group)
{
    FPage = page;
    FGroup = group;
}

TAttributes TSQLiteViewModel::Captions(const char* caption) const
{
    const auto localized = [](const char* text) { return *text ? Localize(text) : QString(); };
    return {{"Page", localized(FPage)},
            {"Group", localized(FGroup)},
            {"Label", localized(caption)},
            {"ColumnTitle", localized(caption)}};
}

TPickListProperty& TSQLiteViewModel::AddChoice(const char* name, const char* caption, const QStringList& items)
{
    auto& choice = AddRow<TPickListProperty>(name, caption);
    choice.Items = items;
    choice.EditorType = plDropDownList;
    return choice;
}

void TSQLiteViewModel::KeepInEnglish(TProperty& row, const char* caption)
{
    row.SetValue("Label", caption);
    row.SetValue("ColumnTitle", caption);
}

void TSQLiteViewModel::AddRecNo()
{
    AddRow("RecNo", "RecNo", "ReadOnly=True");
}

void TSQLiteViewModel::AddConstraintName(const char* name, const char* caption)
{
    if (ShowConstraintNamesFlag())
        AddRow<TStringProperty>(name, caption);
}

void TSQLiteViewModel::AddListPage(const char* name, const char* page)
{
    BeginPage(page);
    AddRow(name, "", RowOnly + FillsPage + ",AllowCopyPaste=True");
}

void TSQLiteViewModel::AddChangeScriptPage()
{
    BeginPage("Change Script");
    AddRow<TStringProperty>("ChangeScript", "", SQLText + ",ReadOnly=True," + RowOnly);
}

void TSQLiteViewModel::AddForeignKeyClauses()
{
    KeepInEnglish(AddChoice("OnDeleteAction", "", KeyActions), "On Delete");
    KeepInEnglish(AddChoice("OnUpdateAction", "", KeyActions), "On Update");
    KeepInEnglish(AddRow<TStringProperty>("MatchIdentifier", ""), "Match");
    KeepInEnglish(AddChoice("Deferrable", "", {"", "DEFERRABLE", "NOT DEFERRABLE"}), "Deferrable");
    KeepInEnglish(AddChoice("Initially", "", {"", "DEFERRED", "IMMEDIATE"}), "Initially");
}

TSQLiteTableInfoViewModel::TSQLiteTableInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteTableInfo>(), "Table Editor", TRole::Designer)
{
    AddRow<TStringProperty>("TableName", "Table Name");
    AddRow("IsTemporary", "Temporary");
    AddRow("WithoutRowID", "Without RowID");
    BeginPage("Columns");
    AddRow("Fields", "", OrderedList + FillsPage);
    BeginPage("Primary Key", "Primary Key");
    AddConstraintName("PrimaryKeyConstraintName");
    KeepInEnglish(AddChoice("PrimaryKeyConflictClause", "", ConflictClauses), "On Conflict");
    BeginPage("Primary Key", "Primary Key Columns");
    AddRow("PrimaryKeyColumns", "", OrderedList + FillsPage);
    AddListPage("Indexes", "Indexes");
    AddListPage("Triggers", "Triggers");
    AddListPage("ForeignKeys", "Foreign Keys");
    AddListPage("UniqueConstraints", "Unique Constraints");
    AddListPage("CheckConstraints", "Check Constraints");
    AddChangeScriptPage();
}

TSQLiteViewInfoViewModel::TSQLiteViewInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteViewInfo>(), "View Editor", TRole::Designer)
{
    AddRow<TStringProperty>("ViewName", "View Name");
    AddRow("IsTemporary", "Temporary");
    AddRow<TFieldListProperty>("Columns", "Columns", RowOnly);
    AddRow<TStringProperty>("AsClause", "View Body", SQLText + "," + RowOnly);
    AddListPage("Triggers", "Triggers");
    AddChangeScriptPage();
}

TSQLiteVirtualTableInfoViewModel::TSQLiteVirtualTableInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteVirtualTableInfo>(), "Virtual Table Editor", TRole::Designer)
{
    AddRow<TStringProperty>("TableName", "Virtual Table Name");
    AddChoice("ModuleName", "Module Name", {"", "FTS3", "FTS4", "FTS5", "RTREE"}).EditorType = plDropDown;
    AddRow<TStringProperty>("ModuleArguments", "Module Arguments", SQLText + "," + RowOnly);
    AddChangeScriptPage();
}

TSQLiteFieldInfoViewModel::TSQLiteFieldInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteFieldInfo>(), "Column Editor", TRole::Dialog)
{
    AddRecNo();
    AddRow<TStringProperty>("FieldName", "Column Name");
    KeepInEnglish(AddRow("PKDisplay", "", ColumnOnly), "PK");
    KeepInEnglish(AddRow("FKDisplay", "", ColumnOnly), "FK");
    AddChoice("SQLType", "SQL Type").EditorType = plDropDown;
    AddRow("Size", "Size");
    AddRow("Precision", "Precision");
    AddConstraintName("DefaultConstraintName", "Default Constraint Name");
    AddRow("DefaultValue", "Default Value");
    AddConstraintName("NotNullConstraintName", "Not Null Constraint Name");
    AddRow("NotNull", "Not Null");
    AddChoice("NotNullConflictClause", "Not Null Conflict Clause", ConflictClauses);
    AddConstraintName("UniqueConstraintName", "Unique Constraint Name");
    AddRow("Unique", "Unique");
    AddChoice("UniqueConflictClause", "Unique Conflict Clause", ConflictClauses);
    AddConstraintName("CollateConstraintName", "Collate Constraint Name");
    AddChoice("CollateValue", "Collate");
}

TSQLiteCheckConstraintInfoViewModel::TSQLiteCheckConstraintInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteCheckConstraintInfo>(), "Check Constraint Editor", TRole::Dialog)
{
    AddRecNo();
    AddConstraintName();
    AddRow<TStringProperty>("Expression", "Expression", SQLText);
}

TSQLiteColumnForeignKeyInfoViewModel::TSQLiteColumnForeignKeyInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteColumnForeignKeyInfo>(), "Column Foreign Key Editor", TRole::Dialog)
{
    AddConstraintName();
    AddChoice("ParentTableName", "Parent Table");
    AddChoice("ParentColumn", "Parent Column");
    AddForeignKeyClauses();
}

TSQLiteForeignKeyInfoViewModel::TSQLiteForeignKeyInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteForeignKeyInfo>(), "Foreign Key Editor", TRole::Dialog)
{
    AddRecNo();
    AddConstraintName();
    AddRow<TFieldListProperty>("ChildKey", "Child Key", OrderedList);
    AddRow<TFieldListProperty>("ChildKeyDisplay", "Child Key", ColumnOnly);
    AddChoice("ParentTableName", "Parent Table");
    AddRow<TFieldListProperty>("ParentKey", "Parent Key", OrderedList);
    AddRow<TFieldListProperty>("ParentKeyDisplay", "Parent Key", ColumnOnly);
    AddForeignKeyClauses();
}

TSQLiteIndexInfoViewModel::TSQLiteIndexInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteIndexInfo>(), "Index Editor", TRole::Dialog)
{
    AddRecNo();
    AddRow<TStringProperty>("IndexName", "Index Name");
    AddRow("IndexFieldsDisplay", "Columns", ColumnOnly);
    AddRow("Unique", "Unique");
    AddRow<TStringProperty>("Where", "WHERE Clause");
    AddRow("IndexFields", "Columns", OrderedList + FillsPage);
}

TSQLiteIndexFieldInfoViewModel::TSQLiteIndexFieldInfoViewModel()
    : TSQLiteIndexFieldInfoViewModel(TClass::Of<TSQLiteIndexFieldInfo>(), "Index Column Editor")
{}

TSQLiteIndexFieldInfoViewModel::TSQLiteIndexFieldInfoViewModel(TClass sourceClass, const char* title)
    : TSQLiteViewModel(sourceClass, title, TRole::Dialog)
{
    AddRecNo();
    AddChoice("FieldName", "Column Name");
    AddRow("Expression", "Expression");
    AddChoice("Collate", "Collate");
    AddChoice("SortOrder", "Sort Order", {"", "ASC", "DESC"});
}

TSQLitePrimaryKeyFieldInfoViewModel::TSQLitePrimaryKeyFieldInfoViewModel()
    : TSQLiteIndexFieldInfoViewModel(TClass::Of<TSQLitePrimaryKeyFieldInfo>(), "Primary Key Column Editor")
{
    AddRow("Autoincrement", "Autoincrement");
}

TSQLiteTriggerInfoViewModel::TSQLiteTriggerInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteTriggerInfo>(), "Trigger Editor", TRole::Dialog)
{
    AddRecNo();
    AddRow<TStringProperty>("TriggerName", "Trigger Name");
    AddRow("IsTemporary", "Temporary");
    AddChoice("WhenClause", "When", {"", "BEFORE", "AFTER", "INSTEAD OF"});
    AddChoice("DatabaseEvent", "Database Event", {"DELETE", "INSERT", "UPDATE", "UPDATE OF"});
    AddRow<TFieldListProperty>("Columns", "Columns", RowOnly);
    AddRow<TFieldListProperty>("ColumnsDisplay", "Columns", ColumnOnly);
    AddChoice("TriggerAction", "Trigger Action", {"", "FOR EACH ROW"});
    AddRow<TStringProperty>("WhenExpression", "WHEN Expression", SQLText);
    BeginPage("Trigger Body");
    AddRow<TStringProperty>("TriggerBody", "Trigger Body", SQLText).SetValue("Label", {});
}

TSQLiteUniqueConstraintInfoViewModel::TSQLiteUniqueConstraintInfoViewModel()
    : TSQLiteViewModel(TClass::Of<TSQLiteUniqueConstraintInfo>(), "Unique Constraint Editor", TRole::Dialog)
{
    AddRecNo();
    AddConstraintName();
    AddRow("Fields", "Columns", OrderedList);
    AddRow("FieldsDisplay", "Columns", ColumnOnly);
    KeepInEnglish(AddChoice("ConflictClause", "", ConflictClauses), "On Conflict");
}

void RegisterItemViewModels(TStartup& startup)
{
    RegisterObjectViewModel<TSQLiteTableInfo, TSQLiteTableInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteFieldInfo, TSQLiteFieldInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteCheckConstraintInfo, TSQLiteCheckConstraintInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteColumnForeignKeyInfo, TSQLiteColumnForeignKeyInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteIndexFieldInfo, TSQLiteIndexFieldInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLitePrimaryKeyFieldInfo, TSQLitePrimaryKeyFieldInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteIndexInfo, TSQLiteIndexInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteTriggerInfo, TSQLiteTriggerInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteForeignKeyInfo, TSQLiteForeignKeyInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteUniqueConstraintInfo, TSQLiteUniqueConstraintInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteViewInfo, TSQLiteViewInfoViewModel>(startup);
    RegisterObjectViewModel<TSQLiteVirtualTableInfo, TSQLiteVirtualTableInfoViewModel>(startup);
}
