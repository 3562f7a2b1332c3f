#pragma once

#include "lumbra/core/files/Encoding.h"
#include "lumbra/sql/InfoRecs.h"
#include "lumbra/sqlite/BaseDatabase.h"
#include "lumbra/sqlite/DatabaseParams.h"
#include "lumbra/sqlite/DatabaseTypes.h"
#include "lumbra/sqlite/Pragmas.h"
#include "lumbra/sqlite/Savepoints.h"
#include "lumbra/sqlite/TableShape.h"
#include "lumbra/sqlite/TypeMapping.h"
#include "lumbra/sqlite/driver/RawConnection.h"
#include "lumbra/sqlite/statements/RecordSet.h"
#include "lumbra/sqlite/statements/SQLHandle.h"
#include "platform/data/IndexDefs.h"
#include "platform/data/Params.h"
#include "platform/rtl/DateTime.h"

#include <QElapsedTimer>
#include <QHash>
#include <QScopedValueRollback>
#include <QTimer>

#include <chrono>

class IZentDataSet;
class TDataSet;
class TDLDataSet;
class TDLSQLDataSet;
class TWorkerConnections;

/// One connection to one SQLite file, or to ":memory:". It never begins a transaction by itself. Main thread.
/// Failures are ESQLiteException, and neither they nor the events ever show an encryption key.
/// While a statement runs (OnProgress may let the window breathe) other statements and closing are refused
/// with SQLITE_LOCKED. An object's name is an identifier that may be quoted and have a schema, by default
/// "main"; names of schemas and columns are bare.
class TDLSQLiteDatabase : public TBaseDatabase {
    Q_OBJECT
    Q_PROPERTY(TSQLite3Driver* SQLite3Driver READ GetSQLite3Driver WRITE SetSQLite3Driver)
    Q_PROPERTY(int DefaultFieldSize READ GetDefaultFieldSize WRITE SetDefaultFieldSize)
    Q_PROPERTY(QString FileName READ GetFileName WRITE SetFileName)
    Q_PROPERTY(bool KeepConnection READ GetKeepConnection)
    Q_PROPERTY(DatabaseEnums::TStringOptions StringOptions READ GetStringOptions WRITE SetStringOptions)
    Q_PROPERTY(TSQLiteDatabaseParams* DatabaseParams READ GetDatabaseParams)
    Q_PROPERTY(bool LoadExtensionEnabled READ GetLoadExtensionEnabled WRITE SetLoadExtensionEnabled)
    Q_PROPERTY(TSQLEvent BeforeExecute MEMBER BeforeExecute)
    Q_PROPERTY(TSQLEvent AfterExecute MEMBER AfterExecute)
    Q_PROPERTY(TSQLEvent BeforePrepare MEMBER BeforePrepare)
    Q_PROPERTY(TSQLAfterEvent AfterPrepare MEMBER AfterPrepare)
    Q_PROPERTY(bool OpenReadOnly READ GetOpenReadOnly WRITE SetOpenReadOnly)
    Q_PROPERTY(bool ShowWaitCursor READ GetShowWaitCursor WRITE SetShowWaitCursor)
    Q_PROPERTY(QString SchemaVersion READ GetSchemaVersion)
    Q_PROPERTY(QString DataVersion READ GetDataVersion)
    Q_PROPERTY(qint64 TotalChanges READ GetCheckedTotalChanges)
    Q_PROPERTY(
        bool AutoInstallGenericCollations READ GetAutoInstallGenericCollations WRITE SetAutoInstallGenericCollations)
    Q_PROPERTY(TProgressEvent OnProgress MEMBER OnProgress)
    Q_PROPERTY(TProfileEvent OnProfile MEMBER OnProfile)
    Q_PROPERTY(TNotifyEvent OnChange MEMBER OnChange)
    Q_PROPERTY(TNotifyEvent OnLoadExtension MEMBER OnLoadExtension)
public:
    /// While it lives, a file that another program has locked makes statements fail at once.
    class TNoWaiting {
    public:
        Q_DISABLE_COPY_MOVE(TNoWaiting)
        explicit TNoWaiting(TDLSQLiteDatabase& database) : FDatabase(database) { ++FDatabase.FNoWaitingCount; }
        ~TNoWaiting() { --FDatabase.FNoWaitingCount; }

    private:
        TDLSQLiteDatabase& FDatabase;
    };

    /// Refuses other statements while the window may breathe between two steps of a reader: one that is broken off
    /// would reset it.
    class TBusy {
    public:
        explicit TBusy(TDLSQLiteDatabase& database) : FRunning(database.FRunning, true) {}

    private:
        QScopedValueRollback<bool> FRunning;
    };

    Q_INVOKABLE explicit TDLSQLiteDatabase(QObject* owner = nullptr);
    ~TDLSQLiteDatabase() override;

    TSQLEvent BeforePrepare, BeforeExecute, AfterExecute;
    TSQLAfterEvent AfterPrepare;
    TProgressEvent OnProgress;
    TProfileEvent OnProfile;
    /// SchemaVersion, DataVersion or TotalChanges have changed.
    TNotifyEvent OnChange;
    TNotifyEvent OnLoadExtension;

    // Settings, opening and keys: Database.cpp
    TSQLite3Driver* GetSQLite3Driver() const { return FSQLite3Driver; }
    /// Not owned; it must stay loaded while the connection is open.
    void SetSQLite3Driver(TSQLite3Driver* driver);
    const QString& GetFileName() const { return FFileName; }
    void SetFileName(const QString& fileName);
    bool GetOpenReadOnly() const { return FOpenReadOnly; }
    void SetOpenReadOnly(bool value);
    bool GetAutoInstallGenericCollations() const { return FAutoInstallGenericCollations; }
    virtual void SetAutoInstallGenericCollations(bool value);
    /// Lets views and triggers load libraries too. Off after every opening; a statement whose own text calls
    /// load_extension needs no such leave.
    bool GetLoadExtensionEnabled() const { return FLoadExtensionEnabled; }
    void SetLoadExtensionEnabled(bool value);
    int GetDefaultFieldSize() const { return FDefaultFieldSize; }
    void SetDefaultFieldSize(int value) { FDefaultFieldSize = value; }
    bool GetKeepConnection() const { return true; }
    bool GetShowWaitCursor() const { return FShowWaitCursor; }
    void SetShowWaitCursor(bool value) { FShowWaitCursor = value; }
    TStringOptions GetStringOptions() const { return FStringOptions; }
    void SetStringOptions(TStringOptions value) { FStringOptions = value ? value : soUseMemo; }
    TDLTypeMappings& GetTypeMappings() { return FTypeMappings; }
    void SetTypeMappings(const TDLTypeMappings& value) { FTypeMappings = value; }
    TSQLiteDatabaseParams* GetDatabaseParams() { return &FDatabaseParams; }

    bool GetConnected() const override { return FConnection != nullptr; }
    sqlite3* GetHandle() const { return FConnection ? FConnection->Handle() : nullptr; }
    TDatabaseStatus GetStatus() const;
    bool Exists() const;
    /// Leaves the new file open, without connect events. An encrypted file keeps the library's page size.
    void CreateDatabase(int autoVacuum, int pageSize, const QString& encoding, const QByteArray& encryptionKey);
    TEncoding GetEncoding();
    /// Empty for a plain file.
    QByteArray GetEncryptionKeys(const QString& schema) const { return FEncryptionKeys.value(schema); }
    /// While closed, the key to open with. While open it re-keys the file, and raises unless that worked.
    void SetEncryptionKeys(const QString& schema, const QByteArray& value);

    // Changes and locks: DatabaseChanges.cpp
    /// Versions and total changes are what the last CheckChanges saw. Rollbacks change the data version too.
    const QString& GetSchemaVersion() const { return FChecked.SchemaVersion; }
    const QString& GetDataVersion() const { return FChecked.DataVersion; }
    qint64 GetCheckedTotalChanges() const { return FChecked.TotalChanges; }
    /// Counts ROLLBACK, ROLLBACK TO and the failures that have ended a transaction.
    qint64 GetRollbackCount() const { return FRollbackCount; }
    /// Asks SQLite now, and reads every file.
    QString GetSchemaVersions() { return ReadVersions("schema_version"); }
    QString GetSchemaVersionOf(const QString& schema) { return ReadVersion(schema, "schema_version"); }
    /// Schema and data version of one schema, which leaves the other files alone.
    QString GetVersionsOf(const QString& schema);
    qint64 GetTotalChanges() const;
    qint64 GetChanges() const;
    qint64 GetLastInsertRowID() const;
    bool HasPendingChanges();
    /// Fires OnChange if there is reason to. It never waits: a locked file is looked at again a second later.
    void CheckChanges();
    void DisableChangeNotifications() { ++FChangeLockCount; }
    void EnableChangeNotifications();
    /// Drops what is remembered of the schema if another program has changed that.
    void ForgetStaleSchema();
    /// Releases the read locks of open statements; that happens by itself after a second of idleness.
    void ResetHandles();
    /// While the handle is active, nobody can lock us out of the schema's file or change what we see of it.
    /// Null for a schema that is gone.
    std::unique_ptr<TSQLHandle> LockForReading(const QString& schema);
    bool HoldsReadLock() const;
    /// When rows were last read from a statement that stayed open; 0 once the locks have been released.
    TDateTime GetLastLockTime() const;

    // Statements: DatabaseStatements.cpp
    /// A statement is running, or a TBusy lives: the caller has been reached from the midst of their work.
    bool IsBusy() const { return FRunning; }
    /// Raises unless a statement could run now.
    void CheckReady() const;
    /// Stops the statement that is running, if there is one.
    void Interrupt();
    std::unique_ptr<TSQLHandle> CreateSQLHandle(const QString& sql);
    /// Prepares the handle's next statement.
    void Prepare(TSQLHandle& handle);
    /// A handle with the first statement of the text prepared.
    std::unique_ptr<TSQLHandle> PrepareSQL(const QString& sql);
    /// The same, but null when SQLite does not accept the text.
    std::unique_ptr<TSQLHandle> TryPrepareSQL(const QString& sql);
    /// Runs the prepared statement and finalizes it; a query stops at its first row.
    void ExecuteNext(TSQLHandle& handle);
    /// Runs a script. The parameters or values serve each of its statements.
    void Execute(const QString& sql) { Execute(sql, TParams()); }
    void Execute(const QString& sql, const TParams& params);
    void Execute(const QString& sql, const QVariantList& values);
    /// Goes on from where the statement stands, for as long as `onRow` answers true.
    TReadResult ReadRows(TSQLHandle& handle, const std::function<bool()>& onRow);
    /// Shows the first row of a query that is asked again and again to `read`; false without a row.
    /// The query stays prepared and is left out of the profile.
    bool ReadRow(const QString& sql, const QVariantList& values, const TRowVisitor& read = {});
    /// The first value of that row; Null without one.
    QVariant ReadValue(const QString& sql, const QVariantList& values = {});
    void BindParams(TSQLHandle& handle, const TParams& params);
    /// With their prefixes, and empty for a bare "?". None when the statement does not prepare.
    QStringList GetParamNames(const QString& sql);
    TParams CreateParams(const QString& sql);

    // These use the first statement of the text only.
    /// Empty while closed.
    QString GetStringValue(const QString& sql, const QVariantList& values = {});
    QStringList GetValues(const QString& sql, const QVariantList& values = {});
    TRecordSet GetRecordSet(const QString& sql);
    /// 0 for a statement that gives no rows; `bind` supplies the parameters.
    qint64 GetRecordCount(const QString& sql, const TBinder& bind = {});
    /// Only prepares.
    bool IsValidSQL(const QString& sql) { return TryPrepareSQL(sql) != nullptr; }
    void CheckValidSQL(const QString& sql) { PrepareSQL(sql); }
    bool HasSQLCursor(const QString& sql);
    static bool IsSelectSQL(const QString& sql);
    static bool IsSimpleSelect(const QString& sql);
    static bool HasOrderBy(const QString& sql);
    QStringList GetFieldNamesFromSQL(const QString& sql) { return PrepareSQL(sql)->ColumnNames(); }
    QStringList GetFieldNamesFromTable(const QString& tableName);
    ESQLiteException CreateError(const QString& message, int errorCode = SQLITE_OK, const QString& sql = {}) const;
    void CheckError(int errorCode, const QString& sql = {}) const;

    // Transactions, schemas and pragmas: DatabaseTransactions.cpp
    bool GetInTransaction() const override;
    void BeginTransaction() override;
    void Commit() override { EndTransaction("COMMIT"); }
    void Rollback() override { EndTransaction("ROLLBACK"); }
    /// A transaction is open that has neither read nor written the schema's file ("main" by default). Nothing that
    /// the user has not asked for may read it then: that would shut other programs out, or make our writes fail.
    bool IsTransactionUntouched(const QString& schema = {}) const;
    /// A write has been refused with the advice to roll back, because another program has written since the open
    /// transaction first read the file.
    bool IsTransactionOutdated() const { return GetInTransaction() && FTransactionOutdated; }
    /// Runs `work` in a savepoint; outside a transaction in one of its own, which first waits for other writers.
    /// Whatever fails, that has ended afterwards, and the first failure is passed on. Changes that cannot be
    /// committed are rolled back; where they were to be kept, that refusal is the failure.
    void RunInSavepoint(const std::function<void()>& work, TOnFailure onFailure = TOnFailure::RollBack);
    /// Forgets their names; SQLite keeps the savepoints themselves.
    void ClearSavepoints() { FSavepoints.Clear(); }
    QStringList GetSavepointNames() const { return FSavepoints.Names(); }
    int GetSavepointCount() const { return int(FSavepoints.Names().size()); }
    QString GetSavepoint(int index) const;
    void Attach(const QString& fileName, const QString& alias, const QByteArray& encryptionKey = {});
    void Detach(const QString& alias);
    void RefreshDatabaseList();
    const QList<TOpenSchema>& GetDatabases() const { return FDatabases; }
    QStringList GetDatabaseNames() const;
    bool IsKnownDatabase(const QString& name) const;
    bool GetDatabaseReadOnly(const QString& schema) const;
    int GetPragmaCount() const { return FPragmas.Count(); }
    const TSQLitePragmaOption* GetPragma(int index) const { return FPragmas.GetItems(index); }
    const TSQLitePragmaOption* GetPragmaByName(const QString& name) const { return FPragmas.GetByName(name); }
    QStringList GetCollations(const QString& schema = {});

    // Copies and checks: DatabaseBackup.cpp
    /// Copies "main" and answers SQLite's result code, which is 0 after cancelling too. It gives up when a
    /// lock lets nothing through for `patience`. Between the steps statements may run, but nobody may close.
    /// A WAL file is copied as it was at the start. Any other is locked against writers once they have made the
    /// copy start anew a few times.
    int Backup(const QString& fileName, const TProgressProc& progress,
               std::chrono::milliseconds patience = std::chrono::seconds(10));
    QString IntegrityCheck();

    // The catalog: DatabaseCatalog.cpp. Lists are sorted, their names quoted where they need to be.
    QStringList GetTableNames(const QString& schema, const TNameListOptions& options = {});
    QStringList GetViewNames(const QString& schema, const TNameListOptions& options = {});
    QStringList GetIndexNames(const QString& schema, const TNameListOptions& options);
    QStringList GetTriggerNames(const QString& schema, const TNameListOptions& options);
    /// Of all open schemas, qualified outside "main".
    QStringList GetTableNames(TSystemObjects system = TSystemObjects::Skip);
    QStringList GetViewNames();
    QStringList GetIndexNames(TSystemObjects system = TSystemObjects::Skip);
    QStringList GetTriggerNames();
    /// Of one table.
    QStringList GetIndexNames(const QString& tableName);
    QStringList GetTriggerNames(const QString& tableName);
    QStringList GetTemporaryTriggerNames(const QString& tableName);

    /// The stored CREATE text, or empty. With an owner, the object is looked for in the owner's schema.
    QString GetObjectDDL(const QString& ownerName, const QString& objectName);
    QString GetTriggerDDL(const QString& ownerName, const QString& objectName, bool isTemporary);
    bool IsTempTrigger(const QString& triggerName);
    bool TableExists(const QString& tableName) override { return CatalogHas("table", tableName); }
    bool ViewExists(const QString& viewName) { return CatalogHas("view", viewName); }
    /// Here the case of the name counts.
    bool ObjectExists(const QString& objectName);
    static bool IsTemporaryTable(const QString& tableName);
    static bool IsTemporaryView(const QString& viewName) { return IsTemporaryTable(viewName); }
    static bool IsSystemTable(const QString& tableName);
    bool IsOrdinaryTable(const QString& objectName);
    bool IsVirtualTable(const QString& tableName) { return !GetModuleName(tableName).isEmpty(); }
    /// In small letters; empty unless the table is virtual.
    QString GetModuleName(const QString& tableName);
    bool IsFtsVirtualTable(const QString& tableName);
    bool IsFtsShadowTable(const QString& tableName);
    bool IsRtreeShadowTable(const QString& tableName);
    bool CanModifyTable(const QString& tableName);
    QString GetUniqueTableName(const QString& schema, const QString& prefix);
    /// The name for a statement: quoted, and with "main" where a temporary table would hide the one meant.
    QString QuoteTableName(const QString& tableName);
    void DropTable(const QString& tableName) override { Execute("drop table " + QuoteTableName(tableName)); }
    void DropView(const QString& viewName) override { Execute("drop view " + QuoteTableName(viewName)); }

    // Columns, keys and indexes: DatabaseFields.cpp
    TTableShape GetTableShape(const QString& tableName);
    bool IsWithoutRowID(const QString& tableName) { return GetTableShape(tableName).WithoutRowID; }
    QStringList GetRowIDFields(const QString& tableName) { return GetTableShape(tableName).RowIDNames; }
    QString GetRowIDFieldName(const QString& tableName) { return GetRowIDFields(tableName).value(0); }
    bool IsRowIDField(const QString& tableName, const QString& fieldName);
    /// The row id, else the primary key: a list separated by ";".
    QString GetKeyFieldNames(const QString& tableName);
    /// The primary key first.
    QList<TIndexRecord> GetIndexes(const QString& tableName);
    /// An empty index name means the primary key.
    QStringList GetIndexFields(const QString& tableName, const QString& indexName);
    void UpdateIndexDefs(const QString& tableName, TIndexDefs& indexDefs);
    /// Without fields, all columns. The row id comes first, under its own name.
    QString GetSelectSQL(const QString& tableName, const QStringList& fields = {});
    /// The columns that an INSERT can fill.
    TFieldRecordArray GetFields(const QString& tableName);
    /// A field that the dataset has already keeps its type and size.
    TFieldRecordArray GetFieldRecs(const TDataSet* dataSet, const TSQLHandle& handle);
    TFieldRecordArray GetFieldsFromSQL(const QString& sql) { return GetFieldRecs(nullptr, *PrepareSQL(sql)); }
    /// One field record for each result column of a SELECT, with its table, and the tables with their keys.
    TSelectInfo GetFieldInfoFromSQL(const QString& sql);
    /// The same for what GetSelectSQL makes of these arguments, but for a full-text table; nothing is parsed.
    TSelectInfo GetFieldInfoFromTable(const QString& tableName, const QStringList& fields);
    /// The filter as a condition on the rows of `selectSQL`; empty when the dataset has to filter itself.
    QString FixFilterExpression(const QString& filter, const TDataSet& dataSet, const QString& selectSQL);
    TMappedType SQLStrToDataType(const QString& declaredType) const;
    QString DataTypeToSQLStr(TFieldType dataType, int size = 0, int precision = 0) const;
    bool SupportsDataType(TFieldType dataType) const { return FTypeMappings.SupportsDataType(dataType); }

    // Writing rows: DatabaseRows.cpp
    /// Only a TDLDataSet can leave its Nulls out, so that the table's defaults apply.
    TRowChange InsertCurrentRecord(TDataSet& dataSet, const QString& tableName, TInsertNulls nulls);
    TRowChange InsertCurrentRecord(IZentDataSet& dataSet, const QString& tableName);
    void InsertDataSet(TDLDataSet& dataSet, const QString& tableName, TInsertNulls nulls);
    TRowChange PerformInsert(TDLSQLDataSet& dataSet, const QString& tableName);
    /// Sets the modified fields; empty when there is none, and so nothing ran.
    std::optional<TRowChange> PerformUpdate(TDLDataSet& dataSet, const QString& tableName);
    TRowChange PerformDelete(TDLDataSet& dataSet, const QString& tableName);
    /// The condition that finds the current record as it was before editing; empty without a key.
    static QString GetKeyWhereClause(TDLDataSet& dataSet);
    /// A list of names separated by ";" as a list of columns for a statement.
    static QString FormatFieldsList(const QString& value);

protected:
    enum class TOpenMode { Existing, Create };

    void DoConnect() override;
    void DoDisconnect() noexcept override;
    void CheckCanDisconnect() const override;
    virtual void InternalOpen(TOpenMode mode);
    void CheckConnected() const;
    virtual void DoBeforeExecute(const TSQLHandle& handle);
    virtual void DoAfterExecute(const TStatementInfo& info);
    virtual void EncryptionKeyChanged() {}
    /// Our other connections to the file, whose read locks would make a write fail. Null for none.
    virtual TWorkerConnections* GetWorkerConnections() const { return nullptr; }
    /// Checks once, however often it is asked meanwhile.
    void CheckChangesAfter(std::chrono::milliseconds delay);
    /// Answers what `call` answers; only during it may libraries be loaded.
    int WithExtensionLoading(const std::function<int()>& call);

private:
    friend class TSQLHandle;

    struct TVersions {
        QString SchemaVersion;
        QString DataVersion;
        qint64 TotalChanges = 0;

        bool operator==(const TVersions&) const = default;
    };
    /// An INSERT that writes all the columns that it was asked for, whatever their values.
    struct TPlainInsert {
        QString TableName;
        QStringList Columns;
        QString SQL;
    };
    using TCatalogKey = std::pair<QString, QString>;
    using TNameLister = QStringList (TDLSQLiteDatabase::*)(const QString&, const TNameListOptions&);

    void OpenFile(TOpenMode mode);
    void CheckIsDatabase();
    void ObeyKeyPragma(const TKeyPragma& pragma);
    void ChangeKey(const TOpenSchema& schema, const TKeyPragma& pragma);
    static int ProgressCallback(void* self) noexcept;
    static void ProfileCallback(void* self, const char* sql, sqlite3_uint64 nanoseconds) noexcept;

    QString ReadVersion(const QString& schema, const QString& pragma);
    QString ReadVersions(const QString& pragma, const std::optional<QString>& known = {});
    QString ReadDataVersions(const std::optional<QString>& known = {});
    std::optional<TVersions> TryReadVersions();
    void SetChecked(const TVersions& versions);
    void MarkCommitted();
    void NoteRollback();
    void ForgetSchema();
    void TrackStatement(const TStatementInfo& info);
    void TrackSchemaList(const TStatementInfo& info);
    void TrackPragma(const TStatementInfo& info);
    void ResetHandlesBefore(const TSQLHandle& next);
    void ReleaseIdleLocks();

    template <class Call>
    int RunMarked(Call call);
    int InternalPrepare(TSQLHandle& handle);
    bool Step(TSQLHandle& handle);
    int StepWithCare(TSQLHandle& handle);
    bool ReportProgress();
    void RunToEnd(TSQLHandle& handle);
    void RunQuery(const QString& sql, const QVariantList& values, const std::function<void(TSQLHandle&)>& readRows);
    std::shared_ptr<TSQLHandle> PrepareCached(const QString& sql, const QVariantList& values);
    void FinalizeWhenIdle(sqlite3_stmt* statement) noexcept;
    void FinalizeOrphans() noexcept;

    static int CommitCallback(void* self) noexcept;
    bool MayHaveWritten(const TOpenSchema& schema) const;
    void CheckInPlace(const TOpenSchema& schema) const;
    void CheckNoTransaction() const;
    void EndTransaction(const QString& sql);
    const TOpenSchema* FindSchema(const QString& name) const;

    QStringList QueryCatalog(const QString& schema, const QString& select, const QString& condition,
                             const QVariantList& values);
    bool CatalogHas(const QString& type, const QString& objectName);
    QStringList GetObjectNames(const QString& schema, const QString& type, const TNameListOptions& options);
    QStringList GetNamesOnTable(const QString& schema, const QString& type, const QString& table);
    QStringList GetNamesOfAllSchemas(TNameLister list, TSystemObjects system);
    QString GetStoredDDL(const QString& schema, const QString& name);
    QString FindSchemaOf(const QString& name);

    enum class TSelectKind { OneTable, Other };
    TSelectInfo ResolveSelectInfo(TSelectInfo info, const QString& sql, TSelectKind kind);

    TRowChange ChangeRow(const QString& sql, const QVariantList& values);
    TRowChange InsertRow(const QString& tableName, const QStringList& columns, const QVariantList& values);

    QPointer<TSQLite3Driver> FSQLite3Driver;
    QString FFileName;
    QHash<QString, QByteArray> FEncryptionKeys;
    TDLTypeMappings FTypeMappings = DefaultTypeMappings();
    TSQLiteDatabaseParams FDatabaseParams{*this};
    TSQLitePragmaOptions FPragmas{*this};
    TStringOptions FStringOptions = soUseMemo;
    int FDefaultFieldSize = 50;
    bool FOpenReadOnly = false;
    bool FShowWaitCursor = true;
    bool FAutoInstallGenericCollations = false;
    bool FLoadExtensionEnabled = false;

    std::unique_ptr<TRawConnection> FConnection;
    QList<TOpenSchema> FDatabases;
    TSavepointList FSavepoints;
    bool FOpening = false;
    bool FCorruptedFile = false;
    bool FBackupRunning = false;
    /// Stands in for what a library before 3.34 cannot tell: that the open transaction may have touched a file.
    bool FTransactionUsed = false;
    bool FTransactionOutdated = false;

    QList<TSQLHandle*> FSQLHandles;
    QHash<QString, std::shared_ptr<TSQLHandle>> FCachedHandles;
    /// Statements whose owners let go of them while another one was running.
    QList<sqlite3_stmt*> FOrphans;
    std::exception_ptr FCallbackFailure;
    bool FRunning = false;
    bool FProfiling = true;
    int FStepCounter = 0;
    int FNoWaitingCount = 0;
    int FBusyTimeout = 0;
    QTimer FLockTimer;
    QElapsedTimer FSinceLastRead;
    /// While idle statements are being reset: for how long they have stood on a row.
    sqlite3_uint64 FIdleNanoseconds = 0;
    int FReaderCount = 0;

    TVersions FChecked;
    TVersions FCommitted;
    qint64 FRollbackCount = 0;
    int FChangeLockCount = 0;
    QTimer FCheckTimer;

    /// What is remembered of the schema, and the versions for which it is known to hold.
    QString FCachedSchemaVersion;
    QHash<TCatalogKey, QString> FDDLCache;
    QHash<TCatalogKey, TTableShape> FTableShapes;
    std::optional<TEncoding> FEncoding;
    /// Building the text anew for each of many rows would cost more than writing them.
    std::optional<TPlainInsert> FLastInsert;
};

/// 3 or 2 by the file's first bytes; 0 for any other file, an encrypted one too, and for none.
int GetSQLiteFileVersion(const QString& fileName);
