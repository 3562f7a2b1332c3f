#pragma once

#include "platform/data/DataSet.h"

#include <QtEndian>

#include <span>

struct TExportColumn {
    QString Name;
    TFieldType DataType = ftUnknown;
    int Size = 0;
};

/// One value as it is stored, on its way to a writer. It owns nothing.
struct TExportValue {
    enum class TKind : quint8 { Null, Integer, Real, Text, RawText, Blob };

    TKind Kind = TKind::Null;
    /// A number as it lies in memory, a text as UTF-16, the bytes of the others.
    QByteArrayView Data;
    /// How a date, a Boolean or a GUID reads; null where the stored value speaks for itself.
    QStringView Reading;

    qint64 AsInteger() const { return qFromUnaligned<qint64>(Data.data()); }
    double AsReal() const { return qFromUnaligned<double>(Data.data()); }
    QStringView AsText() const { return {reinterpret_cast<const QChar*>(Data.data()), Data.size() / 2}; }
    /// As a stored value.
    QVariant ToVariant() const;
    bool IsBinary() const { return Kind == TKind::Blob && Reading.isNull(); }
};

using TExportRow = std::span<const TExportValue>;

/// Rows for a writer.
class IRowSource {
public:
    virtual ~IRowSource() = default;

    virtual const QList<TExportColumn>& GetColumns() const = 0;
    /// A row is valid only during its call.
    virtual void ForEachRow(const std::function<void(TExportRow)>& visit) const = 0;
};

using TRecordVisitor = std::function<void(const TRecordBuffer&)>;
/// Hands over some records of a dataset, one by one.
using TRecordWalk = std::function<void(const TRecordVisitor&)>;

/// Page by page, without moving the cursor, as far as the rows exist.
void ForEachRecord(TDataSet& dataSet, const TRecordVisitor& visit, qint64 first = 0,
                   qint64 count = std::numeric_limits<qint64>::max());
/// Raises EAbort where the last read was interrupted, which makes the rows seem to end early.
void CheckReadCompleted(const TDataSet& dataSet);
/// The fields that are written unless others are named: the visible ones that hold data.
QList<TField*> ExportedFields(const TDataSet& dataSet);

/// Some fields of the records that a walk brings. Blobs that were not fetched yet are, for which the cursor
/// goes to their record and in the end comes back. Main thread; the dataset must stay open.
class TDataSetRows : public IRowSource {
public:
    TDataSetRows(TDataSet& dataSet, QList<TField*> fields, TRecordWalk walk);

    const QList<TExportColumn>& GetColumns() const override { return FColumns; }
    void ForEachRow(const std::function<void(TExportRow)>& visit) const override;

private:
    TDataSet& FDataSet;
    QList<TField*> FFields;
    QList<TExportColumn> FColumns;
    TRecordWalk FWalk;
};
