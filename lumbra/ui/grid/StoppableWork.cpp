#include "lumbra/ui/grid/StoppableWork.h"

#include "lumbra/binding/Progress.h"
#include "lumbra/sqlite/dataset/SQLDataSet.h"
#include "platform/rtl/Localize.h"
#include "platform/ui/WindowMessages.h"

#include <QScopedValueRollback>

namespace {

using namespace std::chrono_literals;

/// Input is dropped while the windows breathe, so short work goes without.
constexpr auto FirstBreath = 250ms;
constexpr auto BreathInterval = 20ms;
/// For that long, what is typed during work that nobody has asked for waits for its end.
constexpr auto TypingKept = 3s;

/// As a refusal, it leaves the dataset as it was.
class EMoveStopped : public ELoadRefused {
public:
    using ELoadRefused::ELoadRefused;
};

TDLSQLiteDatabase* DatabaseOf(const TDataSet* dataSet)
{
    const auto* rows = qobject_cast<const TDLSQLDataSet*>(dataSet);
    return rows ? rows->GetDatabase() : nullptr;
}

QString WithEscapeHint(const QString& message)
{
    return Localize("%s (Esc stops)", message);
}

} // namespace

void RunStoppable(TDataSet* dataSet, const std::function<void()>& work, TWorkOrigin origin)
{
    // One Esc holds for all the work: a dataset that has not got its rows tries again in other ways.
    const TEscapeWatch watch(dataSet, origin, [stopped = false](bool escaped) mutable {
        stopped |= escaped;
        GetProgress().DoProgress(WithEscapeHint(Localize("Reading records...")), 0, 0);
        return !stopped;
    });
    work();
}

void MoveOrStay(TDataSet& dataSet, const std::function<void()>& move)
{
    TDLSQLiteDatabase* database = DatabaseOf(&dataSet);
    if (!database || !database->OnProgress || database->IsBusy())
        return move();
    const QScopedValueRollback<TProgressEvent> progress(database->OnProgress,
                                                        [ask = database->OnProgress](QObject* sender, bool& goOn) {
                                                            ask(sender, goOn);
                                                            if (!goOn)
                                                                throw EMoveStopped("The move was stopped");
                                                        });
    try {
        move();
    } catch (const EMoveStopped&) {
        throw EAbort();
    }
}

TEscapeWatch::TEscapeWatch(TDataSet* dataSet, TWorkOrigin origin, TGoesOn goesOn)
    : FGoesOn(std::move(goesOn)), FNextBreath(FirstBreath), FInputKept(origin == TWorkOrigin::User ? 0s : TypingKept)
{
    TDLSQLiteDatabase* database = DatabaseOf(dataSet);
    if (!database || database->OnProgress)
        return;
    FDatabase = database;
    database->OnProgress = [this](QObject*, bool& goOn) { goOn = Breathe(); };
}

TEscapeWatch::~TEscapeWatch()
{
    if (FDatabase)
        FDatabase->OnProgress = nullptr;
}

bool TEscapeWatch::Breathe()
{
    if (!FNextBreath.hasExpired())
        return true;
    bool escaped = false;
    if (FInputKept.hasExpired())
        escaped = ProcessMessagesAndCheckEscape();
    else
        ProcessMessagesButInput();
    const bool goesOn = FGoesOn(escaped);
    // After an interruption, there is time to read the former rows again.
    FNextBreath.setRemainingTime(goesOn ? BreathInterval : FirstBreath);
    return goesOn;
}

TWriteProgress::TWriteProgress(TDataSet& dataSet, QString message, qint64 rowCount)
    : FMessage(std::move(message)), FRowCount(rowCount), FWatch(&dataSet, TWorkOrigin::User, [this](bool escaped) {
          FStopped |= escaped;
          GetProgress().DoProgress(WithEscapeHint(FMessage), FRow, FRowCount);
          return true;
      })
{}

void TWriteProgress::NextRow()
{
    CheckStopped();
    ++FRow;
}

void TWriteProgress::CheckStopped() const
{
    if (FStopped)
        throw EAbort();
}
