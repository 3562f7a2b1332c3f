#pragma once

#include <QStringList>

class TDLSQLiteDatabase;
class TSQLiteTableInfo;

/// Where a column gets a numeric type, SQLite turns each text that reads like a number into that number: 007 into 7.
/// Answers one example for each column whose stored values would change, as "column: 007 → 7". It reads the table only
/// where a new type has another affinity.
QStringList FindConvertedValues(TDLSQLiteDatabase& database, const TSQLiteTableInfo& source,
                                const TSQLiteTableInfo& design);

/// SQLite leaves a text that it can't read as it is, such as 12,5 or 12.08.2026, also in a column for numbers or dates.
/// Answers how many there would be in each column that gets such a type, as "column: 3, for example 12,5". Empty texts
/// don't count.
QStringList FindUnreadTexts(TDLSQLiteDatabase& database, const TSQLiteTableInfo& source,
                            const TSQLiteTableInfo& design);

/// Answers how many values go with each column that the design deletes, as "column: 159". Nulls are none.
QStringList FindDeletedValues(TDLSQLiteDatabase& database, const TSQLiteTableInfo& source,
                              const TSQLiteTableInfo& design);
