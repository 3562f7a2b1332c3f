#include "lumbra/shell/objects/TransactionCommands.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/ui/forms/Prompts.h"
#include "platform/rtl/Localize.h"

namespace {

/// Proposes the only one of the names. Nothing after Cancel, and when none was given or chosen.
std::optional<QString> AskForSavepoint(const QStringList& names)
{
    const std::optional<QString> name = GenericTextInput(Localize("Savepoint"), Localize("Savepoint name"), names,
                                                         names.size() == 1 ? names.front() : QString());
    return name && !name->isEmpty() ? name : std::nullopt;
}

void RunOnOpenSavepoint(TDLSQLiteDatabase& database, const QString& command)
{
    if (const std::optional<QString> name = AskForSavepoint(database.GetSavepointNames()))
        database.Execute(command + u' ' + QuoteName(*name));
}

} // namespace

TTransactionCommands::TTransactionCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    AnswerWithConnection("acBeginTransaction", [](TDLSQLiteDatabase& database) {
        if (!database.GetInTransaction())
            database.BeginTransaction();
    });
    AnswerWithConnection("acCommit", [](TDLSQLiteDatabase& database) {
        if (database.GetInTransaction())
            database.Commit();
    });
    AnswerWithConnection("acRollback", [](TDLSQLiteDatabase& database) {
        if (database.GetInTransaction())
            database.Rollback();
    });
    AnswerWithConnection("acSavepoint", [](TDLSQLiteDatabase& database) {
        if (const std::optional<QString> name = AskForSavepoint({}))
            database.Execute("SAVEPOINT " + QuoteIdentifier(*name));
    });
    AnswerWithConnection("acReleaseSavepoint",
                         [](TDLSQLiteDatabase& database) { RunOnOpenSavepoint(database, "RELEASE"); });
    AnswerWithConnection("acRollbackToSavepoint",
                         [](TDLSQLiteDatabase& database) { RunOnOpenSavepoint(database, "ROLLBACK TO"); });
}

void TTransactionCommands::AnswerWithConnection(const QString& actionName, void (*handler)(TDLSQLiteDatabase&))
{
    Answer(actionName, [this, handler] {
        if (TDLSQLiteDatabase* database = FMain.CurrentDatabase(); database && database->GetConnected())
            handler(*database);
    });
}
