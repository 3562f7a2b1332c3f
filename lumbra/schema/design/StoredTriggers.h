#pragma once

#include "lumbra/core/Identifiers.h"

class TDLSQLiteDatabase;

/// A trigger as its master table holds it: enough to take it away and to make it again.
struct TStoredTrigger {
    QString DropSQL() const;
    QString CreateSQL() const;

    TQualifiedName Name;
    QString SQL;
};

using TStoredTriggers = QList<TStoredTrigger>;

/// Those that a table or view has at this moment, the temporary ones too. Not in the order of their creation.
TStoredTriggers ReadTriggers(TDLSQLiteDatabase& database, const TQualifiedName& object);
/// Those that have these bare names, in the order of the names.
TStoredTriggers TriggersNamed(TStoredTriggers triggers, const QStringList& names);
