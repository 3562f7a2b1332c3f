#pragma once

#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/data/DataLink.h"

/// One table or view as a dataset. It writes its own SELECT at every opening, from its fields, its filter,
/// the chosen order and its master's current row. It reaches any row by key, however large the table: in
/// the table's own order at once, in another after one sort. Lists of fields are separated by ";".
class TDLTable : public TDLSQLDataSet {
    Q_OBJECT
    Q_PROPERTY(QString TableName READ GetTableName WRITE SetTableName)
    Q_PROPERTY(bool Exists READ GetExists)
    Q_PROPERTY(QString IndexName READ GetIndexName WRITE SetIndexName)
    Q_PROPERTY(QString IndexFieldNames READ GetIndexFieldNames WRITE SetIndexFieldNames)
    Q_PROPERTY(QString DescFields READ GetDescFields WRITE SetDescFields)
    Q_PROPERTY(bool DefaultIndex READ GetDefaultIndex WRITE SetDefaultIndex)
    Q_PROPERTY(TDataSource* MasterSource READ GetMasterSource WRITE SetMasterSource)
    Q_PROPERTY(QString MasterFields READ GetMasterFields WRITE SetMasterFields)
    Q_PROPERTY(qint64 Offset READ GetOffset WRITE SetOffset)
    Q_PROPERTY(qint64 Limit READ GetLimit WRITE SetLimit)
    Q_PROPERTY(bool ShowRowID READ GetShowRowID WRITE SetShowRowID)
    Q_PROPERTY(bool IsWithoutRowID READ GetIsWithoutRowID WRITE SetIsWithoutRowID)
public:
    static constexpr qint64 NoLimit = -1;

    explicit TDLTable(QObject* owner = nullptr);
    ~TDLTable() override;

    const QString& GetTableName() const { return FTableName; }
    /// Only while closed. It forgets the chosen order.
    void SetTableName(const QString& name);
    bool GetExists() const;

    // The rows are ordered by an index or by fields, whichever was set last; the other then reads empty.
    QString GetIndexName() const { return FFieldsIndex ? QString() : FIndexName; }
    void SetIndexName(const QString& name);
    QString GetIndexFieldNames() const { return FFieldsIndex ? FIndexName : QString(); }
    void SetIndexFieldNames(const QString& names);
    /// Those of IndexFieldNames that sort descending.
    const QString& GetDescFields() const { return FDescFields; }
    void SetDescFields(const QString& names);
    /// Without a chosen order the rows come by row id, or by the primary key of a table that has none.
    /// Switched off, they come as SQLite finds them, and are reached by counting.
    bool GetDefaultIndex() const { return FDefaultIndex; }
    void SetDefaultIndex(bool value) { FDefaultIndex = value; }
    qint64 GetOffset() const { return FOffset; }
    void SetOffset(qint64 value);
    qint64 GetLimit() const { return FLimit; }
    void SetLimit(qint64 value);
    bool GetShowRowID() const { return FShowRowID; }
    void SetShowRowID(bool value);
    /// Opening sets it; CreateTable obeys it.
    bool GetIsWithoutRowID() const { return FIsWithoutRowID; }
    void SetIsWithoutRowID(bool value) { FIsWithoutRowID = value; }

    TIndexDefs& GetIndexDefs() { return FIndexDefs; }
    void UpdateIndexDefs();
    QStringList GetIndexNames();
    /// The fields of the chosen order.
    int GetIndexFieldCount() { return int(GetSortFields().size()); }
    TField& GetIndexField(int index);
    void SetIndexField(int index, const TField& value) { GetIndexField(index).SetAsVariant(value.GetAsVariant()); }

    TDataSource* GetMasterSource() const { return FMasterLink.GetDataSource(); }
    void SetMasterSource(TDataSource* source);
    TDataSource* GetDataSource() const override { return GetMasterSource(); }
    /// They are matched with the fields of the chosen order, else with the primary key.
    QString GetMasterFields() const { return FMasterLink.GetFieldNames(); }
    void SetMasterFields(const QString& names);
    /// The master's fields of the link, and this table's fields of the index that they are matched with.
    void GetDetailLinkFields(QList<TField*>& masterFields, QList<TField*>& detailFields);

    /// From the fields, else from their definitions, and from IndexDefs: all of it or nothing.
    void CreateTable();
    void DeleteTable();
    void EmptyTable();

protected:
    void Initialize() override;
    void InternalOpen() override;
    void InternalInitFieldDefs() override;
    void AfterCreateFields() override;
    void DoOnNewRecord() override;
    TSelectInfo AnalyseStatement(const QString& sql) override;
    const TKeyedQuery* GetKeyedQuery() const override { return FQuery.Key.isEmpty() ? nullptr : &FQuery; }
    void BindStatement(TSQLHandle& handle) override { handle.BindValues(FQuery.ConditionValues); }
    virtual void BuildTableSQL();

private:
    void ChangeOrder(const std::function<void()>& change);
    void RebuildIfOpen();
    void MasterChanged(QObject* sender);
    QStringList GetSortFields();
    QStringList GetDetailFields();
    QStringList GetSelectedColumns();
    QString BuildMasterCondition();
    QString BuildOrderList();
    QString BuildCreateScript();

    QString FTableName;
    QString FIndexName;
    QString FDescFields;
    TIndexDefs FIndexDefs;
    TMasterDataLink FMasterLink{*this};
    qint64 FOffset = 0;
    qint64 FLimit = NoLimit;
    bool FFieldsIndex = false;
    bool FDefaultIndex = true;
    bool FShowRowID = false;
    bool FIsWithoutRowID = false;
    /// The pieces of the SELECT; it has no key when the rows cannot be reached by one.
    TKeyedQuery FQuery;
    /// Those that the SELECT names; none for all.
    QStringList FSelectedColumns;
};
