#pragma once

#include <QVariant>

class TZentDBGrid;

/// Gives every selected cell of a grid over a statement's rows the value; an invalid one is Null. While whole rows are
/// selected, those are the cells of the current column. A text is what the user has entered, and means in each column
/// what it means when it is typed there; only NULL, 'text' and x'0A0B' mean the same in all of them.
/// After a failure no row has changed, and the grid shows that.
void SetSelectedCellsValue(TZentDBGrid& grid, const QVariant& value);
