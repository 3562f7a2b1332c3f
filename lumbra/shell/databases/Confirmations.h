#pragma once

// The questions that come before connections close. Each asks only when something is at stake, carries the answer
// out, and is false after Cancel. A commit that is refused raises and leaves the work as it was. A row that is refused
// is asked about again: its user goes on with it, or drops it.

#include <QList>
#include <QString>

class TDLSQLiteDatabase;
class TDataSet;
class TDLSQLiteMetadata;
class TMetadataList;
class TViewModelList;

using TDatabases = QList<TDLSQLiteMetadata*>;

/// In the order of the buttons.
enum class TKeepOrDrop { Keep, Drop, Cancel };
TKeepOrDrop AskKeepOrDrop(const QString& caption, const QString& prompt, const QString& keep, const QString& drop);

TDatabases AllOf(const TMetadataList& databases);

bool ConfirmPendingEdits(const QList<TDataSet*>& dataSets);
/// Before the Data tab shows another table. It asks only about a row that is refused, since closing would drop that.
bool ConfirmLeavingTable(const TViewModelList& tabs);
/// For the tabs that show rows of these databases. Also before a table is altered, which its edited row would not fit.
bool ConfirmEditedRows(const TViewModelList& tabs, const TDatabases& databases);
/// ConfirmEditedRows, if the script alters or drops something. Any other finds the edited rows stored.
bool ConfirmScript(QStringView script, const TViewModelList& tabs, TDLSQLiteMetadata& database);
bool ConfirmTransactions(const TDatabases& databases);
/// What exists only in memory, then edited rows, then transactions. Also before a connection is closed only to be
/// opened again.
bool ConfirmDisconnect(const TViewModelList& tabs, const TDatabases& databases);
/// For an attached database, which may exist only in memory.
bool ConfirmDetach(TDLSQLiteDatabase& database, const QString& schemaName);

/// For the end of a program that can ask nobody any more: cancels the edited rows and rolls the transactions back. What
/// fails goes to the program's exception handler and stops nothing.
void DropUnfinishedWork(const TViewModelList& tabs, const TDatabases& databases);

/// The database, or one that is attached to it, has objects and no file.
bool HoldsDataInMemory(const TDLSQLiteMetadata& metadata);
