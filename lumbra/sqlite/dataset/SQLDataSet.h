#pragma once

#include "lumbra/core/dataset/BufferedData.h"
#include "lumbra/core/dataset/DataSet.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/RowLoader.h"
#include "lumbra/sqlite/dataset/SQLiteRecData.h"
#include "lumbra/sqlite/dataset/SortedRows.h"

struct TRowKey;
struct TShownRow;

/// The rows of one SQLite statement, a window of them at a time. A plain SELECT of one table also carries the
/// row id as a hidden field, and can be edited: each post is one statement, in no transaction of its own.
/// Of a script all statements are run and the last one is shown; a refresh or a filter repeats no write. Main thread.
/// Rows that cannot be read because the connection is busy or the file locked raise ELoadRefused, and the
/// controls are told when they can. Where the file is damaged the rows seem to end, and the program's exception handler
/// hears of it once. Any other failure to read, or one before the first row, closes the dataset.
class TDLSQLDataSet : public TDLDataSet {
    Q_OBJECT
    Q_PROPERTY(TDLSQLiteDatabase* Database READ GetDatabase WRITE SetDatabase)
    Q_PROPERTY(QString OrderClause READ GetOrderClause WRITE SetOrderClause)
    Q_PROPERTY(bool KeepOrderClause READ GetKeepOrderClause WRITE SetKeepOrderClause)
    Q_PROPERTY(bool SmartBuffering READ GetSmartBuffering WRITE SetSmartBuffering)
    Q_PROPERTY(bool RefreshAfterInsert READ GetRefreshAfterInsert WRITE SetRefreshAfterInsert)
    Q_PROPERTY(bool AllowPreprocess READ GetAllowPreprocess WRITE SetAllowPreprocess)
    Q_PROPERTY(bool RecordCounting READ GetRecordCounting WRITE SetRecordCounting)
    Q_PROPERTY(bool InsertNulls READ GetInsertNulls WRITE SetInsertNulls)
    Q_PROPERTY(bool CacheBlobs READ GetCacheBlobs WRITE SetCacheBlobs)
public:
    explicit TDLSQLDataSet(QObject* owner = nullptr);
    ~TDLSQLDataSet() override;

    TDLSQLiteDatabase* GetDatabase() const { return FDatabase; }
    /// Not owned. Another one cancels the edit in progress and closes the dataset.
    void SetDatabase(TDLSQLiteDatabase* database);
    /// Raises without a connection, and opens one that is closed.
    void CheckDatabase();
    const QString& GetSQLStr() const { return FSQLStr; }
    /// Another text closes the dataset.
    void SetSQLStr(const QString& sql);
    /// The statement that was opened, with its hidden column.
    const QString& GetCurrentSQL() const { return FCurrentSQL; }

    const QString& GetOrderClause() const { return FOrderClause; }
    /// A whole ORDER BY clause, or empty. One that SQLite does not accept is ignored. When the user stops the sort of a
    /// table, the former order stays in force and EAbort is raised.
    void SetOrderClause(const QString& clause);
    /// Whether SQLite accepts the clause behind the open statement.
    bool IsValidOrder(const QString& clause) const;
    /// Closing and opening forget the clause, unless this is set; each opening clears it. Refresh keeps it.
    bool GetKeepOrderClause() const { return FKeepOrderClause; }
    void SetKeepOrderClause(bool value) { FKeepOrderClause = value; }
    bool GetSmartBuffering() const { return FSmartBuffering; }
    void SetSmartBuffering(bool value);
    bool GetRefreshAfterInsert() const { return FRefreshAfterInsert; }
    /// Switch it off for bulk inserts: until it is on again, new rows are not read back and stay where they
    /// were put.
    void SetRefreshAfterInsert(bool value);
    /// Whether the statement may be given its hidden row id.
    bool GetAllowPreprocess() const { return FAllowPreprocess; }
    void SetAllowPreprocess(bool value) { FAllowPreprocess = value; }
    /// Counts all rows at opening, instead of learning the count at the last row.
    bool GetRecordCounting() const { return FRecordCounting; }
    void SetRecordCounting(bool value) { FRecordCounting = value; }
    bool GetInsertNulls() const { return FInsertNulls; }
    void SetInsertNulls(bool value) { FInsertNulls = value; }
    /// As Append, but this one record stores the Nulls that it is given instead of the table's defaults, whatever
    /// InsertNulls says.
    void AppendKeepingNulls();
    bool NewRecordKeepsNulls() const { return FInsertNulls || FKeepsNulls; }

    /// The open statement writes or is a pragma. A refresh keeps its rows, and nobody should open it again unasked.
    bool GetRunsOnce() const { return GetActive() && FRunsOnce; }
    /// The connection's RunInSavepoint for work on these rows. A pending edit is posted first and so stays out of it.
    /// After a failure the edit in progress is cancelled, and the rows are read anew once the savepoint has ended.
    /// Nobody else can write meanwhile, so `work` may compare all rows before it changes the first; posts and deletes
    /// then go by the key alone.
    void RunInSavepoint(const std::function<void()>& work, TOnFailure onFailure = TOnFailure::RollBack);

    /// The last read was interrupted: the rows seem to end where it stopped.
    bool GetAborted() const { return FAborted; }
    void Abort() { FAborted = true; }
    /// Damage of the file has ended the rows before their time.
    bool GetDamaged() const { return FReadFailure != nullptr; }
    /// Raises the failure that told of it, if there is one.
    void CheckReadable() const;
    /// How many rows are known to exist.
    qint64 GetLastRecNo() const { return GetStore() ? GetStore()->GetLastRecNo() : 0; }
    void SetLastRecNo(qint64 count);
    bool ValidRecordCount() const override { return FEofReached; }
    qint64 GetUnfilteredCount() const override;
    bool GetServerFilter() const override { return FServerFilter; }
    bool Sortable() const override;
    TRecordPage ReadPage(qint64 first, int count) override;
    qint64 GetPageLimit() const override { return GetStore() ? GetStore()->GetFittingRows() : 1; }
    std::optional<qint64> SearchStore(const TRecordKey& key) override;
    bool CanLookUpKey() const override { return FKeyedRows || FSortedRows; }
    std::optional<qint64> LookUpKey(const TDLRecData& record) override;
    /// The rows are those of a sorted table, so that RefreshInPlace takes no time to speak of, unlike Refresh.
    bool CanRefreshInPlace() const { return FSortedRows && !FiltersItself(); }
    /// Refresh without a new sort: the rows of a sorted table get their present values and keep their places.
    void RefreshInPlace();
    /// How much of the connection's TotalChanges is due to posts and deletes whose whole effect is on show.
    qint64 GetPostedChanges() const { return FPostedChanges; }

    /// Of a plain SELECT; otherwise empty. The field records are in the order of the result's columns.
    const TTableInfoRecs& GetTableInfoRecs() const { return FSelectInfo.Tables; }
    const TFieldInfoRecs& GetFieldInfoRecs() const { return FSelectInfo.Fields; }
    /// One for each key column, where their own collations might take two rows for one; otherwise none.
    const QStringList& GetKeyCollations() const { return FKeyCollations; }
    /// Empty for a column that is an expression.
    QString GetDeclaredType(const TField& field);
    /// As an SQL expression; empty for a column without one.
    QString GetDefaultValue(const TField& field);
    /// The field shows the row id under one of its own names, and no column of the table.
    bool IsRowIDField(const TField& field) const { return FTableShape.IsRowIDName(field.GetOrigin()); }
    /// The same, or the field shows an INTEGER PRIMARY KEY. SQLite numbers new rows itself where it is left out.
    bool HoldsRowID(const TField& field) const { return FTableShape.HoldsRowID(field.GetOrigin()); }
    /// An emptied cell stands for none there: of a foreign key, and of a column in which no two records may have the
    /// same value, but any number may have none.
    bool IsNullWhenEmpty(const TField& field) const;

    /// The whole value as it is stored, whatever the field's type.
    QVariant GetActualValue(const TField& field);
    /// While editing: writes a stored value in its own storage class, whatever the field's type.
    void SetActualValue(TField& field, const QVariant& value);
    QVariant GetActualOldValue(const TField& field);
    QString GetActualDisplayValue(const TField& field) const;
    QString GetGUIDFieldAsString(const TField& field, TTextQuoting quoting) const override;
    TNumTimeType GetNumTimeType() const override { return StorageOptions().NumTimeType; }
    TFieldType DataTypeToSupportedDataType(TFieldType dataType) const override;
    bool RequestFullData(const TField& field) override;
    bool RecordStillExists() override;
    bool CanReloadField(const TField& field) const override;

    /// For TShownRow.
    QList<size_t> GetDigests(const TRecordBuffer& record) const;
    /// The row as it is stored now; none when it is gone. A row of a view is known by its values alone, so one that is
    /// gone has perhaps been changed, which raises.
    std::optional<TShownRow> ReadAsStored(const TBookmark& bookmark);
    /// Raises unless the row is there, and these fields hold what they showed.
    void CheckUnchanged(const TShownRow& row, const QList<TField*>& fields);
    /// The current row as it was before editing: its key, and what these fields showed. Others may have written since.
    TRowKey GetRowAsShown(const QList<const TField*>& fields) const;

protected:
    /// Runs all statements of SQLStr without opening, and without parameters.
    void ExecuteAll();
    /// Gives its parameters to the statement, or to one that is built around it.
    virtual void BindStatement(TSQLHandle& /*handle*/) {}
    /// What is known of the statement's columns; empty unless they are plain columns of one table.
    virtual TSelectInfo AnalyseStatement(const QString& sql);
    /// For rows that are those of one table, each of which its key finds.
    virtual const TKeyedQuery* GetKeyedQuery() const { return nullptr; }
    /// The same for columns that are known already.
    static TSelectInfo KeepIfPlain(const TSelectInfo& info);
    /// Takes the text that Initialize has built, and whether it carries the filter.
    void SetBuiltSQL(const QString& sql, bool carriesFilter);
    /// The filter as a condition on the rows of `selectSQL`; empty when there is none that SQLite can run.
    QString GetFilterCondition(const QString& selectSQL);
    /// Leaves the field that holds the row id visible or not, and creates it if it is missing.
    void ProvideRowIDField(const QString& name, bool visible);

    void Notification(QObject* removed) override;
    void InternalOpen() override;
    void InternalClose() override;
    void DoBeforeClose() override;
    void Reload() override;
    void InternalInitFieldDefs() override;
    void AfterCreateFields() override;
    std::unique_ptr<TFieldDefs> CreateFieldDefs() const override;
    std::unique_ptr<TDLDataSetData> CreateDataSetData() override;
    TDLRecDataClass GetRecDataClass() const override { return RecDataClassOf<TDLSQLiteRecData>; }
    void InternalFirst() override;
    void InternalInsert() override;
    void CalcRecordCount() override;
    std::vector<qint64> FindAccepted(const QList<TField*>& fields, const TRecordTest& accepts) override;
    bool DoCustomLike(const QVariant& source, const QVariant& pattern) override;
    std::optional<qint64> WriteRecord(qint64 position) override;
    void EraseRecord(qint64 position) override;
    bool LocatesInsertedRecord() const override { return FRefreshAfterInsert; }
    bool KeepRejectedRecord() override;

private:
    using TRecords = std::vector<std::unique_ptr<TDLSQLiteRecData>>;

    // Opening: SQLDataSet.cpp
    TDLBufferedData* GetStore() const { return static_cast<TDLBufferedData*>(GetDataSetData()); }
    TDLSQLiteRecData* GetActiveRow() const { return static_cast<TDLSQLiteRecData*>(GetActiveRecord()); }
    std::unique_ptr<TDLSQLiteRecData> CreateRow();
    void DatabaseDisconnecting(QObject* sender);
    QString GetSchema() const;
    void RemoveHiddenFields();
    std::unique_ptr<TSQLHandle> RunUpToLastStatement();
    void PreprocessSQL();
    void InitializeFieldDefs(const TSQLHandle& handle);
    void UpdateKeyFields();
    void UseViewColumnsAsKey();
    void PrepareLoader();
    void DropRowSource();
    std::unique_ptr<TSQLHandle> LockAnew();
    void DropWindow();

    // Reading: SQLDataSetReading.cpp
    QList<int> GetKeyColumns() const;
    std::unique_ptr<TSortedRows> CreateSortedRows(const QString& orderClause) const;
    void ChooseRowSource(std::unique_ptr<TSortedRows> sorted);
    QString GetOrderedSQL() const;
    std::unique_ptr<TSQLHandle> OpenStatement(const QString& sql);
    TRowRange GetWindow() const;
    void LoadRecords(TDLBufferedData* store, qint64 offset, qint64 limit);
    TReadResult ReadRange(TRowRange range);
    TReadResult ReadTableRows(TRowRange range);
    TReadResult ReadInSequence(TRowRange range);
    TReadResult ReadKeptRows(TRowRange range);
    void CheckColumns(const TSQLHandle& row) const;
    std::unique_ptr<TDLSQLiteRecData> LoadRow(const TSQLHandle& row, qint64 position);
    bool AddRow(const TSQLHandle& row, qint64 position);
    void FollowSortedRows();
    void SetRecordCount(qint64 count);
    void UpdateRecordCount();
    void WhileReading(const std::function<void()>& read);
    void ReadUpToDamage(const std::function<void()>& read);
    void RetryRefusedLoad();
    bool LoadFieldByPosition(const TField& field);

    // Searching: SQLDataSetSearching.cpp
    using TSearch = std::function<std::optional<qint64>()>;
    bool AreColumns(const QList<TField*>& fields) const;
    std::optional<QVariantList> ToStoredKey(const TRecordKey& key) const;
    QVariantList StoredKeyOf(const TDLRecData& record) const;
    std::optional<QVariantList> FindStoredKey(const QVariantList& key);
    std::optional<qint64> PositionOf(const QVariantList& key);
    std::optional<qint64> Search(const TSearch& search);
    bool BringIntoWindow(qint64& position, const TSearch& search, const TRecordTest& isWanted);
    std::optional<qint64> SearchByKey(const TRecordKey& key, const QVariantList& storedKey);
    std::optional<qint64> SearchByScan(const TRecordKey& key);
    std::vector<qint64> ScanRows(const QList<TField*>& fields, const TRecordTest& accepts);

    // Writing: SQLDataSetWriting.cpp
    std::optional<qint64> InsertRecord(qint64 position);
    void DropOutdatedRows();
    std::optional<QVariantList> KeepRow(const QVariantList& key);
    std::optional<qint64> UpdateStoredRecord(qint64 position);
    std::optional<qint64> PlaceRecord(qint64 position, const std::optional<QVariantList>& key,
                                      const QVariantList& formerKey);
    bool NeedsReadBack(const TRowChange& change) const;
    bool HasAmbiguousKey() const;
    void CheckRowCanBeNamed();
    void CheckRowIDStillHolds();
    void CheckViewHasRow();
    [[noreturn]] void FailUnwritten(const QList<const TField*>& fields, const QString& refusal);
    void RequireShownValues(TRowKey& row, const QList<const TField*>& fields) const;
    bool RowExists(const TRowKey& key);
    void DropMisplacedRows();
    void NoteRowRemoved(const QVariantList& key, qint64 position);
    void NoteOwnChange(const TRowChange& change);
    void SetRowID(const QVariant& rowID);
    QList<const TField*> GetColumnFields() const;
    QList<const TField*> GetModifiedFields() const;
    bool ReadBack(const QList<const TField*>& fields, const TRowKey& key, TBlobLoading blobs);

    TDLSQLiteDatabase* FDatabase = nullptr;
    QString FSQLStr;
    QString FOrderClause;
    bool FKeepOrderClause = false;
    bool FSmartBuffering = true;
    bool FRefreshAfterInsert = true;
    bool FAllowPreprocess = true;
    bool FRecordCounting = false;
    bool FInsertNulls = false;
    /// Of the record that is being inserted.
    bool FKeepsNulls = false;

    // What opening has found out
    QString FCurrentSQL;
    /// The last statement of a script of several, which is all that a reload runs.
    QString FEndOfScript;
    QString FSchemaVersion;
    bool FServerFilter = false;
    TSelectInfo FSelectInfo;
    QStringList FColumnNames;
    TRowLoader FLoader;
    /// The table or view that posts go to; empty for none.
    QString FInternalTableName;
    TTableShape FTableShape;
    QStringList FKeyCollations;
    bool FIsView = false;
    /// A write may delete other rows without SQLite counting them: ON CONFLICT REPLACE.
    bool FMayReplaceRows = false;

    // The rows come from one of these four.
    std::unique_ptr<TKeyedRows> FKeyedRows;
    std::unique_ptr<TSortedRows> FSortedRows;
    std::unique_ptr<TSQLHandle> FSingleSQLHandle;
    /// All rows of a statement that must not run twice, once it has run.
    std::optional<TRecords> FKeptRows;

    /// Fetches deferred values where no key finds their row.
    std::unique_ptr<TSQLHandle> FValueReader;
    QTimer FRetryTimer;
    qint64 FPostedChanges = 0;
    bool FRunsOnce = false;
    bool FEofReached = false;
    bool FCounted = false;
    bool FAborted = false;
    bool FReading = false;
    /// The rows are worked on in a savepoint, which shuts other writers out.
    bool FInSavepoint = false;
    bool FReloading = false;
    bool FReloadRefused = false;
    std::exception_ptr FReadFailure;
    /// A refresh meets the same damage again, of which nobody wants to be told twice.
    bool FDamageReported = false;
    /// Sorted rows have dropped out, so the window and the controls may have others under their numbers.
    bool FRenumbered = false;
    /// The window has rows where they were put, and so does not fit together with those that SQLite sends next.
    bool FHasMisplacedRows = false;
};
