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
/// Also by what still stands in an editor. An edit that has only begun is nothing to ask about.
bool HasTypedChanges(TDataSet* dataSet);
/// Those of RowsOnShow that stand on such a row.
QList<TDataSet*> GetTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases);

/// Stores them, or raises and leaves the one that is refused open.
void PostTypedRows(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases);
/// For the end of a program that can ask nobody any more, also in the middle of other work: stores what was typed into
/// rows whose database is idle and has no transaction open. Left out is what stands in an editor if its field refuses
/// it. What fails goes to the program's exception handler, and its row stays open. Other programs that have locked a
/// file are waited for until the deadline.
void StoreRowsUnasked(const TViewModelList& tabs, const QList<TDLSQLiteMetadata*>& databases, QDeadlineTimer deadline);
