#pragma once

// What the rest of the program sees of the settings: each part asks the service locator for the interface
// that it needs, or binds a published property by name. A getter of a list or a font answers the settings'
// own object, which may be changed in place; a setter copies. Main thread only.

#include "lumbra/core/ServiceLocator.h"
#include "lumbra/schema/Environment.h"
#include "lumbra/sqlite/Storage.h"

class TColumnsCache;
class TDbCache;
class TDLTypeMappingsExt;
class TExtensionListExt;
class TFileAssociationList;
class TFont;
class TStringList;
class TZentSyntaxHighlighterList;

namespace SettingTypes {
Q_NAMESPACE

enum TCapitalization { cpUpperCase, cpLowerCase };
Q_ENUM_NS(TCapitalization)

enum TQuoteChars { qcDoubleQuotes, qcBrackets };
Q_ENUM_NS(TQuoteChars)

enum TShowResults { srGrid, srText };
Q_ENUM_NS(TShowResults)

/// Where Enter leads in a table: to the next record or to the next column.
enum TEnterKey { ekDown, ekRight };
Q_ENUM_NS(TEnterKey)

} // namespace SettingTypes

using namespace SettingTypes;

/// Declares GetName and SetName.
#define SETTING(Type, Name)                                                                                            \
    virtual Type Get##Name() const = 0;                                                                                \
    virtual void Set##Name(Type value) = 0;

/// Where views keep folders, sizes and last-used values. Keys ignore case.
class IKeyValueSettings {
public:
    virtual ~IKeyValueSettings() = default;

    /// Empty when there is none.
    virtual QString GetValues(const QString& key) const = 0;
    /// An empty value removes the key.
    virtual void SetValues(const QString& key, const QString& value) = 0;
};
Q_DECLARE_INTERFACE(IKeyValueSettings, "{B56ABFF2-A096-40D9-A9E4-49588B8C73BB}")

/// How databases are opened and SQL is written: all that would count without windows too.
class ILumbraBaseSettings : public IDatabaseSettings {
public:
    SETTING(QString, Language)
    SETTING(bool, RememberOpenDatabases)
    SETTING(bool, RememberEncryptionKeys)
    SETTING(bool, UseDefaultAlias)
    SETTING(bool, OpenDatabasesAsReadOnly)
    SETTING(bool, AlwaysShowOpenOptionsDialog)
    SETTING(TCapitalization, Capitalization)
    SETTING(TQuoteChars, QuoteChars)
    /// Plain in memory, protected in the settings file.
    SETTING(QString, DefaultEncryptionKey)
    /// Empty until start-up has found one.
    SETTING(QString, SQLiteLibrary)
    SETTING(TDLTypeMappingsExt*, TypeMappings)
    /// 0 means never.
    SETTING(int, CheckUpdateDays)
    SETTING(bool, ShowRecordNumbers)
    SETTING(bool, ShowRowid)
    virtual void SetAutoRefreshData(bool value) = 0;
    SETTING(TStringList*, RecentDatabases)
    SETTING(TStringList*, RecentSQLScripts)
    SETTING(TStringList*, RecentScripts)
    SETTING(TFileAssociationList*, FileAssociations)
    SETTING(bool, CodeCompletionEnabled)
    SETTING(bool, CodeCompletionAutoInvoke)
    /// In milliseconds.
    SETTING(int, CodeCompletionDelay)
    SETTING(bool, CodeTemplateEnabled)
    SETTING(QString, CodeTemplates)
    virtual void SetAutoInstallGenericCollations(bool value) = 0;
    SETTING(TTimeType, TimeType)
    SETTING(TNumTimeType, NumTimeType)
    SETTING(TGuidType, GuidType)
};
Q_DECLARE_INTERFACE(ILumbraBaseSettings, "{F12F5DB3-460E-4E29-8FBC-4C17940CA85E}")

/// How editors and grids look and behave.
class IUISettings {
public:
    virtual ~IUISettings() = default;

    SETTING(TFont*, ApplicationFont)
    SETTING(TFont*, MenuFont)
    SETTING(TFont*, EditorFont)
    SETTING(bool, LargeToolbarIcons)
    SETTING(bool, ShowFilter)
    SETTING(bool, CellSelect)
    SETTING(bool, ShowCellHints)
    SETTING(bool, CellAutoHeight)
    SETTING(bool, ShowImages)
    SETTING(bool, ShowEditButtons)
    SETTING(bool, ShowNullValues)
    SETTING(bool, ShowHyperlinks)
    SETTING(TShowResults, ShowResults)
    SETTING(bool, ThumbTracking)
    /// In megabytes.
    SETTING(int, MaxTextSize)
    SETTING(bool, HighlightSuspiciousValues)
    SETTING(bool, WordWrap)
    SETTING(int, TabWidth)
    SETTING(bool, SmartTabs)
    SETTING(bool, AutoSaveFiles)
    SETTING(TZentSyntaxHighlighterList*, Highlighters)
    SETTING(bool, ImmediateEditor)
    SETTING(TEnterKey, EnterKey)
};
Q_DECLARE_INTERFACE(IUISettings, "{F263D053-1D41-4F9A-9A7F-8C962A04B33C}")

/// The state of the main window and its tree.
class ILumbraUISettings {
public:
    virtual ~ILumbraUISettings() = default;

    SETTING(QString, LookAndFeel)
    SETTING(bool, ShowObjectDetails)
    SETTING(bool, ShowRecordCounts)
    SETTING(bool, GroupObjectsByType)
    SETTING(bool, ShowSystemTables)
    SETTING(bool, ShowShadowTables)
    SETTING(bool, ShowConstraintNames)
    SETTING(TStringList*, DataTransferWizardState)
    SETTING(TStringList*, ExpandedNodes)
    SETTING(TStringList*, HiddenToolbars)
};
Q_DECLARE_INTERFACE(ILumbraUISettings, "{71552478-CD31-4497-BDF7-A3CABB18F61B}")

/// What start-up needs.
class ILumbraStartupSettings {
public:
    virtual ~ILumbraStartupSettings() = default;

    SETTING(bool, SingleInstance)
    /// The scripts that were open at the end of the last run.
    SETTING(TStringList*, SQLFiles)
    SETTING(QString, ScriptLanguage)
    SETTING(QString, ScriptFile)
};
Q_DECLARE_INTERFACE(ILumbraStartupSettings, "{17D3A984-AAD1-4060-BF5E-6CFC7C501BBD}")

/// What is remembered about databases.
class ILumbraDbCacheSettings {
public:
    virtual ~ILumbraDbCacheSettings() = default;

    SETTING(TDbCache*, DbCache)
    SETTING(TExtensionListExt*, AutoExtensions)
    SETTING(TColumnsCache*, ColumnsCache)
};
Q_DECLARE_INTERFACE(ILumbraDbCacheSettings, "{C486D268-AA75-439B-94D6-74246D607EEE}")

#undef SETTING

class IResetable {
public:
    virtual ~IResetable() = default;

    /// Brings the options back to their defaults. What is only remembered, such as recent files, stays.
    virtual void Reset() = 0;
};
Q_DECLARE_INTERFACE(IResetable, "{A3B19CCC-6324-4066-AD69-2586659AECA8}")

// Each raises while nobody provides the settings.
inline std::shared_ptr<ILumbraBaseSettings> GetBaseSettings()
{
    return GetService<ILumbraBaseSettings>();
}

inline std::shared_ptr<IKeyValueSettings> GetKeyValueSettings()
{
    return GetService<IKeyValueSettings>();
}

inline std::shared_ptr<IUISettings> GetUISettings()
{
    return GetService<IUISettings>();
}

inline std::shared_ptr<ILumbraUISettings> GetLumbraUISettings()
{
    return GetService<ILumbraUISettings>();
}

inline std::shared_ptr<ILumbraStartupSettings> GetStartupSettings()
{
    return GetService<ILumbraStartupSettings>();
}

inline std::shared_ptr<ILumbraDbCacheSettings> GetDbCacheSettings()
{
    return GetService<ILumbraDbCacheSettings>();
}
