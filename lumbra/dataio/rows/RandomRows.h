#pragma once

#include <QString>

#include <functional>

class TDLSQLiteDatabase;

struct TRandomRowsResult {
    qint64 Count = 0;
    /// Why the last row that was skipped could not be inserted.
    QString LastFailure;
};

/// Inserts rows of random values into a table, whose name may be quoted and have a schema. A row that fails is
/// skipped; too many failures end the run. Every 100 rows `goOn` hears the count, and may end it too.
/// Raises when the rows have been rolled back, or could not be committed. Main thread only.
TRandomRowsResult InsertRandomRows(TDLSQLiteDatabase& database, const QString& tableName, qint64 count,
                                   const std::function<bool(qint64 inserted)>& goOn);
