#pragma once

#include "lumbra/binding/Actions.h"
#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/model/MetadataList.h"
#include "lumbra/shell/commands/Menus.h"
#include "lumbra/sqlite/TypeMappingExt.h"
#include "lumbra/ui/grid/DBGrid.h"
#include "lumbra/ui/settings/FileAssociations.h"
#include "lumbra/ui/settings/SettingsInterfaces.h"
#include "platform/data/DataSet.h"

class ITreeViewAdapter;
class TActionStates;
class TCommandGroup;
class TDatabaseOpener;
class TDesignCommands;
class TExtensions;
class TIncomingFiles;
class TLibraryChoice;
class TLumbraSettings;
class TProgramRun;
class TRepairPause;
class TSettingsMirror;
class TStatusTexts;
class TTabs;
class TViewFactories;

/// As PUBLISHED, for an object that belongs to somebody else: it becomes null when that ends.
// clang-format off
#define PUBLISHED_REFERENCE(Class, Name)                                                                               \
    Q_PROPERTY(Class* Name READ Get##Name WRITE Set##Name)                                                             \
public:                                                                                                                \
    Class* Get##Name() const { return F##Name; }                                                                       \
    void Set##Name(Class* value)                                                                                       \
    {                                                                                                                  \
        F##Name##End.Watch(value, [this] { Set##Name(nullptr); });                                                     \
        ChangeProperty(F##Name, value, #Name);                                                                         \
    }                                                                                                                  \
private:                                                                                                               \
    Class* F##Name = nullptr;                                                                                          \
    TEndWatch F##Name##End;
// clang-format on

/// The state behind the main window, and the names by which window, tabs and settings are bound to it.
/// The work is done by its parts, which follow these properties: `databases/` opens and closes, `tabs/` keeps the
/// documents, `commands/` holds actions, menus and their handlers, and `run/` restores a run and ends it.
/// Start-up owns it. A failure reaches whoever called or set something. Main thread only.
class TLumbraMainViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TZentActionList* Actions READ GetActions)
    Q_PROPERTY(TZentMenu* MainMenu READ GetMainMenu)
    Q_PROPERTY(TZentMenu* ToolbarMenu READ GetToolbarMenu)
    Q_PROPERTY(TZentMenu* TreePopupMenu READ GetTreePopupMenu)
    Q_PROPERTY(TZentMenu* MainDataPopupMenu READ GetMainDataPopupMenu)
    Q_PROPERTY(TZentMenu* DataPopupMenu READ GetDataPopupMenu)
    Q_PROPERTY(TZentMenu* SQLPopupMenu READ GetSQLPopupMenu)
    Q_PROPERTY(TZentMenu* SQLTabPopupMenu READ GetSQLTabPopupMenu)
    Q_PROPERTY(TZentMenu* TextPopupMenu READ GetTextPopupMenu)
    Q_PROPERTY(TZentMenu* ExtensionPopupMenu READ GetExtensionPopupMenu)
    Q_PROPERTY(TMetadataList* MetadataList READ GetMetadataList)
    Q_PROPERTY(TViewModelList* ViewModels READ GetViewModels)
    Q_PROPERTY(QObject* TreeViewAdapter READ GetTreeViewAdapter)

    // What header and status bar show
    PUBLISHED(QString, DatabaseDescription)
    PUBLISHED(QString, ItemDescription)
    PUBLISHED(QString, FileDescription)
    PUBLISHED(QString, DriverDescription)
    PUBLISHED(QString, QueryStatus)
    PUBLISHED(QString, RecordNumberStatus)
    PUBLISHED(QString, RowsAffectedStatus)

    // What the user is at, as the views tell it
    PUBLISHED_REFERENCE(TDLSQLiteMetadata, CurrentMetadata)
    PUBLISHED_REFERENCE(QObject, CurrentObject)
    PUBLISHED_REFERENCE(TZentObjectListBase, Selection)
    PUBLISHED_REFERENCE(TDataSet, CurrentDataSet)
    PUBLISHED_REFERENCE(TZentDBGrid, CurrentGrid)
    PUBLISHED_REFERENCE(TField, CurrentField)
    PUBLISHED_REFERENCE(TSQLiteExtension, CurrentExtension)
    PUBLISHED_REFERENCE(QWidget, ActiveControl)
    PUBLISHED_REFERENCE(TViewModel, SelectedViewModel)
    PUBLISHED_REFERENCE(QObject, LastPopupTab)
    PUBLISHED(bool, IsGridEditing)
    PUBLISHED(bool, DesignModified)
    PUBLISHED(QString, SQL)
    PUBLISHED(QString, SelectedSQL)
    PUBLISHED(QString, CurrentSQLLine)

    // Settings. Each starts as the settings have it, and TSettingsMirror hands it to those who obey it.
    PUBLISHED(bool, CellSelect)
    PUBLISHED(bool, DblClickOpensRecordEditor)
    PUBLISHED(bool, ShowImages)
    PUBLISHED(bool, ThumbTracking)
    PUBLISHED(int, MaxBlobSize)
    PUBLISHED(int, TabWidth)
    PUBLISHED(Storage::TTimeType, TimeType)
    PUBLISHED(NumTime::TNumTimeType, NumTimeType)
    PUBLISHED(Storage::TGuidType, GuidType)
    PUBLISHED(SettingTypes::TCapitalization, Capitalization)
    PUBLISHED(SettingTypes::TQuoteChars, QuoteChars)
    Q_PROPERTY(QString SQLiteLibrary READ GetSQLiteLibrary WRITE SetSQLiteLibrary)
    Q_PROPERTY(TDLTypeMappingsExt* TypeMappings READ GetTypeMappings WRITE SetTypeMappings)
    Q_PROPERTY(TFileAssociationList* FileAssociations READ GetFileAssociations WRITE SetFileAssociations)

    PUBLISHED(bool, SupportsEncryption)
    PUBLISHED(bool, SupportsEncryptionV2)

    Q_PROPERTY(TNotifyEvent OnClose MEMBER OnClose)
    Q_PROPERTY(TNotifyEvent OnExecute MEMBER OnExecute)
    Q_PROPERTY(TNotifyEvent OnShowTab MEMBER OnShowTab)
    Q_PROPERTY(TNotifyEvent OnTypeMappingsChanged MEMBER OnTypeMappingsChanged)
    Q_PROPERTY(TNotifyEvent OnViewTreePanel MEMBER OnViewTreePanel)
public:
    /// Both outlive it, and all services and view factories are registered by now. With the setting SingleInstance,
    /// a second start of the program ends in here.
    TLumbraMainViewModel(TLumbraSettings& settings, TViewFactories& views);
    ~TLumbraMainViewModel() override;

    TNotifyEvent OnClose, OnExecute, OnTypeMappingsChanged, OnViewTreePanel;
    /// A command wants a tab in front and focused. The sender is the tab's view model.
    TNotifyEvent OnShowTab;

    bool IsMainViewModel() const override { return true; }

    TZentActionList* GetActions() const;
    TZentMenu* GetMainMenu() { return &FMenus.MainMenu; }
    TZentMenu* GetToolbarMenu() { return &FMenus.ToolbarMenu; }
    TZentMenu* GetTreePopupMenu() { return &FMenus.TreePopupMenu; }
    TZentMenu* GetMainDataPopupMenu() { return &FMenus.MainDataPopupMenu; }
    TZentMenu* GetDataPopupMenu() { return &FMenus.DataPopupMenu; }
    TZentMenu* GetSQLPopupMenu() { return &FMenus.SQLPopupMenu; }
    TZentMenu* GetSQLTabPopupMenu() { return &FMenus.SQLTabPopupMenu; }
    TZentMenu* GetTextPopupMenu() { return &FMenus.TextPopupMenu; }
    TZentMenu* GetExtensionPopupMenu() { return &FMenus.ExtensionPopupMenu; }
    TMetadataList* GetMetadataList() const { return FMetadataList.get(); }
    TViewModelList* GetViewModels() const;
    /// The ITreeViewAdapter over the open databases; null while nobody provides one.
    QObject* GetTreeViewAdapter() const;

    QString GetSQLiteLibrary() const;
    /// Reopens all databases with that library, unless it is unusable or the user objects.
    void SetSQLiteLibrary(const QString& value);
    /// The setters of mappings and associations copy.
    TDLTypeMappingsExt* GetTypeMappings() const;
    void SetTypeMappings(TDLTypeMappingsExt* value);
    TFileAssociationList* GetFileAssociations() const;
    void SetFileAssociations(TFileAssociationList* value);

    // For command groups and tabs
    TLumbraSettings& Settings() const { return FSettings; }
    TViewFactories& Views() const { return FViews; }
    TActionStates& ActionStates() const { return *FActionStates; }
    TDatabaseOpener& Opener() const { return *FOpener; }
    TExtensions& Extensions() const { return *FExtensions; }
    TTabs& Tabs() const { return *FTabs; }
    TProgramRun& ProgramRun() const { return *FRun; }
    /// Null without a current database. The connection may be closed.
    TDLSQLiteDatabaseExt* CurrentDatabase() const;
    /// Answers for the window that was set; while there is none, as an active one in which nothing is edited.
    const IMainWindow& Window() const { return FWindow; }
    /// Not owned: the window sets null before it goes.
    void SetWindow(const IMainWindow* window) { FWindow.Target = window; }

    /// Once for all requests of a burst, and not before the running command has ended.
    void RequestEnableActions();
    void EnableActions();

    Q_INVOKABLE void Execute() { OnExecute(this); }
    Q_INVOKABLE void MainViewAfterInitialization(QObject* Sender);
    Q_INVOKABLE void MainViewAfterLoadSettings(QObject* Sender);
    Q_INVOKABLE void ViewCloseQuery(QObject* Sender, bool& CanClose);
    /// Remembers databases and extensions for the next run. They stay open until the owner frees the view model.
    Q_INVOKABLE void ViewClose(QObject* Sender);
    Q_INVOKABLE void AfterExecuteSQL(QObject* Sender, const QString& SQL);
    Q_INVOKABLE void EditorCancelChanges(QObject* Sender);
    /// Source and target are models of open databases. The user is asked first.
    Q_INVOKABLE void CopyObjects(QObject* Sender, const QList<QObject*>& Selection, QObject* Source, QObject* Target);
    /// Before and after a repair: closes and reopens the connections to the current database's file; see TRepairPause.
    Q_INVOKABLE void BeforeRepair(QObject* Sender);
    Q_INVOKABLE void AfterRepair(QObject* Sender);
    Q_INVOKABLE void OpenRecentDatabase(QObject* Sender, const QString& FileName);
    Q_INVOKABLE void OpenRecentSQLScript(QObject* Sender, const QString& FileName);
    Q_INVOKABLE void DropFile(QObject* Sender, const QString& FileName);
    Q_INVOKABLE void GridDblClick(QObject* Sender);

private:
    /// Tabs exist before the window does.
    struct TWindowLink : IMainWindow {
        bool IsActive() const override { return !Target || Target->IsActive(); }
        bool IsEditingInGrid() const override { return Target && Target->IsEditingInGrid(); }
        bool HasRecentInput() const override { return Target && Target->HasRecentInput(); }

        const IMainWindow* Target = nullptr;
    };

    TLumbraSettings& FSettings;
    TViewFactories& FViews;
    TWindowLink FWindow;
    TMainMenus FMenus;

    // Each part may use those before it from its constructor on.
    std::unique_ptr<TIncomingFiles> FIncomingFiles;
    std::unique_ptr<TLibraryChoice> FLibrary;
    std::unique_ptr<TMetadataList> FMetadataList;
    std::unique_ptr<TDatabaseOpener> FOpener;
    std::unique_ptr<TExtensions> FExtensions;
    std::unique_ptr<TSettingsMirror> FSettingsMirror;
    std::shared_ptr<ITreeViewAdapter> FTreeViewAdapter;
    std::unique_ptr<TTabs> FTabs;
    std::unique_ptr<TStatusTexts> FStatusTexts;
    std::unique_ptr<TActionStates> FActionStates;
    std::vector<std::unique_ptr<TCommandGroup>> FCommandGroups;
    std::unique_ptr<TDesignCommands> FDesignCommands;
    std::unique_ptr<TRepairPause> FRepairPause;
    std::unique_ptr<TProgramRun> FRun;
};
