#pragma once

// What foreign keys have to do with a change of rows, in words for the user.

#include "lumbra/core/Identifiers.h"

#include <QList>

class TDLDataSet;
class TDLSQLiteDatabase;

struct TBrokenKey {
    /// What keeps the current row from being written or deleted. Empty where that cannot be said.
    QString Reason;
    /// The row's own.
    QString Column;
};
TBrokenKey FindBrokenKey(TDLSQLiteDatabase& database, const TDLDataSet& rows, const QString& tableName);
/// What a question about deleting records of these tables must add: where SQLite deletes too, or clears the reference.
/// Empty in most databases.
QString DescribeCascade(TDLSQLiteDatabase& database, const QList<TQualifiedName>& tables);
