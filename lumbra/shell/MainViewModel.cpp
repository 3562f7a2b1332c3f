#include "lumbra/shell/MainViewModel.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/shell/SettingsMirror.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/shell/StatusTexts.h"
#include "lumbra/shell/commands/CommandGroup.h"
#include "lumbra/shell/databases/CompletionNames.h"
#include "lumbra/shell/databases/DatabaseOpener.h"
#include "lumbra/shell/databases/Extensions.h"
#include "lumbra/shell/databases/Library.h"
#include "lumbra/shell/objects/DesignCommands.h"
#include "lumbra/shell/objects/ObjectCommands.h"
#include "lumbra/shell/run/IncomingFiles.h"
#include "lumbra/shell/run/ProgramRun.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/shell/tools/repair/RepairPause.h"
#include "lumbra/ui/grid/DBGridDX.h"
#include "lumbra/ui/settings/Settings.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QGuiApplication>

TLumbraMainViewModel::TLumbraMainViewModel(TLumbraSettings& settings, TViewFactories& views)
    : FSettings(settings), FViews(views), FIncomingFiles(std::make_unique<TIncomingFiles>(*this)),
      FLibrary(std::make_unique<TLibraryChoice>(*this)), FMetadataList(std::make_unique<TMetadataList>(settings)),
      FOpener(std::make_unique<TDatabaseOpener>(settings, *FMetadataList)),
      FExtensions(std::make_unique<TExtensions>(*this)), FSettingsMirror(std::make_unique<TSettingsMirror>(*this)),
      FTreeViewAdapter(TryGetService<ITreeViewAdapter>()), FTabs(std::make_unique<TTabs>(*this)),
      FStatusTexts(std::make_unique<TStatusTexts>(*this)), FActionStates(std::make_unique<TActionStates>(*this)),
      FCommandGroups(CreateCommandGroups(*this)), FDesignCommands(std::make_unique<TDesignCommands>(*this)),
      FRepairPause(std::make_unique<TRepairPause>(*this)), FRun(std::make_unique<TProgramRun>(*this))
{
    SetTitle("Lumbra Solo 5.3 (x86)");
    PropertyBinding().Add(FMetadataList.get(), "CurrentMetadata", this, "CurrentMetadata");
    PropertyBinding().Add(FMetadataList.get(), "CurrentObject", this, "CurrentObject");
    PropertyBinding().Add(&settings, "TypeMappings", this, "TypeMappings");
    PropertyBinding().Add(&settings, "FileAssociations", this, "FileAssociations");
    if (FTreeViewAdapter)
        FTreeViewAdapter->SetRoot(FMetadataList.get());
    ServeCompletion(*this);
    FTabs->OpenFirstTabs();
    EnableActions();
}

TLumbraMainViewModel::~TLumbraMainViewModel()
{
    AnnounceDestruction();
    Guard([this] { FRun->Remember(); });
}

TZentActionList* TLumbraMainViewModel::GetActions() const
{
    return &FActionStates->List();
}

TViewModelList* TLumbraMainViewModel::GetViewModels() const
{
    return &FTabs->List();
}

QObject* TLumbraMainViewModel::GetTreeViewAdapter() const
{
    return CheckedCast<QObject>(FTreeViewAdapter.get());
}

QString TLumbraMainViewModel::GetSQLiteLibrary() const
{
    return FLibrary->GetName();
}

void TLumbraMainViewModel::SetSQLiteLibrary(const QString& value)
{
    FLibrary->Switch(value);
}

TDLTypeMappingsExt* TLumbraMainViewModel::GetTypeMappings() const
{
    return &FSettingsMirror->TypeMappings();
}

void TLumbraMainViewModel::SetTypeMappings(TDLTypeMappingsExt* value)
{
    if (value)
        FSettingsMirror->SetTypeMappings(*value);
}

TFileAssociationList* TLumbraMainViewModel::GetFileAssociations() const
{
    return &FSettingsMirror->FileAssociations();
}

void TLumbraMainViewModel::SetFileAssociations(TFileAssociationList* value)
{
    if (value)
        FSettingsMirror->SetFileAssociations(*value);
}

TDLSQLiteDatabaseExt* TLumbraMainViewModel::CurrentDatabase() const
{
    return FCurrentMetadata ? FCurrentMetadata->GetDatabase() : nullptr;
}

void TLumbraMainViewModel::RequestEnableActions()
{
    FActionStates->RequestUpdate();
}

void TLumbraMainViewModel::EnableActions()
{
    FActionStates->Update();
}

void TLumbraMainViewModel::MainViewAfterInitialization(QObject*)
{
    FRun->Restore();
}

void TLumbraMainViewModel::MainViewAfterLoadSettings(QObject*)
{
    FIncomingFiles->OpenCommandLine();
    SetQueryStatus(Localize("Ready"));
}

void TLumbraMainViewModel::ViewCloseQuery(QObject*, bool& CanClose)
{
    // False while the questions run, so that a failure keeps the window open too.
    if (std::exchange(CanClose, false))
        CanClose = FRun->ConfirmClose();
}

void TLumbraMainViewModel::ViewClose(QObject*)
{
    FRun->Remember();
}

void TLumbraMainViewModel::AfterExecuteSQL(QObject*, const QString& SQL)
{
    FDesignCommands->AfterExecuteSQL(SQL);
    RequestEnableActions();
}

void TLumbraMainViewModel::EditorCancelChanges(QObject*)
{
    FDesignCommands->CancelChanges();
}

void TLumbraMainViewModel::CopyObjects(QObject*, const QList<QObject*>& Selection, QObject* Source, QObject* Target)
{
    ConfirmAndCopyObjects(Selection, *CheckedCast<TDLSQLiteMetadata>(Source), *CheckedCast<TDLSQLiteMetadata>(Target),
                          *GetViewModels());
}

void TLumbraMainViewModel::BeforeRepair(QObject*)
{
    FRepairPause->Begin();
}

void TLumbraMainViewModel::AfterRepair(QObject*)
{
    FRepairPause->End();
}

void TLumbraMainViewModel::OpenRecentDatabase(QObject*, const QString& FileName)
{
    FIncomingFiles->OpenRecentDatabase(FileName);
}

void TLumbraMainViewModel::OpenRecentSQLScript(QObject*, const QString& FileName)
{
    FTabs->OpenSQLScriptFile(FileName);
}

void TLumbraMainViewModel::DropFile(QObject*, const QString& FileName)
{
    // The window that the file came from has the keyboard, so this program has not seen Shift go down.
    FIncomingFiles->DropFile(FileName, QGuiApplication::queryKeyboardModifiers());
}

void TLumbraMainViewModel::GridDblClick(QObject* Sender)
{
    EnableActions();
    TZentAction& editRecord = FActionStates->Action("acRecordEditor");
    if (FDblClickOpensRecordEditor && editRecord.GetEnabled())
        editRecord.GetOnExecute()(&editRecord);
    else
        CheckedCast<TZentDBGridDX>(Sender)->EditCell();
}
