#pragma once

#include "lumbra/shell/commands/CommandGroup.h"

class TDLSQLiteDatabase;

/// The Transaction menu, on the current database.
/// A command that has nothing to begin or to end does nothing.
class TTransactionCommands : public TCommandGroup {
public:
    explicit TTransactionCommands(TLumbraMainViewModel& main);

private:
    void AnswerWithConnection(const QString& actionName, void (*handler)(TDLSQLiteDatabase&));
};
