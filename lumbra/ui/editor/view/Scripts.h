#pragma once

// Characters that cannot be drawn each by itself on its cell.

#include <QStringView>

/// Draws nothing, or looks like a blank without being one to SQL.
bool IsHidden(char32_t letter);
bool IsRightToLeft(char32_t letter);
/// Where the right-to-left words end that begin at `index`. What stands between two of them belongs to them, unless
/// it is a quote, an operator or a word of another script.
int EndOfRightToLeft(QStringView text, int index);
