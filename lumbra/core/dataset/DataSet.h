#pragma once

#include "lumbra/core/dataset/DataSetData.h"
#include "lumbra/core/values/DateTimeConversion.h"
#include "platform/data/DataSet.h"

class TDLBlobStream;
class TDLExpr;

enum TBlobStreamMode { bmRead, bmWrite, bmReadWrite };
enum class TTextQuoting { None, SqlLiteral };

/// The program's dataset: its rows are TDLRecData in a store that the descendant creates at opening.
/// It adds filters, key fields by which a record is found again after a post or a refresh, and access to
/// the stored bytes. An index counts the rows that pass the filter, a position all rows of the store.
/// A descendant over a database fills WriteRecord and EraseRecord: the store changes only after they
/// have returned. Main thread.
class TDLDataSet : public TDataSet {
    Q_OBJECT
    Q_PROPERTY(QString Filter READ GetFilter WRITE SetFilter)
    Q_PROPERTY(bool Filtered READ GetFiltered WRITE SetFiltered)
    Q_PROPERTY(DataSetEnums::TFilterOptions FilterOptions READ GetFilterOptions WRITE SetFilterOptions)
    Q_PROPERTY(QString FilterDateFormat READ GetFilterDateFormat WRITE SetFilterDateFormat)
    Q_PROPERTY(int MaxBlobSize READ GetMaxBlobSize WRITE SetMaxBlobSize)
    Q_PROPERTY(bool ReadOnly READ GetReadOnly WRITE SetReadOnly)
    Q_PROPERTY(TFilterRecordEvent OnFilterRecord MEMBER OnFilterRecord)
public:
    explicit TDLDataSet(QObject* owner = nullptr);
    ~TDLDataSet() override;

    // Changing Filter, Filtered or FilterOptions reloads an open dataset. When that fails, as it does for a
    // filter that does not parse, the former value is back in force and the failure is passed on.
    const QString& GetFilter() const { return FFilter; }
    void SetFilter(const QString& filter);
    bool GetFiltered() const { return FFiltered; }
    void SetFiltered(bool filtered);
    /// With foCaseInsensitive texts compare without regard to ASCII case, as they always do in LIKE.
    TFilterOptions GetFilterOptions() const { return FFilterOptions; }
    void SetFilterOptions(TFilterOptions options);
    QString GetFilterDateFormat() const;
    void SetFilterDateFormat(const QString& format);
    /// The rows come filtered already, because their SQL carries the condition.
    virtual bool GetServerFilter() const { return false; }

    bool GetReadOnly() const { return FReadOnly; }
    void SetReadOnly(bool readOnly) { FReadOnly = readOnly; }
    bool GetCanModify() const override { return FCanModify && !FReadOnly; }
    int GetMaxBlobSize() const { return FMaxBlobSize; }
    void SetMaxBlobSize(int size) { FMaxBlobSize = size; }
    bool GetCacheBlobs() const { return FCacheBlobs; }
    void SetCacheBlobs(bool value) { FCacheBlobs = value; }

    /// The fields that identify a record, separated by ";", and the table's columns behind them.
    const QString& GetKeyFieldNames() const { return FKeyFieldNames; }
    void SetKeyFieldNames(const QString& names);
    const QString& GetOriginKeyFieldNames() const { return FOriginKeyFieldNames; }
    void SetOriginKeyFieldNames(const QString& names) { FOriginKeyFieldNames = names; }
    /// Of the open dataset.
    const QList<TField*>& GetKeyFields() const;
    /// Names may be quoted.
    QList<TField*> GetFieldList(const QString& fieldNames) const override;
    /// Closes, and describes one field of a supported type for each visible one of `fields`.
    void AssignFields(const TFields& fields);
    virtual TFieldType DataTypeToSupportedDataType(TFieldType dataType) const;

    qint64 GetRecordCount() const override { return GetFilteredCount(); }
    qint64 GetFilteredCount() const;
    virtual qint64 GetUnfilteredCount() const;
    qint64 GetRecNo() const override { return GetFilteredRecNo(); }
    qint64 GetFilteredRecNo() const;
    /// Counted from 1; 0 while editing or inserting.
    qint64 GetUnfilteredRecNo() const;
    /// The store position of the current row, or where the row being inserted will go; -1 without either.
    qint64 GetStorePosition() const { return ToPosition(GetRecordIndex()); }
    /// The row is counted from 1 among all rows of the store. Empty when there is none.
    /// One character for each byte of the bookmark.
    QString GetBookmarkStr() const { return QString::fromLatin1(GetBookmark()); }
    TBookmark GetBookmarkForRecNo(qint64 recNo);
    int CompareBookmarks(const TBookmark& first, const TBookmark& second) const override;
    TRecordPage ReadPage(qint64 first, int count) override;

    virtual bool Sortable() const { return false; }
    /// Sorts in memory, which needs every row there, and goes to the first record.
    void Sort(const TField& field, Qt::SortOrder order = Qt::AscendingOrder);

    /// Appends a copy of the source's current record, by field names. On failure nothing is left of it.
    void CopyRecord(TDataSet& source);
    /// Opens this dataset and copies every record; the source ends where it stood.
    void CopyRecs(TDataSet& source);

    /// Null when there is no active record.
    TDLRecData* GetActiveRecData() const { return static_cast<TDLRecData*>(GetActiveRecord()); }
    /// As it was before the edit in progress; null while inserting.
    TDLRecData* GetOldRecData() const { return static_cast<TDLRecData*>(GetOldRecord()); }
    /// Fetches a value that is not fully there, or raises "Could not load data for field [name]".
    QVariant GetFieldData(const TField& field) override;
    bool FieldIsNull(const TField& field) const { return field.IsNull(); }
    /// The bytes as they are held now; none for Null, in both directions.
    std::optional<QByteArray> GetRawFieldData(const TField& field) const;
    void SetRawFieldData(TField& field, const std::optional<QByteArray>& data);
    std::optional<QByteArray> GetNativeFieldData(const TField& field) const;
    void SetNativeFieldData(TField& field, const std::optional<QByteArray>& data);
    /// Fetches the value first. A stream for writing must not outlive the edit that it writes to.
    std::unique_ptr<TDLBlobStream> CreateBlobStream(TField& field, TBlobStreamMode mode);

    virtual QString GetGUIDFieldAsString(const TField& field, TTextQuoting quoting) const;
    /// What a plain number means that is entered into a date field.
    virtual TNumTimeType GetNumTimeType() const { return ntJulianDay; }

    bool HasFullData(const TField& field) const;
    /// Makes the active record hold the whole value, also while editing; false when it cannot.
    virtual bool RequestFullData(const TField& field) { return HasFullData(field); }
    /// The same, but raises "Could not load data for field [name]".
    void RequireFullData(const TField& field);
    /// Whether RequestFullData could bring a dropped value back. Never true for a key field.
    virtual bool CanReloadField(const TField& field) const;
    /// Frees values of the current record while browsing, but only those that can be loaded again.
    void DiscardData(const TField& field);
    void DiscardData(TFieldTypes types);

    /// Raises "Not editing", "Can not edit" or "Can not insert".
    void CheckEditState() const;
    void CheckInitialized();

    // For the code that loads rows.
    /// Null while closed.
    TDLDataSetData* GetDataSetData() const { return FRecs.get(); }
    std::unique_ptr<TDLRecData> CreateRecData();
    /// The store's row, loaded if need be; null when there is none.
    TDLRecData* GetStoredRecord(qint64 position);
    /// Hands a row that was read from the source to the store.
    void InternalAddRecData(std::unique_ptr<TDLRecData> record);
    /// The position of the first row of the store that matches, whatever the filter says. The key holds data
    /// fields only. The base reads row after row; a descendant may know a faster way.
    virtual std::optional<qint64> SearchStore(const TRecordKey& key);
    /// Whether the source finds a row by the stored values of its key, whatever their types.
    virtual bool CanLookUpKey() const { return false; }
    /// If so: the position of the row whose key fields hold what this record's do.
    virtual std::optional<qint64> LookUpKey(const TDLRecData&) { return std::nullopt; }
    /// The dataset picks out the rows that pass its filter itself.
    bool FiltersItself() const { return FAccepted.has_value(); }

    TFilterRecordEvent OnFilterRecord;

protected:
    /// Runs once before opening, through CheckInitialized, and again after Uninitialize.
    virtual void Initialize();
    virtual void Uninitialize() { FInitialized = false; }
    virtual std::unique_ptr<TDLDataSetData> CreateDataSetData() = 0;
    virtual TDLRecDataClass GetRecDataClass() const { return RecDataClassOf<TDLRecData>; }
    void SetCanModify(bool canModify) { FCanModify = canModify; }
    /// Settles the count where ValidRecordCount is false: before filtering, Last and Append.
    virtual void CalcRecordCount() {}
    /// LIKE in a filter. The base uses the built-in matcher.
    virtual bool DoCustomLike(const QVariant& source, const QVariant& pattern);

    /// Writes the active record to the database; the state tells an edit from an insert, and the record may
    /// be completed (row id, defaults). `position` is where the row stands or is being inserted. Answers
    /// where it stands afterwards, or none when it is not among the rows. The store keeps the count.
    virtual std::optional<qint64> WriteRecord(qint64 position) { return position; }
    /// Deletes the current record, which stands at `position`, from the database.
    virtual void EraseRecord(qint64 /*position*/) {}
    /// Whether the cursor may go looking for an inserted record by its key; not worth it in bulk inserts.
    virtual bool LocatesInsertedRecord() const { return true; }
    /// Whether a record that no longer passes the filter stays on show until that is applied again.
    virtual bool KeepRejectedRecord() { return false; }

    /// Reads all rows anew, with controls disabled, for Refresh and for another filter: closes and opens.
    virtual void Reload();
    /// To be called when the store holds its rows in another order: filters anew, goes to the first record.
    /// An edit in progress must have been ended before the order changed.
    void RecordsReordered();
    /// Finds the rows that pass the filter.
    void ApplyFilter();
    using TRecordTest = std::function<bool(TDLRecData&)>;
    /// The ascending positions of the rows that pass a test which reads only these fields. The base tests the rows of
    /// the store; a descendant may know how to read less.
    virtual std::vector<qint64> FindAccepted(const QList<TField*>& fields, const TRecordTest& accepts);

    /// May be called again while opening: the store and the default fields are then made anew.
    void InternalOpen() override;
    void CursorOpened() override { ApplyFilter(); }
    void InternalClose() override;
    /// The base describes the existing fields; without any, the definitions stay.
    void InternalInitFieldDefs() override;
    TFieldClass GetFieldClass(TFieldType type) const override;
    std::unique_ptr<TRecordBuffer> AllocRecordBuffer() override { return CreateRecData(); }
    bool GetRecord(TRecordBuffer& buffer, qint64 index) override;
    qint64 InternalLast() override;
    std::optional<qint64> FindBookmark(const TBookmark& bookmark) override;
    std::optional<qint64> FindRecord(const TRecordKey& key) override;
    void InternalEdit() override;
    void InternalInsert() override;
    qint64 InternalPost() override;
    void InternalDelete() override;
    void InternalRefresh() override;
    void DoBeforeClose() override;
    void DoAfterPost() override;

private:
    friend class TDLBlobStream;

    // Filtering, in DataSetFilter.cpp
    std::unique_ptr<TDLExpr> CreateFilterEvaluator();
    void ChangeFilter(QString filter, bool filtered, TFilterOptions options);
    QList<TField*> GetFieldsOfFilter() const;
    bool FilterRecord(TDLRecData& record);
    bool IsOnShow(TDLRecData& record);
    QVariant GetFilterIdentifierValue(const QString& identifier);
    qint64 ToPosition(qint64 index) const;
    qint64 CountAcceptedBefore(qint64 position) const;
    std::optional<qint64> ToIndex(qint64 position) const;
    std::vector<qint64>::iterator EraseAccepted(qint64 position);
    void NumberCurrentRow(const TBookmark& current);

    void ReleaseStore();
    bool ReadAccepted(TDLRecData& buffer, qint64 index);
    void CopyStoredRecord(TDLRecData& buffer, const TDLRecData& stored, qint64 index) const;
    void InsertIntoStore(qint64 position, const TDLRecData& record, bool accepted);
    void DeleteFromStore(qint64 position);

    // Values, in DataSetValues.cpp
    using TDataSetter = void (TDLRecData::*)(const TField&, const QByteArray&);
    void StoreFieldData(TField& field, const std::optional<QByteArray>& data, TDataSetter setter);

    std::shared_ptr<TDLDataSetData> FRecs; // shared only with a load in progress, which may close the dataset
    std::unique_ptr<TDLExpr> FExpr;
    /// The ascending positions of the rows that pass the filter; none when the dataset does not filter itself.
    std::optional<std::vector<qint64>> FAccepted;
    /// Others that stay among them.
    std::vector<TRecordKey> FKeptRecords;
    /// Reading a row has shown the list to be out of date.
    bool FListRenewed = false;
    QHash<QString, TField*> FFilterFields;
    QString FFilter;
    TFilterOptions FFilterOptions;
    bool FFiltered = false;
    bool FEvaluatesFilter = false;

    QString FKeyFieldNames;
    QString FOriginKeyFieldNames;
    mutable std::optional<QList<TField*>> FKeyFields;
    std::optional<TRecordKey> FPostedKey;
    quint64 FEditNumber = 0;

    int FMaxBlobSize = 0;
    bool FInitialized = false;
    bool FReadOnly = false;
    bool FCanModify = true;
    bool FCacheBlobs = false;
};

/// The field's text; a TDLDataSet has its say about GUIDs.
QString GetFieldText(const TField& field, TTextQuoting quoting = TTextQuoting::None);
