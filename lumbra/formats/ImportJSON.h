#pragma once

#include "platform/rtl/JSON.h"

#include <QVariant>

#include <vector>

class QIODevice;
class TDLMemDataSet;
class TDLRecData;

/// A text in the JSON dataset format (JSONValues.h), whose rows become records one at a time. Anything else raises
/// EConvertError. Main thread only.
class TJSONRows {
public:
    /// Opens the dataset, which gets one field for each column if it has none. It must outlive this.
    TJSONRows(TDLMemDataSet& dataSet, QIODevice& stream);

    qint64 GetCount() const { return FRows ? FRows->Size() : 0; }
    /// Fills a record of the dataset. `stored` gets for each field its value that names a storage class, or Null.
    void Read(qint64 row, TDLRecData& record, QVariantList& stored) const;

private:
    int FindField(const TJSONValue& name, int from) const;

    TDLMemDataSet& FDataSet;
    TJSONDocument FDocument;
    const TJSONValue* FRows;
    QList<QByteArray> FNames;
};

/// The values that name their storage class, which a field in memory could not hold unchanged: for each field those
/// of its rows, up to the last that has one. Null stands for none.
using TStoredValues = std::vector<QVariantList>;

/// Appends all rows of TJSONRows, and goes to the first row.
TStoredValues LoadJSONIntoMemDataSet(TDLMemDataSet& dataSet, QIODevice& stream);
