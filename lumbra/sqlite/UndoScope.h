#pragma once

#include <QtGlobal>

class TDLSQLiteDatabase;

/// Rolls back, at its end, the transaction or the savepoints that were begun during its life and are still open.
/// Work that has succeeded therefore commits or releases first. It lives on the main thread's stack, within the
/// life of its connection. A failure at its end goes to the exception handler, behind the one that ended the work.
class TUndoScope {
public:
    Q_DISABLE_COPY_MOVE(TUndoScope)
    explicit TUndoScope(TDLSQLiteDatabase& database);
    ~TUndoScope();

    /// False too where SQLite has rolled back by itself, as for ON CONFLICT ROLLBACK or a full disk.
    bool HasOpenWork() const;
    /// For a caller that goes on afterwards, and so must know of a failure.
    void Undo();

private:
    TDLSQLiteDatabase& FDatabase;
    const bool FWasInTransaction;
    const int FSavepointCount;
};
