#include "lumbra/dataio/migration/SQLiteScriptToSQLite.h"

#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/schema/items/SQLGen.h"
#include "lumbra/shell/sql/ScriptReader.h"
#include "lumbra/sqlite/Database.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

#include <QIODevice>
#include <QScopedValueRollback>

namespace {

/// Rolls back, at its end, the transaction or the savepoints that were begun during its life and are still open.
class TScriptTransactions {
public:
    Q_DISABLE_COPY_MOVE(TScriptTransactions)
    explicit TScriptTransactions(TDLSQLiteDatabase& database) : FDatabase(database) {}
    ~TScriptTransactions()
    {
        Guard([this] { RollBack(); });
    }

    bool AreOpen() const
    {
        return FWasInTransaction ? FDatabase.GetSavepointCount() > FSavepointCount : FDatabase.GetInTransaction();
    }

private:
    void RollBack()
    {
        if (AreOpen() && !FWasInTransaction)
            FDatabase.Rollback();
        while (AreOpen()) {
            const QString name = FDatabase.GetSavepoint(FDatabase.GetSavepointCount() - 1);
            FDatabase.Execute(GenerateRollbackToSQL(name));
            FDatabase.Execute(GenerateReleaseSQL(name));
        }
    }

    TDLSQLiteDatabase& FDatabase;
    const bool FWasInTransaction = FDatabase.GetInTransaction();
    const int FSavepointCount = FDatabase.GetSavepointCount();
};

} // namespace

TClass TSQLiteScriptToSQLite::SourceClass() const
{
    return TClass::Of<QIODevice>();
}

TClass TSQLiteScriptToSQLite::DestClass() const
{
    return TClass::Of<TDLSQLiteDatabase>();
}

QIODevice& TSQLiteScriptToSQLite::SourceStream() const
{
    return *static_cast<QIODevice*>(GetSource());
}

TDLSQLiteDatabase& TSQLiteScriptToSQLite::DestDatabase() const
{
    return *static_cast<TDLSQLiteDatabase*>(GetDest());
}

void TSQLiteScriptToSQLite::Execute()
{
    Assert(FOptions.Encoding.has_value(), "A script needs an encoding");
    RunAndReport(FOptions, [this] {
        // Interrupting a write takes the whole transaction back, which must not be the user's own.
        const bool mayInterrupt = !DestDatabase().GetInTransaction();
        WriteToDestination(DestDatabase(), FOptions, [&] { ExecuteScript(mayInterrupt); });
    });
}

void TSQLiteScriptToSQLite::ExecuteScript(bool mayInterrupt)
{
    constexpr int Whole = 1000;
    const TWaitCursor waitCursor;
    const TScriptTransactions transactions(DestDatabase());
    const QScopedValueRollback<TProgressEvent> progress(
        DestDatabase().OnProgress, [&](QObject*, bool& goOn) { goOn = !(DoCheckAbort() && mayInterrupt); });

    QIODevice& stream = SourceStream();
    const qint64 size = stream.size();
    TScriptReader reader(stream, *FOptions.Encoding);
    for (TStatementList statements; !(statements = reader.ReadStatements()).isEmpty();) {
        if (reader.HasInvalidBytes())
            throw EConvertError(Localize("The script holds bytes that are no text in the encoding %s.",
                                         FOptions.Encoding->GetName().constData()));
        ExecuteStatements(std::move(statements));
        if (size > 0)
            OnProgress(this, int(std::min(stream.pos(), size) * Whole / size), Whole);
    }
    if (transactions.AreOpen())
        throw Exception(Localize("The script ends inside a transaction, which has been rolled back."));
}

void TSQLiteScriptToSQLite::ExecuteStatements(TStatementList statements)
{
    TDLSQLiteDatabase& database = DestDatabase();
    try {
        for (TSQLHandle handle(database, std::move(statements)); !handle.Complete();) {
            StopIfAborted();
            database.Prepare(handle);
            database.ExecuteNext(handle);
        }
    } catch (const ESQLiteException& failure) {
        if (GetAborted() && failure.ErrorCode() == SQLITE_INTERRUPT)
            throw EAbort();
        throw;
    }
}
