#pragma once

#include <QList>

class TField;
class TZentDBGridDX;

/// The fields whose selected cells a command writes: while whole rows are selected, the current column's. Never the
/// record number.
QList<TField*> GetFieldsToWrite(const TZentDBGridDX& grid);
