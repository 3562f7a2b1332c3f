#pragma once

#include <QDateTime>
#include <QList>

#include <functional>
#include <memory>
#include <optional>

struct TRestColumn {
    enum class TType { SmallInt, Integer, BigInt, Double, Decimal, Char, VarChar };

    QString Name;
    TType Type;
    /// The most characters of a text, or the decimals of a Decimal.
    int Size = 0;
};

struct TRestTable {
    QList<TRestColumn> Columns;
    qint64 RowCount = 0;
    /// A value as text, a number with "."; nothing for null. A Char is filled up with blanks when it is written.
    std::function<std::optional<QString>(qint64 row, qsizetype column)> Value;
};

/// The reply of a method in the DataSnap form: it adds its outputs in their order, then its return value.
class TRestResult {
public:
    TRestResult();
    ~TRestResult();

    void AddText(const QString& text);
    void AddInteger(qint64 number);
    /// What the clock showed; an invalid one is day 0, 1899-12-30.
    void AddDateTime(const QDateTime& moment);
    /// In the place of a table that could not be read.
    void AddNull();
    void AddTable(const TRestTable& table);

    /// The whole body. Nothing can be added afterwards.
    QByteArray Finish();

    /// The body of a call that failed.
    static QByteArray Error(const QString& message);

private:
    class TWriter;

    std::unique_ptr<TWriter> FJson;
};
