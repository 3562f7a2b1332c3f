#pragma once

// SQLite counts a whole table in one instruction, which may last minutes and reports no progress. It does heed an
// interruption, but only another thread can send one meanwhile.

#include <functional>

class TSQLHandle;
class TSQLite3Driver;
struct sqlite3;
struct sqlite3_stmt;

/// Whether the next step of a query may count a whole table.
bool MayCountTable(const TSQLite3Driver& driver, sqlite3* db, const TSQLHandle& query);

/// Takes one step on a thread of its own, and answers its result code. Meanwhile `goesOn` is asked again and again on
/// the calling thread, and must leave the connection alone; false makes the result SQLITE_INTERRUPT.
int StepAside(const TSQLite3Driver& driver, sqlite3* db, sqlite3_stmt* statement, const std::function<bool()>& goesOn);
