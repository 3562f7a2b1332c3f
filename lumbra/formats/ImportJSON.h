#pragma once

#include <QVariant>

#include <vector>

class QIODevice;
class TDLMemDataSet;

/// The values that name their storage class, which a field in memory could not hold unchanged: for each field those
/// of its rows, up to the last that has one. Null stands for none.
using TStoredValues = std::vector<QVariantList>;

/// Appends the rows of the JSON dataset format (JSONValues.h), and goes to the first row. A dataset without
/// fields gets one for each column. Raises EConvertError for anything else.
TStoredValues LoadJSONIntoMemDataSet(TDLMemDataSet& dataSet, QIODevice& stream);
