#pragma once

#include "lumbra/formats/RowSource.h"

/// Cells for LibreOffice Calc, as SYLK. In tab-separated text Calc takes a phone number or a postcode for a number, so
/// the zeros in front are lost, and the last digits of a long code. Here these are texts, and every other cell is what
/// Calc makes of the same text in the user's locale.
/// Empty where no such code is among the values, or where it can't be told what Calc makes of one of them.
QByteArray ExportToSheet(const IRowSource& rows, bool withNames);
