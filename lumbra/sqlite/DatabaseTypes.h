#pragma once

// The small values that a connection takes and gives.

#include "platform/data/FieldType.h"
#include "platform/data/IndexDefs.h"
#include "platform/rtl/Method.h"

class TSQLHandle;

namespace DatabaseEnums {
Q_NAMESPACE

enum TDatabaseStatus { dsConnected, dsDisconnected, dsUnavailable, dsAccessError };
Q_ENUM_NS(TDatabaseStatus)

enum TStringOption { soUseMemo = 1, soUseDefaultSize = 2 };
Q_DECLARE_FLAGS(TStringOptions, TStringOption)
Q_FLAG_NS(TStringOptions)
Q_DECLARE_OPERATORS_FOR_FLAGS(TStringOptions)

} // namespace DatabaseEnums
using DatabaseEnums::TDatabaseStatus;
using DatabaseEnums::TStringOptions;
using enum DatabaseEnums::TDatabaseStatus;
using enum DatabaseEnums::TStringOption;

/// Sender and statement.
using TSQLEvent = TMethodOf<QObject*, const QString&>;
/// Sender, statement and SQLite's result code.
using TSQLAfterEvent = TMethodOf<QObject*, const QString&, int>;
/// Sender, statement and nanoseconds.
using TProfileEvent = TMethodOf<QObject*, const QString&, quint64>;
/// Sender and whether to go on; false interrupts the statement.
using TProgressEvent = TMethodOf<QObject*, bool&>;
using TProgressProc = std::function<void(int remainingPages, int pageCount, bool& cancel)>;

using TBinder = std::function<void(TSQLHandle&)>;
using TRowVisitor = std::function<void(const TSQLHandle&)>;

enum class TReadResult {
    /// The reader had enough; the statement stands on its row.
    Paused,
    AtEnd,
    /// By the user, through OnProgress or Interrupt.
    Aborted
};

struct TOpenSchema {
    QString Name;
    /// Empty for a database in memory and for the temporary one.
    QString FileName;
};

enum class TSystemObjects { Skip, Include };

struct TNameListOptions {
    /// Those whose names begin with "sqlite_".
    bool System = false;
    /// The tables in which a virtual table keeps its data.
    bool Shadow = false;
    /// Put the schema before each name, unless it is "main".
    bool Qualify = false;
};

struct TIndexRecord {
    /// Empty for an INTEGER PRIMARY KEY.
    QString IndexName;
    TIndexOptions Options;
};

/// One column of a table or a result.
struct TFieldRecord {
    /// Unique among its neighbours.
    QString FieldName;
    QString OriginalFieldName;
    /// "VARCHAR(20)", of which SQLType is "VARCHAR".
    QString FullSQLType;
    QString SQLType;
    TFieldType DataType = ftWideString;
    int Size = 0;
    int Precision = 0;
    bool Required = false;
    QString DefaultValue;
};
using TFieldRecordArray = QList<TFieldRecord>;

/// What becomes of the changes that failed work has made in its savepoint.
enum class TOnFailure { RollBack, KeepChanges };

/// Which Nulls of a record an INSERT names. The others are left to the defaults of their columns.
enum class TInsertNulls { Skip, IfSet, Include };

/// What one INSERT, UPDATE or DELETE did.
struct TRowChange {
    /// Rows of its own table; always 0 for a view.
    qint64 Changes = 0;
    /// Triggers and foreign keys included.
    qint64 TotalChanges = 0;
    qint64 LastInsertRowID = 0;
};
