#include "lumbra/dataio/migration/SQLiteScriptToSQLite.h"

#include "lumbra/dataio/migration/Destination.h"
#include "lumbra/schema/WaitCursor.h"
#include "lumbra/shell/sql/ScriptReader.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/sqlite/UndoScope.h"
#include "platform/rtl/Localize.h"

#include <QIODevice>
#include <QScopedValueRollback>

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
    const TUndoScope transactions(DestDatabase());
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
    if (transactions.HasOpenWork())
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
