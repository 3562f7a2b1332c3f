#pragma once

// Guesses about delimited text, from a sample of its start.

#include "lumbra/core/files/Encoding.h"

/// The comma, semicolon, tab or "|" that splits the first record, and the others most evenly. 0 for a text of one
/// column.
QChar DetectDelimiter(QIODevice& stream, const TEncoding& encoding);

enum class TFirstRow { Values, Names };

/// "." or ","; without any evidence that of the user's locale, but "." where a "," divides the values.
QChar DetectDecimalSeparator(QIODevice& stream, const TEncoding& encoding, QChar delimiter, TFirstRow firstRow);
