#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

class TDLSQLiteDatabase;

/// The Transaction menu, on the current database.
/// A command that has nothing to begin or to end does nothing. Rows that were typed into are posted first, so that each
/// belongs to the transaction in which it was typed; a rollback cancels them.
class TTransactionCommands : public TCommandGroup {
public:
    explicit TTransactionCommands(TLumbraMainViewModel& main);

private:
    void AnswerWithConnection(const QString& actionName, std::function<void(TDLSQLiteDatabase&)> handler);
    void PostTypedRows() const;
    void RollBack(TDLSQLiteDatabase& database, const QString& sql);
};
