#include "lumbra/shell/common/Breathing.h"

#include "lumbra/schema/WaitCursor.h"
#include "lumbra/sqlite/Database.h"
#include "platform/ui/WindowMessages.h"

#include <QScopedValueRollback>

void TBreathing::Breathe()
{
    if (!IsDue())
        return;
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
