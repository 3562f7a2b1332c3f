#pragma once

#include <QHash>
#include <QVariant>

class QIODevice;
class TDLMemDataSet;

/// The values that name their storage class, which a field in memory could not hold unchanged: by the index of
/// their row and that of their field.
using TStoredValues = QHash<std::pair<qint64, int>, QVariant>;

/// Appends the rows of the JSON dataset format (JSONValues.h), and goes to the first row. A dataset without
/// fields gets one for each column. Raises EConvertError for anything else.
TStoredValues LoadJSONIntoMemDataSet(TDLMemDataSet& dataSet, QIODevice& stream);
