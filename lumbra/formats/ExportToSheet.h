#pragma once

#include "lumbra/formats/RowSource.h"

/// For each column whether it holds phone numbers, postcodes or other rows of digits that LibreOffice Calc would take
/// for numbers in a plain text, without the zeros in front and the last digits of a long one. Empty where none does, or
/// where a text is too long for SYLK.
std::vector<bool> FindCodeColumns(const IRowSource& rows);

/// Cells for LibreOffice Calc, as SYLK. The values of code columns are texts. In the others plain numbers, dates and
/// times are what Calc makes of them in the user's locale, and all else is a text too.
QByteArray ExportToSheet(const IRowSource& rows, const std::vector<bool>& codeColumns, bool withNames);
