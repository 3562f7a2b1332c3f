#pragma once

#include <QStringList>

class TDLSQLiteDatabase;
class TMetadataBaseItem;

/// What a command keeps of a selected table or view: any refresh may free the item, also one behind a question.
struct TNamedObject {
    enum class TKind { Table, VirtualTable, View };

    explicit TNamedObject(const TMetadataBaseItem& item);

    TKind Kind = TKind::Table;
    /// As the model shows it.
    QString Name;
    /// The ObjectKey of each other table that its foreign keys point to.
    QStringList Parents;
};

/// Drops all of them or, after a failure, none: views, then virtual tables, then each table after those that refer
/// to it. Raises for tables that refer to one another.
void DropObjects(TDLSQLiteDatabase& database, const QList<TNamedObject>& objects);
