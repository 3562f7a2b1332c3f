#include "lumbra/views/data/StoppableWork.h"

#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/ui/WindowMessages.h"

#include <QDeadlineTimer>
#include <QScopeGuard>

namespace {

/// Input is dropped while the windows breathe, so short work goes without.
constexpr std::chrono::milliseconds FirstBreath(250);
constexpr std::chrono::milliseconds BreathInterval(20);

} // namespace

void RunStoppable(TDataSet* dataSet, const std::function<void()>& work)
{
    const auto* rows = qobject_cast<TDLSQLDataSet*>(dataSet);
    const QPointer<TDLSQLiteDatabase> database = rows ? rows->GetDatabase() : nullptr;
    if (!database || database->OnProgress)
        return work();

    QDeadlineTimer nextBreath(FirstBreath);
    database->OnProgress = [&nextBreath](QObject*, bool& goOn) {
        if (!nextBreath.hasExpired())
            return;
        goOn = !ProcessMessagesAndCheckEscape();
        nextBreath.setRemainingTime(BreathInterval);
    };
    const auto detach = qScopeGuard([&] {
        if (database)
            database->OnProgress = nullptr;
    });
    work();
}
