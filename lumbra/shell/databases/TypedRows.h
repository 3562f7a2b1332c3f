#pragma once

// Rows of the tabs into which somebody is still typing. They are stored only when they are left, so whoever copies a
// database, or begins or ends a transaction there, settles them first. Main thread only.

#include <QDeadlineTimer>
#include <QList>

class TDLSQLiteMetadata;
class TDataSet;
class TViewModelList;

/// The datasets of the tabs that show rows of these databases.
QList<TDataSet*> RowsOnShow(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases);
/// Down in the last row is enough to begin a new one, and that is nothing to ask about.
bool HasTypedChanges(TDataSet* dataSet);
/// Half a record is open again after PostTypedRow, with nothing to ask about.
void CancelUntouchedEdits(const QList<TDataSet*>& dataSets);
/// Those of RowsOnShow that stand on such a row.
QList<TDataSet*> GetTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases);

/// Stores the row, or raises and leaves it open. Behind a complete new one another is opened, as a key would have done;
/// half a one can be gone on with.
void PostTypedRow(TDataSet& rows, const TViewModelList& tabs);
void PostTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases);
/// For the end of a program that can ask nobody any more, also in the middle of other work: stores what was typed into
/// rows whose database is idle and has no transaction open. Left out is what stands in an editor if its field refuses
/// it, or its user is or would be asked about it. What fails goes to the program's exception handler, and its row stays
/// open. Other programs that have locked a file are waited for until the deadline.
void StoreRowsUnasked(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases, QDeadlineTimer deadline);
/// Cancels the row. In the place of a new one another is opened, with the cursor in its first column.
void TakeBackTypedRow(TDataSet& rows, const TViewModelList& tabs);
