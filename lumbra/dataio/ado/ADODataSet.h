#pragma once

#include "lumbra/dataio/ado/Odbc.h"
#include "lumbra/sqlite/dataset/ZentDataSet.h"

#include <vector>

/// One column of a TZentAdoDataSet, which owns it, with its value in the current row.
/// Its type is one that can be stored. For a value that this type would change, such as a whole decimal number or a
/// time with microseconds, it is another one while that row is current.
class TZentAdoField : public IZentField {
public:
    explicit TZentAdoField(TOdbcColumn column);

    TFieldType GetDataType() const override { return FValueType; }
    QString GetFieldName() const override { return FColumn.Name; }
    int GetSize() const override { return int(std::min<qint64>(FColumn.Size, INT_MAX)); }
    int GetPrecision() const override { return GetSize(); }
    bool GetRequired() const override { return false; }
    QVariant GetAsVariant() const override { return FValue; }

    void Read(TOdbcRecordset& recordset, int column);

private:
    void SetFromText(const QString& text);

    TOdbcColumn FColumn;
    TFieldType FSourceType;
    TFieldType FColumnType;
    TFieldType FValueType;
    QVariant FValue;
};

/// The rows of a query on an ADO data source; it stands on the first one from the start.
/// Main thread only; a failure raises EADOError.
class TZentAdoDataSet : public IZentDataSet {
public:
    TZentAdoDataSet(TOdbcConnectionRef connection, QString sql);

    IZentField* FieldByName(const QString& name) override;
    IZentField* GetFields(int index) override;
    int GetFieldCount() const override { return int(FFields.size()); }
    /// From a later row, this runs the query again.
    void First() override;
    void Next() override;
    bool Bof() const override { return FBof; }
    bool Eof() const override { return FEof; }

private:
    void ExecuteCommand();
    void Fetch();

    TOdbcConnectionRef FConnection;
    QString FSQL;
    std::optional<TOdbcRecordset> FRecordset;
    std::vector<TZentAdoField> FFields;
    bool FBof = true;
    bool FEof = false;
};
