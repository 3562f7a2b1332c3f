#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

#include <QHash>

class TDLSQLiteDatabase;
class TDataSet;

/// The Transaction menu, on the current database.
/// A command that has nothing to begin or to end does nothing. Rows that were typed into are posted first, so that each
/// belongs to the transaction in which it was typed; a rollback takes them back.
class TTransactionCommands : public TCommandGroup {
public:
    explicit TTransactionCommands(TLumbraMainViewModel& main);

private:
    void AnswerWithConnection(const QString& actionName, std::function<void(TDLSQLiteDatabase&)> handler);
    QList<TDataSet*> GetTypedRows() const;
    void PostTypedRows() const;
    void Begin(TDLSQLiteDatabase& database);
    void RollBack(TDLSQLiteDatabase& database, const QString& sql);

    /// Rows that a rollback has left open for the next transaction, with their datasets' arrangement at that time.
    QHash<const TDataSet*, qint64> FKeptRows;
};
