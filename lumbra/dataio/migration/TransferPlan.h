#pragma once

#include "lumbra/dataio/migration/ObjectOption.h"

class TDLSQLiteDatabase;

enum class TObjectKind { Table, VirtualTable, View };

struct TPlannedTrigger {
    /// With the schema of its own, which is another one for a temporary trigger.
    TQualifiedName Name;
    QString SQL;
};

/// What a transfer from SQLite does with one object. It holds texts only: while the window breathes, the source's
/// model may refresh and free its items.
struct TPlannedObject {
    TObjectKind Kind = TObjectKind::Table;
    TQualifiedName Name;
    /// Empty when the structure is not wanted; there are no indexes then.
    QString CreateSQL = {};
    QStringList IndexSQL = {};
    QList<TPlannedTrigger> Triggers = {};
    bool IncludeData = false;
    /// The table is created as it stands in the source, with AUTOINCREMENT if it has that.
    bool KeepsKey = false;
    /// A full-text table over the rows of another one, which must have arrived before it is made.
    bool IsIndex = false;
    /// Why SQLite cannot read a virtual table, or build its index. It can't be made again then.
    QString Objection = {};

    bool IsCreated() const { return !CreateSQL.isEmpty(); }
};

/// The chosen objects, each behind those that it needs as far as they don't need each other.
/// Raises for one that is gone, and for one whose stored text is no valid UTF-8.
QList<TPlannedObject> PlanTransfer(TDLSQLiteDatabase& source, const TObjectOptions& options);

/// How the rows of a table reach the destination.
struct TPlannedRows {
    enum class TWay {
        Copy,
        /// A full-text table that indexes another table's rows.
        Rebuild,
        /// A full-text table without content.
        Unreadable,
        /// A module that only shows what is kept elsewhere.
        None
    };

    TWay Way = TWay::Copy;
    QStringList Columns = {};
    /// One of them is missing from an INSERT that names no columns.
    bool HasHiddenColumn = false;
};

/// SQLite's reason why a virtual table cannot be read or built; empty if it can. A damaged one is no reason to give up
/// all other tables. Any other failure is raised.
QString VirtualTableObjection(const std::function<void()>& attempt);

/// Whether a full-text table indexes rows of these tables. Of one over a view, it answers yes.
bool IsIndexOver(TDLSQLiteDatabase& database, const TQualifiedName& index, const QList<TQualifiedName>& tables);

enum class TRowIDs { Renumber, Preserve };

TPlannedRows PlanRows(TDLSQLiteDatabase& source, const TPlannedObject& table, TRowIDs rowIDs);
