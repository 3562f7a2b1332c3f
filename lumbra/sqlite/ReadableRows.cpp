#include "lumbra/sqlite/ReadableRows.h"

#include <algorithm>

#include <sqlite3.h>

bool TReadableRows::EndAt(const ESQLiteException& failure, const TDLSQLiteDatabase& database)
{
    constexpr int Damage[] = {SQLITE_CORRUPT, SQLITE_NOTADB, SQLITE_IOERR};
    if (!Current || &Current->FDatabase != &database || std::ranges::count(Damage, failure.ErrorCode()) == 0)
        return false;
    if (!Current->Failure)
        Current->Failure = std::current_exception();
    return true;
}
