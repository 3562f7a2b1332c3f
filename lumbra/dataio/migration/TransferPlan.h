#pragma once

#include "lumbra/dataio/migration/ObjectOption.h"

class TDLSQLiteDatabase;

enum class TObjectKind { Table, VirtualTable, View };

/// What a transfer from SQLite does with one object. It holds texts only: while the window breathes, the source's
/// model may refresh and free its items.
struct TPlannedObject {
    TObjectKind Kind = TObjectKind::Table;
    TQualifiedName Name;
    /// Empty when the structure is not wanted; there are no indexes then.
    QString CreateSQL = {};
    QStringList IndexSQL = {};
    QStringList TriggerSQL = {};
    /// Makes room for those triggers on an object that stays.
    QStringList DropTriggerSQL = {};
    bool IncludeData = false;
    /// The table is created as it stands in the source, with AUTOINCREMENT if it has that.
    bool KeepsKey = false;

    bool IsCreated() const { return !CreateSQL.isEmpty(); }
};

/// The chosen objects, each behind those that it needs as far as they don't need each other.
/// Raises for one that is gone, and for one whose stored text is no valid UTF-8.
QList<TPlannedObject> PlanTransfer(TDLSQLiteDatabase& source, const TObjectOptions& options);

/// How the rows of a table reach the destination.
struct TPlannedRows {
    enum class TWay {
        Copy,
        /// A full-text table that indexes another table's rows, which must have arrived first.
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

enum class TRowIDs { Renumber, Preserve };

TPlannedRows PlanRows(TDLSQLiteDatabase& source, const TPlannedObject& table, TRowIDs rowIDs);
