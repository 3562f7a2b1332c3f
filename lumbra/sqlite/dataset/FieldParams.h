#pragma once

// How the values of a dataset's fields go into statements: as stored values (Storage.h).

#include "lumbra/sqlite/Storage.h"

#include <QStringList>

class TDLDataSet;
class TField;

/// The values that identify one row, and the columns of its table that hold them.
struct TRowKey {
    /// "where" and one comparison for each column, which finds NULL too; empty without columns.
    QString WhereClause() const;
    /// Also asks for exactly this value in that column.
    void Require(const QString& column, const QVariant& value);

    QStringList Columns;
    QVariantList Values;
    /// By which the columns are compared; an empty or missing one means the column's own.
    QStringList Collations = {};
};

/// Raises ESQLiteException for a type that SQLite cannot store.
QVariant ValueToParam(TFieldType type, const QVariant& value, const TStorageOptions& options);
/// The whole value. One that came from SQLite goes back in the form it came in, whatever its field's type.
QVariant FieldToParam(const TField& field);
/// The same for the value before the edit in progress.
QVariant OldFieldToParam(const TField& field);
/// The column that the field was selected from.
QString FieldOriginName(const TField& field);

/// Of the current record; without columns when the dataset has no key.
TRowKey KeyOf(const TDLDataSet& dataSet);
/// The same as it was before the edit in progress.
TRowKey OldKeyOf(const TDLDataSet& dataSet);
