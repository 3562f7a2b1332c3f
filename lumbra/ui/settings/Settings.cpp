#include "lumbra/ui/settings/Settings.h"

#include "lumbra/ui/settings/DefaultCodeTemplates.h"
#include "lumbra/ui/settings/Localization.h"

#include <QFontDatabase>

void TLumbraBaseSettings::SetDefaults()
{
    SetLanguage(EnglishLanguage);
    SetCheckUpdateDays(14);

    SetRememberOpenDatabases(true);
    SetRememberEncryptionKeys(false);
    SetUseDefaultAlias(true);
    SetAutoRefreshData(true);
    SetAutoInstallGenericCollations(false);

    SetCapitalization(cpUpperCase);
    SetQuoteChars(qcBrackets);
    SetCodeCompletionEnabled(true);
    SetCodeCompletionAutoInvoke(true);
    SetCodeCompletionDelay(1000);
    SetCodeTemplateEnabled(true);
    SetCodeTemplates(DefaultCodeTemplates());

    const TStorageOptions storage;
    SetTimeType(storage.TimeType);
    SetNumTimeType(storage.NumTimeType);
    SetGuidType(storage.GuidType);
    TDLTypeMappingsExt mappings;
    mappings.Assign(DefaultTypeMappings());
    mappings.Sort();
    SetTypeMappings(&mappings);
}

void TLumbraBaseSettings::CopyInto(TStringList& target, const TStringList* source)
{
    if (source && source->Lines() != target.Lines())
        target.SetLines(source->Lines());
}

void TLumbraBaseSettings::CopyInto(TFont& target, const TFont* source)
{
    if (source)
        target.Assign(*source);
}

void TLumbraBaseSettings::CopyInto(TZentObjectListBase& target, const TZentObjectListBase* source)
{
    if (source && !SameObjectProperties(source, &target))
        target.CopyFrom(source);
}

void TLumbraBaseSettings::Observe(TStringList& lines, const QString& name)
{
    // These two lists are announced as what they hold.
    const QString announced = name.startsWith("Stored") ? name.mid(qstrlen("Stored")) : name;
    lines.OnChange = {this, [this, announced](QObject*) { NotifyPropertyChanged(announced); }};
}

void TLumbraBaseSettings::Observe(TFont& font, const QString& name)
{
    font.OnChange = {this, [this, name](QObject*) { NotifyPropertyChanged(name); }};
}

void TLumbraBaseSettings::Observe(TZentObjectListBase& list, const QString& name)
{
    // Whoever is bound to the list copies it, so it must hear nothing of a list that is half filled.
    const auto changed = [this, name, updating = false](QObject*, QObject*,
                                                        TZentCollectionNotification action) mutable {
        if (action == vnBeginUpdate || action == vnEndUpdate)
            updating = action == vnBeginUpdate;
        else if (!updating || action == vnListModified)
            NotifyPropertyChanged(name);
    };
    list.AddObserver({this, changed});
}

TLumbraSettings::TLumbraSettings()
{
    TLumbraSettings::SetDefaults();
}

void TLumbraSettings::SetDefaults()
{
    TLumbraBaseSettings::SetDefaults();
    SetDefaultFonts();
    SetDefaultHighlighters();

    SetSingleInstance(false);
    SetLookAndFeel("Native");
    SetShowToolbar(true);
    SetLargeToolbarIcons(true);
    GetHiddenToolbars()->Clear();

    SetShowObjectDetails(false);
    SetShowRecordCounts(false);
    SetShowSystemTables(false);
    SetShowShadowTables(false);
    SetGroupObjectsByType(false);

    SetWordWrap(true);
    SetTabWidth(2);
    SetSmartTabs(true);
    SetAutoSaveFiles(true);
    SetShowResults(srGrid);
    SetMaxTextSize(1);

    SetShowFilter(true);
    SetShowRowid(true);
    SetShowEditButtons(true);
    SetShowNullValues(true);
    SetHighlightSuspiciousValues(true);
    SetShowHyperlinks(false);
    SetShowImages(false);
    SetShowCellHints(false);
    SetCellSelect(false);
    SetCellAutoHeight(false);
    SetThumbTracking(false);
    SetImmediateEditor(false);
    SetEnterKey(ekDown);
    SetDblClickOpensRecordEditor(false);
    SetMaxBlobSize(TStorageOptions().MaxBlobSize);
}

void TLumbraSettings::SetDefaultFonts()
{
    TFont font;
    font.Assign(QFontDatabase::systemFont(QFontDatabase::GeneralFont));
    SetApplicationFont(&font);
    SetMenuFont(&font);
    font.SetName("Courier new");
    font.SetPitch(fpFixed);
    SetEditorFont(&font);
}

void TLumbraSettings::SetDefaultHighlighters()
{
    TZentSyntaxHighlighterList highlighters;
    AddDefaultHighlighters(highlighters);
    SetHighlighters(&highlighters);
}

void TLumbraSettings::AfterLoad()
{
    // This colour stands for the palette's text colour, whichever look is chosen later.
    for (TFont* font : {GetApplicationFont(), GetMenuFont(), GetEditorFont()})
        font->SetColor(clWindowText);
    GetFileAssociations()->Refresh();
    if (GetTypeMappings()->Count() == 0)
        GetTypeMappings()->Assign(DefaultTypeMappings());
    GetTypeMappings()->Sort();
    if (GetHighlighters()->Count() == 0)
        SetDefaultHighlighters();
}
