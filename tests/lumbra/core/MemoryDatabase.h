#pragma once

#include "platform/rtl/Exceptions.h"

#include <QStringList>

#include <sqlite3.h>

/// A real SQLite database, to judge the SQL texts that the core library writes.
class TMemoryDatabase {
public:
    TMemoryDatabase() { Check(sqlite3_open(":memory:", &FHandle)); }
    ~TMemoryDatabase() { sqlite3_close(FHandle); }

    /// Runs all statements of the text and answers the first column of their rows.
    QStringList Execute(const QString& sql)
    {
        QStringList values;
        const auto collect = [](void* list, int, char** row, char**) {
            static_cast<QStringList*>(list)->append(row[0]);
            return 0;
        };
        Check(sqlite3_exec(FHandle, sql.toUtf8().constData(), collect, &values, nullptr));
        return values;
    }

    double ReadDouble(const QString& literal)
    {
        sqlite3_stmt* statement = nullptr;
        Check(sqlite3_prepare_v2(FHandle, ("select " + literal).toUtf8().constData(), -1, &statement, nullptr));
        sqlite3_step(statement);
        const double value = sqlite3_column_double(statement, 0);
        Check(sqlite3_finalize(statement));
        return value;
    }

private:
    void Check(int result) const
    {
        if (result != SQLITE_OK)
            throw EDatabaseError(sqlite3_errmsg(FHandle));
    }

    sqlite3* FHandle = nullptr;
};
