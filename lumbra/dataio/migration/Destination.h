#pragma once

// What the services share whose destination is a SQLite database.

#include "lumbra/core/Identifiers.h"
#include "lumbra/dataio/migration/SQLiteToSQLite.h"
#include "lumbra/sqlite/ConfigScope.h"

class TDLSQLiteDatabase;

/// Runs the work without foreign keys and change notifications, and with UseTransaction all of it or nothing.
/// The other function ends it: also after a failure, if what has been written stays.
/// Refuses to begin where an open transaction keeps the foreign keys from being switched off.
void WriteToDestination(
    TDLSQLiteDatabase& database, const TDataMigrationOptions& options, const std::function<void()>& work,
    const std::function<void()>& finish = [] {});

/// The tables and views of the database in whose place the chosen objects come, or whose rows are deleted first.
QStringList ListReplaced(TDLSQLiteDatabase& database, const TObjectTransferOptions& options,
                         const std::function<TQualifiedName(const TObjectOption&)>& destNameOf);

/// The pragma statement that switches foreign keys on or off.
QString SwitchForeignKeysSQL(bool on);

/// While it lives, the connection's changes reach no model and no view. Afterwards they do, all at once.
class TChangesUnannounced {
public:
    Q_DISABLE_COPY_MOVE(TChangesUnannounced)
    explicit TChangesUnannounced(TDLSQLiteDatabase& database);
    ~TChangesUnannounced();

private:
    TDLSQLiteDatabase& FDatabase;
};

/// While it lives, none of the connection's triggers fires: what they would do stands in the rows that arrive.
class TTriggersOff {
public:
    Q_DISABLE_COPY_MOVE(TTriggersOff)
    explicit TTriggersOff(TDLSQLiteDatabase& database);
    ~TTriggersOff();

private:
    TDLSQLiteDatabase& FDatabase;
    TConfigScope FSwitch;
    QStringList FTemporaryTriggers;
};

/// Rebuilds the full-text indexes over these tables, whose rows have been written while no trigger told the indexes,
/// but for the fresh ones. Answers those that SQLite cannot rebuild, with its reasons.
QStringList RebuildIndexesOver(TDLSQLiteDatabase& database, const QList<TQualifiedName>& writtenTables,
                               const QList<TQualifiedName>& freshIndexes = {});

/// The pair "any database to SQLite" in the registry. It transfers nothing itself.
class TBaseDatabaseToSQLite : public TDataMigrationService {
public:
    TClass SourceClass() const override;
    TClass DestClass() const override;
};
