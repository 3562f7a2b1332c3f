#pragma once

#include "lumbra/sqlite/Exceptions.h"

#include <QScopedValueRollback>

class TDLSQLiteDatabase;

/// While it lives, the rows of the connection's queries seem to end where the file is damaged. The first such failure
/// is kept here. Lives on the stack of the main thread.
class TReadableRows {
public:
    Q_DISABLE_COPY_MOVE(TReadableRows)
    explicit TReadableRows(const TDLSQLiteDatabase& database) : FDatabase(database), FScope(Current, this) {}

    /// To be asked while the failure is being caught: whether the rows are to end there.
    static bool EndAt(const ESQLiteException& failure, const TDLSQLiteDatabase& database);

    std::exception_ptr Failure;

private:
    static inline TReadableRows* Current = nullptr;

    const TDLSQLiteDatabase& FDatabase;
    QScopedValueRollback<TReadableRows*> FScope;
};
