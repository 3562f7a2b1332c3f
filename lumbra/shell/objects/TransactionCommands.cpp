#include "lumbra/shell/objects/TransactionCommands.h"

#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/databases/TypedRows.h"
#include "lumbra/ui/forms/Prompts.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"

namespace {

/// Proposes the only one of the names. Nothing after Cancel, and when none was given or chosen.
std::optional<QString> AskForSavepoint(const QStringList& names)
{
    const std::optional<QString> name = GenericTextInput(Localize("Savepoint"), Localize("Savepoint name"), names,
                                                         names.size() == 1 ? names.front() : QString());
    return name && !name->isEmpty() ? name : std::nullopt;
}

std::optional<QString> AskForOpenSavepoint(const TDLSQLiteDatabase& database)
{
    const std::optional<QString> name = AskForSavepoint(database.GetSavepointNames());
    return name ? std::optional(QuoteName(*name)) : std::nullopt;
}

} // namespace

TTransactionCommands::TTransactionCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    AnswerWithConnection("acBeginTransaction", [this](TDLSQLiteDatabase& database) {
        if (database.GetInTransaction())
            return;
        PostTypedRows();
        database.BeginTransaction();
    });
    AnswerWithConnection("acCommit", [this](TDLSQLiteDatabase& database) {
        if (!database.GetInTransaction())
            return;
        PostTypedRows();
        database.Commit();
    });
    AnswerWithConnection("acRollback", [this](TDLSQLiteDatabase& database) {
        if (database.GetInTransaction())
            RollBack(database, "ROLLBACK");
    });
    AnswerWithConnection("acSavepoint", [this](TDLSQLiteDatabase& database) {
        if (const std::optional<QString> name = AskForSavepoint({})) {
            PostTypedRows();
            database.Execute("SAVEPOINT " + QuoteIdentifier(*name));
        }
    });
    AnswerWithConnection("acReleaseSavepoint", [this](TDLSQLiteDatabase& database) {
        if (const std::optional<QString> name = AskForOpenSavepoint(database)) {
            PostTypedRows();
            database.Execute("RELEASE " + *name);
        }
    });
    AnswerWithConnection("acRollbackToSavepoint", [this](TDLSQLiteDatabase& database) {
        if (const std::optional<QString> name = AskForOpenSavepoint(database))
            RollBack(database, "ROLLBACK TO " + *name);
    });
}

void TTransactionCommands::AnswerWithConnection(const QString& actionName,
                                                std::function<void(TDLSQLiteDatabase&)> handler)
{
    Answer(actionName, [this, handler = std::move(handler)] {
        if (TDLSQLiteDatabase* database = FMain.CurrentDatabase(); database && database->GetConnected())
            handler(*database);
    });
}

void TTransactionCommands::PostTypedRows() const
{
    ::PostTypedRows(*FMain.GetViewModels(), {FMain.GetCurrentMetadata()});
}

void TTransactionCommands::RollBack(TDLSQLiteDatabase& database, const QString& sql)
{
    database.CheckReady();
    // One that others have overtaken can't store them, so they stay open for the next.
    if (!database.IsTransactionOutdated()) {
        for (TDataSet* rows : GetTypedRows(*FMain.GetViewModels(), {FMain.GetCurrentMetadata()}))
            Guard([&] { rows->TakeBack(); });
    }
    database.Execute(sql);
}
