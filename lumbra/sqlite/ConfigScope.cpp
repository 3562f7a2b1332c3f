#include "lumbra/sqlite/ConfigScope.h"

#include "lumbra/sqlite/Database.h"

TConfigScope::TConfigScope(TDLSQLiteDatabase& database, int option, bool on) : FDatabase(database), FOption(option)
{
    constexpr int OnlyAsk = -1;
    Configure(OnlyAsk, &FFormerValue);
    Configure(on ? 1 : 0, nullptr);
}

TConfigScope::~TConfigScope()
{
    Configure(FFormerValue, nullptr);
}

void TConfigScope::Configure(int value, int* result) const
{
    // Whoever closes the connection ends its switches too.
    if (FDatabase.GetConnected())
        FDatabase.GetSQLite3Driver()->sqlite3_db_config(FDatabase.GetHandle(), FOption, value, result);
}
