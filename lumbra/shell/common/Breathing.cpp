#include "lumbra/shell/common/Breathing.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/sqlite/Database.h"
#include "platform/ui/WindowMessages.h"

#include <QScopedValueRollback>

void TBreathing::Breathe()
{
    // A window that is being painted may read from a second database whose work breathes.
    if (FIsBreathing || !IsDue())
        return;
    const QScopedValueRollback breathing(FIsBreathing, true);
    if (FCancelButton)
        ProcessWindowMessages(*FCancelButton);
    else
        ProcessMessagesAndCheckEscape();
    FNext.setRemainingTime(Interval);
}

void RunBreathing(TDLSQLiteDatabase& database, const std::function<void()>& work)
{
    const TWaitCursor cursor;
    TBreathing breathing;
    const QScopedValueRollback<TProgressEvent> progress(database.OnProgress,
                                                        [&](QObject*, bool&) { breathing.Breathe(); });
    work();
}
