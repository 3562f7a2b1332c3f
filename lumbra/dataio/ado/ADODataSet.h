#pragma once

#include "lumbra/dataio/ado/ADORows.h"
#include "lumbra/dataio/ado/OdbcThread.h"
#include "lumbra/sqlite/dataset/ZentDataSet.h"

/// One column of a TZentAdoDataSet, which owns it, with its value in the current row.
/// Its type is that of the value: one that can be stored without changing it.
class TZentAdoField : public IZentField {
public:
    TZentAdoField(TOdbcColumn column, TFieldType type) : FColumn(std::move(column)), FValue{{}, type} {}

    TFieldType GetDataType() const override { return FValue.Type; }
    QString GetFieldName() const override { return FColumn.Name; }
    int GetSize() const override { return int(std::min<qint64>(FColumn.Size, INT_MAX)); }
    int GetPrecision() const override { return GetSize(); }
    bool GetRequired() const override { return false; }
    QVariant GetAsVariant() const override { return FValue.Value; }

    /// Leaves the previous row's value in exchange.
    void TakeValue(TADOValue& value);
    /// One of the decimal numbers read so far has more digits than SQLite is sure to keep.
    bool HasLongNumbers() const { return FHasLongNumbers; }

private:
    TOdbcColumn FColumn;
    TADOValue FValue;
    bool FHasLongNumbers = false;
};

/// The rows of a query on an ADO data source; it stands on the first one from the start. Another statement has none.
/// While a row is used, the connection's thread already reads the next ones.
/// Main thread only; a failure raises EADOError, and giving up EAbort.
class TZentAdoDataSet : public IZentDataSet {
public:
    TZentAdoDataSet(TOdbcThreadRef connection, QString sql);
    ~TZentAdoDataSet() override;

    IZentField* FieldByName(const QString& name) override;
    IZentField* GetFields(int index) override;
    int GetFieldCount() const override { return int(FFields.size()); }
    /// From a later row, this runs the query again.
    void First() override;
    void Next() override;
    bool Bof() const override { return FBof; }
    bool Eof() const override { return FEof; }
    const std::vector<TZentAdoField>& AllFields() const { return FFields; }

private:
    void ExecuteCommand();
    void RequestRows(TADORows usedRows);
    void Fetch();

    TOdbcThreadRef FConnection;
    QString FSQL;
    std::shared_ptr<TADORowReader> FReader;
    std::future<TADORows> FNextRows;
    TADORows FRows;
    std::size_t FRow = 0;
    std::vector<TZentAdoField> FFields;
    bool FBof = true;
    bool FEof = false;
};
