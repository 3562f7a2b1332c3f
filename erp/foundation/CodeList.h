#pragma once

// For reading the details of a whole batch with one select.

#include "platform/firebird/Rows.h"

/// The condition that a column holds one of the codes, however many they are; false for none.
QString InCodes(const QString& column, const QList<qint64>& codes);

/// The rows of a result, in their order, under the code that each has in a column.
QHash<qint64, QList<TFirebirdRow>> RowsByCode(const TFirebirdRows& rows, const QString& column);
