#include "lumbra/shell/tools/extensions/ExtensionsViewModel.h"

#include "lumbra/binding/ActionBinding.h"
#include "lumbra/shell/tools/ObjectRows.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QScopeGuard>

namespace {

struct TExtensionColumns : TColumnsViewModel {
    TExtensionColumns()
        : TColumnsViewModel(
              TClass::Of<TSQLiteExtensionInfo>(),
              {{"FileName", "File Name"}, {"EntryPoint", "Entry Point"}, {"Auto", "Auto"}, {"Loaded", "Loaded"}})
    {}
};

struct TFunctionColumns : TColumnsViewModel {
    TFunctionColumns()
        : TColumnsViewModel(
              TClass::Of<TSQLiteFunction>(),
              {{"Name", "Name"}, {"InstallFunction", "Installer Function"}, {"Encoding", "Encoding"}, {"Args", "Args"}})
    {}
};

struct TCollationColumns : TColumnsViewModel {
    TCollationColumns()
        : TColumnsViewModel(TClass::Of<TSQLiteCollation>(),
                            {{"Name", "Name"}, {"InstallFunction", "Installer Function"}, {"Encoding", "Encoding"}})
    {}
};

} // namespace

void RegisterExtensionColumns(TStartup& startup)
{
    RegisterObjectViewModel<TSQLiteExtensionInfo, TExtensionColumns>(startup);
    RegisterObjectViewModel<TSQLiteFunction, TFunctionColumns>(startup);
    RegisterObjectViewModel<TSQLiteCollation, TCollationColumns>(startup);
}

TLumbraExtensionsViewModel::TLumbraExtensionsViewModel()
{
    SetTitle(Localize("Extensions"));
    for (TDLObjectDataSet* dataSet : {&FExtensionsDataSet, &FFunctionsDataSet, &FCollationsDataSet})
        dataSet->SetReadOnly(true);
    ShowObjectRows(FFunctionsDataSet, FDummyExtension.Functions);
    ShowObjectRows(FCollationsDataSet, FDummyExtension.Collations);
    FExtensionsDataSet.AfterScroll = {
        this,
        [this](auto*) { SetCurrentExtension(static_cast<TSQLiteExtensionInfo*>(FExtensionsDataSet.GetCurrent())); }};
    ActionBinding().Add(SQLite3Drivers().SQLite3Driver(), "OnAutoExtensionsChanged", this, "AutoExtensionsChanged");
    // Without a database nothing else would show the automatic extensions.
    QueueRebuild();
}

void TLumbraExtensionsViewModel::SetMetadata(TDLSQLiteMetadata* value)
{
    if (FMetadata == value)
        return;
    FMetadata = value;
    FMetadataEnd.Watch(value, [this] { SetMetadata(nullptr); });
    FollowConnection(value ? value->GetDatabase() : nullptr);
    // Whoever selects a database must not fail over an extension.
    Guard([this] { Rebuild(); });
    NotifyPropertyChanged("Metadata");
}

void TLumbraExtensionsViewModel::FollowConnection(TDLSQLiteDatabaseExt* database)
{
    static constexpr std::pair<const char*, const char*> Handlers[] = {{"AfterConnect", "DatabaseAfterConnect"},
                                                                       {"AfterDisconnect", "DatabaseAfterDisconnect"},
                                                                       {"OnLoadExtension", "AutoExtensionsChanged"}};
    for (const auto& [event, method] : Handlers) {
        if (FDatabase)
            ActionBinding().Remove(FDatabase, event, this, method);
        if (database)
            ActionBinding().Add(database, event, this, method);
    }
    FDatabase = database;
}

void TLumbraExtensionsViewModel::QueueRebuild()
{
    FAsync->DoLater({this, &TLumbraExtensionsViewModel::Rebuild}, toIfNotQueued);
}

void TLumbraExtensionsViewModel::Rebuild()
{
    SetCurrentExtension(nullptr);
    FExtensionsDataSet.Close();
    FExtensions.Clear();
    // An extension that fails stays on show, so that it can be unloaded.
    const auto show = qScopeGuard([this] { Guard([this] { ShowObjectRows(FExtensionsDataSet, FExtensions); }); });
    FExtensions.Update(FDatabase && FDatabase->GetConnected() ? FDatabase.data() : nullptr);
}

void TLumbraExtensionsViewModel::SetCurrentExtension(TSQLiteExtensionInfo* value)
{
    if (FCurrentExtension == value)
        return;
    FCurrentExtension = value;
    TSQLiteExtensionInfo& shown = value ? *value : FDummyExtension;
    ShowObjectRows(FFunctionsDataSet, shown.Functions);
    ShowObjectRows(FCollationsDataSet, shown.Collations);
    NotifyPropertyChanged("CurrentExtension");
}
