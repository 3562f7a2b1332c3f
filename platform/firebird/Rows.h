#pragma once

#include "platform/firebird/Charset.h"
#include "platform/rtl/Currency.h"

#include <QDateTime>
#include <QHash>
#include <QList>

#include <string>
#include <vector>

/// `Exact` is any integer, NUMERIC, DECIMAL or BOOLEAN; `Text` and `Bytes` include blobs.
enum class TFirebirdType { Exact, Float, Text, Bytes, Date, Time, Timestamp };

/// How a column is stored, where TFirebirdType does not tell. A NUMERIC is an integer with decimals.
enum class TFirebirdDeclared { SmallInt, Integer, BigInt, Char, VarChar, Other };

struct TFirebirdColumn {
    QString Name;
    TFirebirdType Type;
    int Decimals; ///< of an exact number
    TFirebirdDeclared Declared = TFirebirdDeclared::Other;
    int Length = 0; ///< of a CHAR or VARCHAR, in characters
};

class TFirebirdRows;

/// One value of a result, valid while the result lives. NULL reads as 0, an empty text or an invalid date.
/// Numbers and texts convert into each other; what cannot be converted raises EFirebirdError.
class TFirebirdField {
public:
    bool IsNull() const { return FCell.Size < 0; }
    /// CHAR comes without the blanks that fill it up; dates come in ISO 8601.
    QString AsString() const;
    QByteArray AsBytes() const;
    /// The number times 10^decimals, halves rounded to even.
    qint64 AsScaled(int decimals) const;
    qint64 AsInt64() const { return AsScaled(0); }
    int AsInteger() const;
    Currency AsCurrency() const;
    double AsFloat() const;
    QDate AsDate() const;
    /// In UTC, because a value of the database has no zone and must not fall into a gap of the local one.
    QDateTime AsDateTime() const;

private:
    friend class TFirebirdRow;
    friend class TFirebirdRows;

    struct TCell {
        qint64 Value; ///< the number, a double's bits, milliseconds since Firebird's epoch, or where the bytes start
        qint64 Size;  ///< of the bytes; below 0 for NULL
    };

    TFirebirdField(const TFirebirdRows& rows, const TFirebirdColumn& column, const TCell& cell)
        : FRows(rows), FColumn(column), FCell(cell)
    {}
    QByteArrayView Bytes() const;
    qint64 Milliseconds() const;
    [[noreturn]] void RaiseNotA(const QString& wanted) const;

    const TFirebirdRows& FRows;
    const TFirebirdColumn& FColumn;
    const TCell& FCell;
};

/// One row of a result, valid while the result lives. It is also the result's iterator.
class TFirebirdRow {
public:
    /// Names match without regard to case; an unknown one raises EFirebirdError.
    TFirebirdField operator[](const QString& name) const;
    TFirebirdField Field(qsizetype column) const;

    const TFirebirdRow& operator*() const { return *this; }
    void operator++() { ++FIndex; }
    bool operator==(const TFirebirdRow&) const = default;

private:
    friend class TFirebirdRows;
    TFirebirdRow(const TFirebirdRows& rows, qint64 index) : FRows(&rows), FIndex(index) {}

    const TFirebirdRows* FRows;
    qint64 FIndex;
};

/// The whole result of a query. It is a value that needs neither its connection nor its transaction, so
/// its rows can be walked while later statements commit and roll back.
class TFirebirdRows {
public:
    TFirebirdRows() = default;
    TFirebirdRows(QList<TFirebirdColumn> columns, TFirebirdCharset charset);

    const QList<TFirebirdColumn>& GetColumns() const { return FColumns; }
    qsizetype ColumnIndex(const QString& name) const;
    qint64 GetRecordCount() const { return FColumns.isEmpty() ? 0 : std::ssize(FCells) / FColumns.size(); }
    bool IsEmpty() const { return FCells.empty(); }

    TFirebirdRow Row(qint64 index) const;
    TFirebirdRow begin() const { return {*this, 0}; }
    TFirebirdRow end() const { return {*this, GetRecordCount()}; }

private:
    friend class TFirebirdField;
    friend class TFirebirdRow;
    friend class TOutputBuffer;

    void AddNull() { FCells.push_back({0, -1}); }
    void AddNumber(qint64 value) { FCells.push_back({value, 0}); }
    void AddBytes(QByteArrayView bytes)
    {
        FCells.push_back({std::ssize(FBytes), bytes.size()});
        FBytes.append(bytes.data(), static_cast<size_t>(bytes.size()));
    }

    QList<TFirebirdColumn> FColumns;
    QHash<QString, qsizetype> FColumnIndexes;
    TFirebirdCharset FCharset = TFirebirdCharset::Latin1;
    std::vector<TFirebirdField::TCell> FCells;
    std::string FBytes;
};
