#pragma once

#include "lumbra/binding/ViewModel.h"
#include "lumbra/schema/model/Metadata.h"
#include "lumbra/shell/tools/properties/DbItems.h"
#include "lumbra/ui/objecteditor/ObjectDataSet.h"

class IKeyValueSettings;

/// The Database tab: the schemas of the current connection, the pragmas of the selected one, and the tools that work
/// on a whole database. Edited pragmas wait for Apply, and any rebuild of their lists drops them.
/// The failure of a command reaches its caller. Main thread only.
class TLumbraDbPropertiesViewModel : public TViewModel {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteMetadata* Metadata READ GetMetadata WRITE SetMetadata)
    Q_PROPERTY(TDLObjectDataSet* DbDataSet READ GetDbDataSet)
    Q_PROPERTY(TDLObjectDataSet* DbPropertiesDataSet READ GetDbPropertiesDataSet)
    Q_PROPERTY(TDLObjectDataSet* LibPropertiesDataSet READ GetLibPropertiesDataSet)
    PUBLISHED(bool, Modified)
    PUBLISHED(bool, CanBackup)
    /// A database in memory has no file to repair.
    PUBLISHED(bool, CanRepair)
    Q_PROPERTY(TNotifyEvent BeforeRepair MEMBER BeforeRepair)
    Q_PROPERTY(TNotifyEvent AfterRepair MEMBER AfterRepair)
public:
    /// The settings outlive it.
    explicit TLumbraDbPropertiesViewModel(IKeyValueSettings& settings);

    /// For the repair dialog: its events, and whether a file is open here.
    TNotifyEvent BeforeRepair, AfterRepair;
    std::function<bool(const QString& fileName)> IsFileInUse;
    /// Opens the database if it is closed, which may take a key.
    TMethodOf<TDLSQLiteMetadata&> OnConnect;
    /// Stores what has been typed into rows of the database, before they are copied.
    TMethodOf<TDLSQLiteMetadata&> OnPostRows;

    /// Not owned; null after its end.
    TDLSQLiteMetadata* GetMetadata() const { return FMetadata; }
    void SetMetadata(TDLSQLiteMetadata* value);
    TDLObjectDataSet* GetDbDataSet() { return &FDbDataSet; }
    TDLObjectDataSet* GetDbPropertiesDataSet() { return &FDbProperties.DataSet; }
    TDLObjectDataSet* GetLibPropertiesDataSet() { return &FLibProperties.DataSet; }

    Q_INVOKABLE void EditDbProperties(QObject*) { EditPragma(FDbProperties); }
    Q_INVOKABLE void EditLibProperties(QObject*) { EditPragma(FLibProperties); }
    /// Afterwards the lists show what SQLite answers, which ignores some values without a word.
    Q_INVOKABLE void Apply(QObject* Sender);
    Q_INVOKABLE void Cancel(QObject* Sender);
    Q_INVOKABLE void Refresh(QObject* Sender);
    Q_INVOKABLE void IntegrityCheck(QObject* Sender);
    Q_INVOKABLE void Vacuum(QObject* Sender);
    Q_INVOKABLE void Reindex(QObject* Sender);
    Q_INVOKABLE void Backup(QObject* Sender);
    Q_INVOKABLE void Repair(QObject* Sender);
    Q_INVOKABLE void MetadataChange(QObject* Sender);
    Q_INVOKABLE void AfterExecuteSQL(QObject* Sender, const QString& SQL);

private:
    struct TPragmaList {
        TZentObjectList<TPragmaProperty> Items;
        TDLObjectDataSet DataSet;
    };

    /// Null without a current database. The connection may be closed.
    TDLSQLiteDatabaseExt* Database() const { return FMetadata ? FMetadata->GetDatabase() : nullptr; }
    bool IsFree() const;
    bool SchemaHasChanged() const { return Database() && Database()->GetSchemaVersion() != FSchemaVersion; }

    void QueueRefreshDatabases();
    void RefreshDatabasesWhenFree();
    /// Completes the lists once everything in them can be read.
    void CompleteLater();
    void TryToComplete();
    void RefreshDatabases(TAskedBy askedBy);
    void SchemaSelected();
    void RefreshPragmas();
    void FillPragmas(TPropertyReader* reader);
    void EditPragma(TPragmaList& list);
    /// Refreshes the model afterwards, also after a failure. False without a database.
    bool RunTool(const std::function<void(TDLSQLiteDatabase&)>& tool);

    IKeyValueSettings& FSettings;
    TDLSQLiteMetadata* FMetadata = nullptr;
    TEndWatch FMetadataEnd;
    TZentObjectList<DbProperties::TDbItem> FDbItems;
    TDLObjectDataSet FDbDataSet;
    TPragmaList FDbProperties, FLibProperties;
    /// The schema whose pragmas are on show; none while the list of schemas is being built.
    std::optional<QString> FSchema;
    QString FSchemaVersion;
    std::unique_ptr<IAsync> FAsync = CreateAsync();
};
