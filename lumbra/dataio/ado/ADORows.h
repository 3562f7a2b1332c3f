#pragma once

// The part of a dataset that waits for the server: it reads rows on the connection's thread, and hands them over as
// plain values.

#include "lumbra/dataio/ado/Odbc.h"
#include "platform/data/FieldType.h"

#include <QVariant>

#include <vector>

/// Whether the values of a source are of their column's type. In SQLite any column can hold anything.
enum class TColumnTyping { Strict, Loose };

struct TADOValue {
    QVariant Value;
    /// That of the column, unless it would change the value, such as a whole decimal number or a time with
    /// microseconds.
    TFieldType Type = ftUnknown;
    /// A decimal number with more digits than SQLite is sure to keep.
    bool IsLongNumber = false;
};

using TADORows = std::vector<std::vector<TADOValue>>;

/// Reads one column's values in the form in which they can be stored.
class TADOColumnReader {
public:
    TADOColumnReader(const TOdbcColumn& column, TColumnTyping typing);

    TFieldType GetColumnType() const { return FColumnType; }
    TADOValue Read(TOdbcRecordset& recordset, int column) const;

private:
    TADOValue FromInteger(std::optional<qint64> number) const;
    TADOValue FromFloat(std::optional<double> number) const;
    TADOValue FromText(const QString& text) const;
    TADOValue FromNumberText(const QString& text) const;

    TFieldType FSourceType;
    TFieldType FColumnType;
    bool FHasDecimals;
    bool FIsSingle;
    bool FIsUnsigned;
    /// Asked for a number, a driver would make NULL of "n/a", and cut 1.5 to 1.
    bool FReadsNumbersAsText;
};

/// Runs a query and reads its rows, once. Only the connection's thread calls it; the columns never change.
class TADORowReader {
public:
    TADORowReader(const TOdbcConnectionRef& connection, const QString& sql);

    const QList<TOdbcColumn>& GetColumns() const { return FColumns; }
    TFieldType GetColumnType(qsizetype index) const { return FReaders[index].GetColumnType(); }
    /// The next rows; none at the end, and for a statement that is no query.
    TADORows ReadRows();

private:
    TOdbcRecordset FRecordset;
    QList<TOdbcColumn> FColumns;
    std::vector<TADOColumnReader> FReaders;
    bool FAtEnd = false;
};
