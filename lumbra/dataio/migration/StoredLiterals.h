#pragma once

#include <QByteArray>

class TEncoding;
class TSQLHandle;

/// Appends the values of the row on which the handle stands, separated by ", ", as valid UTF-8.
/// SQLite reads each literal back with the same storage class and the same bytes.
void AppendRowLiterals(QByteArray& sql, const TSQLHandle& row, const TEncoding& fileEncoding);
