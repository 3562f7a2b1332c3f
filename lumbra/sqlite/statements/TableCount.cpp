#include "lumbra/sqlite/statements/TableCount.h"

#include "lumbra/sqlite/statements/SQLHandle.h"
#include "platform/rtl/Text.h"

#include <future>

namespace {

constexpr std::chrono::milliseconds PollInterval(5);

bool ProgramCountsTable(const TSQLite3Driver& driver, sqlite3* db, const QString& sql)
{
    constexpr int OpcodeColumn = 1;
    sqlite3_stmt* program = nullptr;
    driver.sqlite3_prepare_v2(db, ("explain " + sql).toUtf8().constData(), -1, &program, nullptr);
    bool counts = false;
    while (program && !counts && driver.sqlite3_step(program) == SQLITE_ROW)
        counts =
            qstrcmp(reinterpret_cast<const char*>(driver.sqlite3_column_text(program, OpcodeColumn)), "Count") == 0;
    driver.sqlite3_finalize(program);
    return counts;
}

} // namespace

bool MayCountTable(const TSQLite3Driver& driver, sqlite3* db, const TSQLHandle& query)
{
    // Asking costs as much as preparing, which is too much for each row, and for each look-up by key.
    constexpr qint64 MostUnionParts = 500;
    const qint64 rows = query.GetLastSteppedRecNo();
    const QString& sql = query.CurrentStatement();
    if (rows >= MostUnionParts || query.Info().Command != scSelect)
        return false;
    const bool isWorthAsking =
        rows == 0 ? query.ParameterCount() == 0 : ContainsText(sql, u"count(") && ContainsText(sql, u"union");
    return isWorthAsking && driver.sqlite3_threadsafe() && ProgramCountsTable(driver, db, sql);
}

int StepAside(const TSQLite3Driver& driver, sqlite3* db, sqlite3_stmt* statement, const std::function<bool()>& goesOn)
{
    std::future<int> result = std::async(std::launch::async, driver.sqlite3_step, statement);
    bool stopped = false;
    do {
        stopped = stopped || !goesOn();
        // Again and again: SQLite forgets an interruption that comes just before the statement starts.
        if (stopped)
            driver.sqlite3_interrupt(db);
    } while (result.wait_for(PollInterval) != std::future_status::ready);
    return stopped ? SQLITE_INTERRUPT : result.get();
}
