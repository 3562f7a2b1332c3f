#pragma once

// What the services share whose destination is a SQLite database.

#include "lumbra/dataio/migration/DataMigration.h"

class TDLSQLiteDatabase;

/// Runs the work without foreign keys and change notifications, and with UseTransaction all of it or nothing.
/// Refuses to begin where an open transaction keeps the foreign keys from being switched off.
void WriteToDestination(TDLSQLiteDatabase& database, const TDataMigrationOptions& options,
                        const std::function<void()>& work);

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

/// The pair "any database to SQLite" in the registry. It transfers nothing itself.
class TBaseDatabaseToSQLite : public TDataMigrationService {
public:
    TClass SourceClass() const override;
    TClass DestClass() const override;
};
