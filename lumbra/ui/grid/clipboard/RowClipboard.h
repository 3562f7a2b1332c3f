#pragma once

// Table rows on the clipboard, in the formats that every copy offers and every paste reads.

#include "lumbra/formats/ImportedRows.h"
#include "lumbra/formats/RowSource.h"

/// Reads the rows once; a format is written only when a program asks for it. The private format, if one is named,
/// carries nothing. The clipboard changes only after all rows have been read.
void CopyRowsToClipboard(const IRowSource& rows, const QString& privateFormat = {});
/// Without bookmarks all rows, and without names all visible fields that hold data.
void CopyDataSetToClipboard(TDataSet& dataSet, const QList<TBookmark>& bookmarks, const QStringList& fieldNames,
                            const QString& privateFormat = {});

/// A text from elsewhere that is one value: a word or a line, also the whole of a copied cell. Empty for anything else.
QString ReadValueFromClipboard();
/// From the most faithful format that the clipboard holds; null without one. Raises for damaged data.
std::unique_ptr<TImportedRows> ReadRowsFromClipboard(const TDataSet& target);
