#pragma once

#include "lumbra/binding/PersistedProperties.h"
#include "lumbra/sqlite/TypeMappingExt.h"
#include "lumbra/ui/forms/ViewForm.h"
#include "lumbra/ui/settings/ColumnsCache.h"
#include "lumbra/ui/settings/DbCache.h"
#include "lumbra/ui/settings/FileAssociations.h"
#include "lumbra/ui/settings/HighlighterList.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"

#include <algorithm>
#include <climits>

// One line makes one setting: its published property, which is its key in the settings file, its accessors and
// its field. `virtual ... final` fits those that implement an interface and those that are only bound by name.
// The order of the lines is the order of the keys. Defaults stand in SetDefaults.

// clang-format off
#define VALUE_SETTING(Type, Name, storedValue)                                                                         \
    Q_PROPERTY(Type Name READ Get##Name WRITE Set##Name)                                                               \
public:                                                                                                                \
    virtual Type Get##Name() const final { return F##Name; }                                                           \
    virtual void Set##Name(Type value) final { ChangeProperty(F##Name, storedValue, #Name); }                          \
private:                                                                                                               \
    Type F##Name{};

#define PLAIN_SETTING(Type, Name) VALUE_SETTING(Type, Name, value)
#define LIMITED_SETTING(Name, least, most) VALUE_SETTING(int, Name, std::clamp(value, least, most))

#define OWNED_SETTING(Class, Name)                                                                                     \
    Q_PROPERTY(Class* Name READ Get##Name WRITE Set##Name)                                                             \
public:                                                                                                                \
    virtual Class* Get##Name() const final { return F##Name.get(); }                                                   \
    virtual void Set##Name(Class* value) final { CopyInto(*F##Name, value); }                                          \
private:                                                                                                               \
    const std::unique_ptr<Class> F##Name = Observed(std::make_unique<Class>(), #Name);
// clang-format on

/// The settings that would count without windows too. Every change, also one inside a list, notifies the
/// setting's name. Setters don't fail: numbers are brought within their limits. Main thread only.
class TLumbraBaseSettings : public TNotifyPropertyChanged,
                            public ILumbraBaseSettings,
                            public IKeyValueSettings,
                            public IPersistedProperties {
    Q_OBJECT
    Q_INTERFACES(ILumbraBaseSettings IKeyValueSettings IPersistedProperties)
    PLAIN_SETTING(QString, Language)
    OWNED_SETTING(TStringList, StoredProperties)
    OWNED_SETTING(TStringList, StoredValues)
    PLAIN_SETTING(bool, RememberOpenDatabases)
    PLAIN_SETTING(bool, RememberEncryptionKeys)
    PLAIN_SETTING(bool, UseDefaultAlias)
    PLAIN_SETTING(bool, OpenDatabasesAsReadOnly)
    PLAIN_SETTING(bool, AlwaysShowOpenOptionsDialog)
    PLAIN_SETTING(SettingTypes::TCapitalization, Capitalization)
    PLAIN_SETTING(SettingTypes::TQuoteChars, QuoteChars)
    PLAIN_SETTING(QString, DefaultEncryptionKey)
    PLAIN_SETTING(QString, SQLiteLibrary)
    OWNED_SETTING(TDLTypeMappingsExt, TypeMappings)
    LIMITED_SETTING(CheckUpdateDays, 0, INT_MAX)
    PLAIN_SETTING(bool, ShowRecordNumbers)
    PLAIN_SETTING(bool, ShowRowid)
    PLAIN_SETTING(bool, AutoRefreshData)
    OWNED_SETTING(TStringList, RecentDatabases)
    OWNED_SETTING(TStringList, RecentSQLScripts)
    OWNED_SETTING(TStringList, RecentScripts)
    OWNED_SETTING(TFileAssociationList, FileAssociations)
    PLAIN_SETTING(bool, CodeCompletionEnabled)
    PLAIN_SETTING(bool, CodeCompletionAutoInvoke)
    PLAIN_SETTING(int, CodeCompletionDelay)
    PLAIN_SETTING(bool, CodeTemplateEnabled)
    PLAIN_SETTING(QString, CodeTemplates)
    PLAIN_SETTING(bool, AutoInstallGenericCollations)
    PLAIN_SETTING(Storage::TTimeType, TimeType)
    PLAIN_SETTING(NumTime::TNumTimeType, NumTimeType)
    PLAIN_SETTING(Storage::TGuidType, GuidType)

public:
    QString GetValues(const QString& key) const override { return FStoredValues->GetValue(key); }
    void SetValues(const QString& key, const QString& value) override { FStoredValues->SetValue(key, value); }

protected:
    TLumbraBaseSettings() = default;

    virtual void SetDefaults();

    /// Makes changes of the object notify the name.
    template <class Class>
    std::unique_ptr<Class> Observed(std::unique_ptr<Class> object, const QString& name)
    {
        Observe(*object, name);
        return object;
    }

    // Nothing happens for an equal value, and for null, which a binding passes when its source ends.
    static void CopyInto(TStringList& target, const TStringList* source);
    static void CopyInto(TFont& target, const TFont* source);
    static void CopyInto(TZentObjectListBase& target, const TZentObjectListBase* source);

private:
    void Observe(TStringList& lines, const QString& name);
    void Observe(TFont& font, const QString& name);
    void Observe(TZentObjectListBase& list, const QString& name);
};

/// All options of the program and all that it remembers. Start-up makes one the service behind every settings
/// interface (see StartSettings); creating another, as the options page does, has no effect outside.
class TLumbraSettings : public TLumbraBaseSettings,
                        public IUISettings,
                        public ILumbraUISettings,
                        public ILumbraStartupSettings,
                        public ILumbraDbCacheSettings,
                        public IPlacementSettings,
                        public IResetable {
    Q_OBJECT
    Q_INTERFACES(
        IUISettings ILumbraUISettings ILumbraStartupSettings ILumbraDbCacheSettings IPlacementSettings IResetable)
    OWNED_SETTING(TFont, ApplicationFont)
    OWNED_SETTING(TFont, MenuFont)
    OWNED_SETTING(TFont, EditorFont)
    PLAIN_SETTING(bool, ShowToolbar)
    PLAIN_SETTING(bool, LargeToolbarIcons)
    PLAIN_SETTING(QString, LookAndFeel)
    PLAIN_SETTING(bool, ShowFilter)
    PLAIN_SETTING(bool, CellSelect)
    PLAIN_SETTING(bool, ShowCellHints)
    PLAIN_SETTING(bool, CellAutoHeight)
    PLAIN_SETTING(bool, ShowImages)
    LIMITED_SETTING(MaxBlobSize, 1'000, 1'000'000)
    PLAIN_SETTING(bool, ShowEditButtons)
    PLAIN_SETTING(bool, ShowNullValues)
    PLAIN_SETTING(bool, ShowHyperlinks)
    PLAIN_SETTING(SettingTypes::TShowResults, ShowResults)
    PLAIN_SETTING(bool, ThumbTracking)
    LIMITED_SETTING(MaxTextSize, 1, INT_MAX)
    PLAIN_SETTING(bool, HighlightSuspiciousValues)
    PLAIN_SETTING(bool, DblClickOpensRecordEditor)
    PLAIN_SETTING(bool, WordWrap)
    LIMITED_SETTING(TabWidth, 2, INT_MAX)
    PLAIN_SETTING(bool, SmartTabs)
    PLAIN_SETTING(bool, SingleInstance)
    PLAIN_SETTING(bool, ShowObjectDetails)
    PLAIN_SETTING(bool, ShowRecordCounts)
    PLAIN_SETTING(bool, AutoSaveFiles)
    PLAIN_SETTING(bool, GroupObjectsByType)
    PLAIN_SETTING(bool, ShowSystemTables)
    PLAIN_SETTING(bool, ShowShadowTables)
    PLAIN_SETTING(bool, ShowConstraintNames)
    OWNED_SETTING(TStringList, DataTransferWizardState)
    OWNED_SETTING(TStringList, Placements)
    OWNED_SETTING(TDbCache, DbCache)
    OWNED_SETTING(TExtensionListExt, AutoExtensions)
    OWNED_SETTING(TStringList, ExpandedNodes)
    OWNED_SETTING(TStringList, SQLFiles)
    OWNED_SETTING(TColumnsCache, ColumnsCache)
    PLAIN_SETTING(QString, ScriptLanguage)
    PLAIN_SETTING(QString, ScriptFile)
    OWNED_SETTING(TStringList, HiddenToolbars)
    OWNED_SETTING(TZentSyntaxHighlighterList, Highlighters)
    PLAIN_SETTING(bool, ImmediateEditor)
    PLAIN_SETTING(SettingTypes::TEnterKey, EnterKey)

public:
    Q_INVOKABLE TLumbraSettings();

    void Reset() override { SetDefaults(); }
    /// Puts right what a settings file must not decide: font colours follow the look, file associations the
    /// desktop, and neither type mappings nor highlighters may be missing.
    void AfterLoad();

protected:
    void SetDefaults() override;

private:
    void SetDefaultFonts();
    void SetDefaultHighlighters();
};

#undef VALUE_SETTING
#undef PLAIN_SETTING
#undef LIMITED_SETTING
#undef OWNED_SETTING
