#pragma once

#include "lumbra/dataio/ado/Odbc.h"
#include "lumbra/sqlite/dataset/ZentDataSet.h"

#include <vector>

/// Whether the values of a source are of their column's type. In SQLite any column can hold anything.
enum class TColumnTyping { Strict, Loose };

/// One column of a TZentAdoDataSet, which owns it, with its value in the current row.
/// Its type is one that can be stored. For a value that this type would change, such as a whole decimal number or a
/// time with microseconds, it is another one while that row is current.
class TZentAdoField : public IZentField {
public:
    TZentAdoField(TOdbcColumn column, TColumnTyping typing);

    TFieldType GetDataType() const override { return FValueType; }
    QString GetFieldName() const override { return FColumn.Name; }
    int GetSize() const override { return int(std::min<qint64>(FColumn.Size, INT_MAX)); }
    int GetPrecision() const override { return GetSize(); }
    bool GetRequired() const override { return false; }
    QVariant GetAsVariant() const override { return FValue; }

    void Read(TOdbcRecordset& recordset, int column);
    /// One of the decimal numbers read so far has more digits than SQLite is sure to keep.
    bool HasLongNumbers() const { return FHasLongNumbers; }

private:
    void SetFromFloat(std::optional<double> number);
    void SetFromText(const QString& text);
    void SetFromNumberText(const QString& text);

    TOdbcColumn FColumn;
    TFieldType FSourceType;
    TFieldType FColumnType;
    TFieldType FValueType;
    /// Asked for a number, a driver would make NULL of "n/a", and cut 1.5 to 1.
    bool FReadsNumbersAsText;
    bool FHasLongNumbers = false;
    QVariant FValue;
};

/// The rows of a query on an ADO data source; it stands on the first one from the start. Another statement has none.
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
    const std::vector<TZentAdoField>& AllFields() const { return FFields; }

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
