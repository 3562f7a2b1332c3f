#pragma once

#include <QVariant>

class TZentDBGrid;

/// Gives every selected cell of a grid over a statement's rows the value; an invalid one is Null. While whole rows are
/// selected, those are the cells of the current column. After a failure no row has changed, and the grid shows that.
void SetSelectedCellsValue(TZentDBGrid& grid, const QVariant& value);
