#include "lumbra/sqlite/UndoScope.h"

#include "lumbra/core/Identifiers.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Guard.h"

TUndoScope::TUndoScope(TDLSQLiteDatabase& database)
    : FDatabase(database), FWasInTransaction(database.GetInTransaction()), FSavepointCount(database.GetSavepointCount())
{}

TUndoScope::~TUndoScope()
{
    Guard([this] { Undo(); });
}

bool TUndoScope::HasOpenWork() const
{
    return FDatabase.GetInTransaction() && (!FWasInTransaction || FDatabase.GetSavepointCount() > FSavepointCount);
}

void TUndoScope::Undo()
{
    if (HasOpenWork() && !FWasInTransaction)
        FDatabase.Rollback();
    // One by one, because a name may stand twice, and then means the newer savepoint.
    while (HasOpenWork()) {
        const QString name = QuoteName(FDatabase.GetSavepoint(FDatabase.GetSavepointCount() - 1));
        FDatabase.Execute("ROLLBACK TO " + name + "; RELEASE " + name);
    }
}
