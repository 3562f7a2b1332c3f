#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/model/Metadata.h"
#include "lumbra/shell/tools/extensions/ExtensionInfo.h"
#include "lumbra/ui/objecteditor/ObjectDataSet.h"

/// The Extensions tab: the automatic extensions and those of the current database, and what the selected one
/// registers. It follows driver and connection by itself; the failure of a rebuild that nobody waits for goes to the
/// program's exception handler. Main thread only.
class TLumbraExtensionsViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteMetadata* Metadata READ GetMetadata WRITE SetMetadata)
    Q_PROPERTY(TDLObjectDataSet* ExtensionsDataSet READ GetExtensionsDataSet)
    Q_PROPERTY(TDLObjectDataSet* FunctionsDataSet READ GetFunctionsDataSet)
    Q_PROPERTY(TDLObjectDataSet* CollationsDataSet READ GetCollationsDataSet)
    Q_PROPERTY(TSQLiteExtensionInfo* CurrentExtension READ GetCurrentExtension)
public:
    Q_INVOKABLE TLumbraExtensionsViewModel();

    /// Not owned; null after its end.
    TDLSQLiteMetadata* GetMetadata() const { return FMetadata; }
    void SetMetadata(TDLSQLiteMetadata* value);
    TDLObjectDataSet* GetExtensionsDataSet() { return &FExtensionsDataSet; }
    TDLObjectDataSet* GetFunctionsDataSet() { return &FFunctionsDataSet; }
    TDLObjectDataSet* GetCollationsDataSet() { return &FCollationsDataSet; }
    /// Null while the list is empty. Every rebuild frees it.
    TSQLiteExtensionInfo* GetCurrentExtension() const { return FCurrentExtension; }

    Q_INVOKABLE void DatabaseAfterConnect(QObject*) { QueueRebuild(); }
    /// The model stays: loading and unloading extensions close a connection only to open it again.
    Q_INVOKABLE void DatabaseAfterDisconnect(QObject*) { QueueRebuild(); }
    Q_INVOKABLE void AutoExtensionsChanged(QObject*) { QueueRebuild(); }

private:
    void FollowConnection(TDLSQLiteDatabaseExt* database);
    void QueueRebuild();
    void Rebuild();
    void SetCurrentExtension(TSQLiteExtensionInfo* value);

    TDLSQLiteMetadata* FMetadata = nullptr;
    TEndWatch FMetadataEnd;
    QPointer<TDLSQLiteDatabaseExt> FDatabase;
    SQLite3Extensions::TExtensionList FExtensions;
    /// Its empty lists are shown while no extension is current.
    TSQLiteExtensionInfo FDummyExtension;
    TSQLiteExtensionInfo* FCurrentExtension = nullptr;
    TDLObjectDataSet FExtensionsDataSet, FFunctionsDataSet, FCollationsDataSet;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};

/// The columns of the tab's three grids. Part of start-up.
void RegisterExtensionColumns(TStartup& startup);
