#include "lumbra/ui/options/SettingsViewModels.h"

#include "lumbra/core/dataset/BufferedData.h"
#include "lumbra/sqlite/driver/Driver.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Localize.h"

namespace {

TAttributes ColumnAndLabel(const QString& caption)
{
    return {{"ColumnTitle", caption}, {"Label", caption}};
}

} // namespace

TLumbraSettingsViewModel::TLumbraSettingsViewModel() : TObjectViewModel(TClass::Of<TLumbraSettings>())
{
    Title = Localize("Options");
    ShowApplyButton = false;
    ShowResetButton = true;
    DescribeWindow();
    DescribeData();
    DescribeGrids();
    DescribeCode();
    DescribeSystem();
}

void TLumbraSettingsViewModel::BeginGroup(const QString& page, const QString& group)
{
    FPage = page;
    FGroup = group;
}

template <class Descriptor>
Descriptor& TLumbraSettingsViewModel::AddRow(const QString& name, const QString& label, const QString& properties)
{
    return Add<Descriptor>(name, properties, {{"Page", FPage}, {"Group", FGroup}, {"Label", label}});
}

TPickListProperty& TLumbraSettingsViewModel::AddChoices(const QString& name, const QString& label,
                                                        TPickListEditorType type, const QStringList& choices)
{
    auto& descriptor = AddRow<TPickListProperty>(name, label);
    descriptor.EditorType = type;
    descriptor.Items = choices;
    return descriptor;
}

void TLumbraSettingsViewModel::DescribeWindow()
{
    BeginGroup(Localize("General"), Localize("Toolbar"));
    AddRow("ShowToolbar", Localize("Show Toolbar"));
    AddRow("LargeToolbarIcons", Localize("Use large icons"));
    BeginGroup(Localize("General"), Localize("Tree panel"));
    AddRow("GroupObjectsByType", Localize("Group objects by type"));
    AddRow("ShowObjectDetails", Localize("Show object details"));
    AddRow("ShowRecordCounts", Localize("Show record counts"));
    AddRow("ShowSystemTables", Localize("Show system tables"));
    AddRow("ShowShadowTables", Localize("Show shadow tables"));
    BeginGroup(Localize("General"), Localize("Startup"));
    AddRow("SingleInstance", Localize("Application is single instance"));
    AddRow("RememberOpenDatabases", Localize("Remember open databases"));

    BeginGroup(Localize("Editors"), Localize("Editors"));
    AddRow("AutoSaveFiles", Localize("Auto-save files"));
    AddRow("WordWrap", Localize("Word wrap"));
    AddRow("TabWidth", Localize("Tab width"), "Max=256");
    AddRow("SmartTabs", Localize("Smart tabs"));

    BeginGroup(Localize("Designer"), Localize("Table Designer"));
    AddRow("ShowConstraintNames", Localize("Show constraint names"));

    BeginGroup(Localize("Fonts"), Localize("Application Font"));
    AddRow("ApplicationFont");
    BeginGroup(Localize("Fonts"), Localize("Menu Font"));
    AddRow("MenuFont");
    BeginGroup(Localize("Fonts"), Localize("Editor Font"));
    AddRow("EditorFont");
}

void TLumbraSettingsViewModel::DescribeData()
{
    const QString page = Localize("Data");
    BeginGroup(page, Localize("General"));
    AddRow("UseDefaultAlias", Localize("Use default alias"));
    AddRow("AutoInstallGenericCollations", Localize("Auto install generic collations"));
    BeginGroup(page, Localize("Results"));
    AddChoices("ShowResults", Localize("Display results"), plDropDownList, {Localize("In grid"), Localize("As text")});
    AddRow("MaxTextSize", Localize("Max text size (MB):"));
    BeginGroup(page, Localize("Date/Time"));
    AddChoices("TimeType", Localize("Store DateTime values as"), plDropDownList,
               {Localize("Text (YYYY-MM-DD HH:MM:SS.SSS)"), Localize("Numeric")});
    AddChoices("NumTimeType", Localize("Numeric DateTime values are"), plDropDownList,
               {Localize("Julian Day"), Localize("Unix Time (seconds)"), Localize("Unix Time (milliseconds)"),
                Localize("Unix Time (microseconds)"), Localize("Borland TDateTime")});
    BeginGroup(page, Localize("GUID"));
    AddChoices("GuidType", Localize("Store GUID values as"), plDropDownList,
               {Localize("16 bytes BLOB"), Localize("Text (no braces) 123E4567-E89B-12D3-A456-426655440000"),
                Localize("Text (with braces) {123E4567-E89B-12D3-A456-426655440000}")});
}

void TLumbraSettingsViewModel::DescribeGrids()
{
    BeginGroup(Localize("Grids"), Localize("Grids"));
    AddRow("AutoRefreshData", Localize("Auto refresh data"));
    AddRow("ShowFilter", Localize("Show Filter"));
    AddRow("CellSelect", Localize("Cell Select Mode"));
    AddRow("CellAutoHeight", Localize("Cell Auto Height"));
    AddRow("ImmediateEditor", Localize("Immediate editor"));
    AddChoices("EnterKey", Localize("Enter goes"), plDropDownList,
               {Localize("To the next record"), Localize("To the next column")});
    AddRow("ShowCellHints", Localize("Show Cell Hints"));
    AddRow("ShowImages", Localize("Show Images"));
    AddRow("ShowEditButtons", Localize("Show edit buttons"));
    AddRow("ShowNullValues", Localize("Show Null Values"));
    AddRow("ShowHyperlinks", Localize("Show hyperlinks (slower)"));
    AddRow("ShowRecordNumbers", Localize("Show record numbers"));
    AddRow("ShowRowid", Localize("Show \"rowid\" on Data tab"));
    AddRow("ThumbTracking", Localize("Thumb Tracking"));
    AddRow("DblClickOpensRecordEditor", Localize("Dbl-click opens record editor"));
    AddRow("HighlightSuspiciousValues", Localize("Highlight values having possibly incorrect storage classes"));
    AddRow("MaxBlobSize", Localize("Max BLOB size to load in grids (bytes)"));
}

void TLumbraSettingsViewModel::DescribeCode()
{
    BeginGroup(Localize("Code generation"), Localize("Capitalization"));
    AddChoices("Capitalization", {}, plRadioGroup, {Localize("Upper case"), Localize("Lower case")});
    BeginGroup(Localize("Code generation"), Localize("Quote identifiers"));
    AddChoices("QuoteChars", {}, plRadioGroup,
               {Localize("Double quotes") + " (\"\")", Localize("Square brackets") + " ([])"});

    BeginGroup(Localize("Code completion"), Localize("Code completion"));
    AddRow("CodeCompletionEnabled", Localize("Enabled"));
    AddRow("CodeCompletionAutoInvoke", Localize("Auto invoke"));
    AddRow("CodeCompletionDelay", Localize("Delay (ms)"), "Min=0,Max=10000");
    BeginGroup(Localize("Code completion"), Localize("Code templates"));
    AddRow("CodeTemplateEnabled", Localize("Enabled"));
    AddRow<TStringProperty>("CodeTemplates", Localize("Code templates"),
                            "MultiLine=True,Syntax=SQL,AlignToClient=True");
}

void TLumbraSettingsViewModel::DescribeSystem()
{
    BeginGroup(Localize("SQLite library"), Localize("SQLite library"));
    TPickListProperty& libraries = AddChoices("SQLiteLibrary", {}, plRadioGroup, {});
    for (const TSQLiteLibrary& library : GetSQLiteLibraries()) {
        libraries.Items.append(library.Name);
        libraries.DisplayValues.append(library.Description);
    }

    BeginGroup(Localize("Type mappings"), Localize("Type mappings"));
    AddRow("TypeMappings", {}, "AlignToClient=True,AllowReset=True");
    BeginGroup(Localize("File associations"), Localize("File associations"));
    AddRow("FileAssociations", {}, "AlignToClient=True");
    BeginGroup(Localize("Updates"), Localize("Check for updates"));
    AddRow("CheckUpdateDays", Localize("Days to check for updates (0 = never)"));
}

TTypeMappingViewModel::TTypeMappingViewModel() : TObjectViewModel(TClass::Of<TDLTypeMappingExt>())
{
    Title = Localize("Type mapping");
    ShowApplyButton = false;
    Add("DeclaredType", {}, ColumnAndLabel(Localize("Declared type")));

    auto& dataTypes = Add<TPickListProperty>("DisplayType", {}, ColumnAndLabel(Localize("Data type")));
    dataTypes.EditorType = plDropDownList;
    for (int type = 0; type < FieldTypeCount; ++type) {
        if (TDLBufferedData::BufferedFieldTypes.Contains(TFieldType(type)))
            dataTypes.Items.append(FieldTypeToName(TFieldType(type)));
    }
    dataTypes.Items.sort(Qt::CaseInsensitive);
}

TFileAssociationViewModel::TFileAssociationViewModel() : TObjectViewModel(TClass::Of<TFileAssociation>())
{
    Title = Localize("File associations");
    ShowApplyButton = false;
    Add("Selected", {}, ColumnAndLabel(Localize("Selected")));
    Add("Extension", {}, ColumnAndLabel(Localize("Extension")));
}

void StartOptions(TStartup& startup)
{
    RegisterObjectViewModel<TLumbraSettings, TLumbraSettingsViewModel>(startup);
    RegisterObjectViewModel<TDLTypeMappingExt, TTypeMappingViewModel>(startup);
    RegisterObjectViewModel<TFileAssociation, TFileAssociationViewModel>(startup);
}
