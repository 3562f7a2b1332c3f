#pragma once

#include "lumbra/formats/RowSource.h"

/// Cells for LibreOffice Calc, as SYLK. In tab-separated text Calc takes a phone number or a postcode for a number, so
/// the zeros in front are lost, and the last digits of a long code. Here these are texts. Plain numbers, dates and
/// times are what Calc makes of them in the user's locale, and all else is a text too. Empty where no such code is
/// among the values, or where Calc would lose a part of another one.
QByteArray ExportToSheet(const IRowSource& rows, bool withNames);
