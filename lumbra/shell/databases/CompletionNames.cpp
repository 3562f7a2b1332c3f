#include "lumbra/shell/databases/CompletionNames.h"

#include "lumbra/binding/PropertyBinding.h"
#include "lumbra/schema/viewmodels/DataSetFields.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/ShellServices.h"
#include "lumbra/ui/editor/AutoComplete.h"
#include "lumbra/ui/settings/Settings.h"

namespace {

/// The popup does without what it cannot have now: a message would take the keys from whoever is typing.
void AskUnlessLocked(const TLumbraMainViewModel& main, const std::function<void(TDLSQLiteDatabase&)>& ask)
{
    TDLSQLiteDatabase* database = main.CurrentDatabase();
    if (!database || !database->GetConnected() || database->IsBusy())
        return;
    try {
        const TDLSQLiteDatabase::TNoWaiting noWaiting(*database);
        ask(*database);
    } catch (const Exception& failure) {
        if (!IsLockFailure(failure))
            throw;
    }
}

/// The popup may open unasked, and must not lock a file that an open transaction has left alone so far.
bool MayReadCatalog(const TDLSQLiteDatabase& database)
{
    return std::ranges::none_of(database.GetDatabaseNames(),
                                [&](const QString& schema) { return database.IsTransactionUntouched(schema); });
}

template <class List>
QStringList NamesOf(const List& objects)
{
    QStringList names;
    for (const auto* object : objects)
        names.append(object->GetName());
    return names;
}

void AnswerEvents(ICompletionProposal& proposal, TLumbraMainViewModel& main)
{
    const auto from = [&main](QStringList (*list)(TDLSQLiteDatabase&)) {
        return TGetNamesEvent(&main, [&main, list](QObject*, QStringList& names) {
            AskUnlessLocked(main, [&](TDLSQLiteDatabase& database) { names = list(database); });
        });
    };
    proposal.OnGetDatabases = from([](auto& database) { return database.GetDatabaseNames(); });
    proposal.OnGetSavepoints = from([](auto& database) { return database.GetSavepointNames(); });
    proposal.OnGetCollations = from([](auto& database) { return database.GetCollations(); });
    // The schema model knows these without reading the file.
    proposal.OnGetTableNames = {&main, [&main](QObject*, QStringList& names) {
                                    if (const TDLSQLiteMetadata* model = main.GetCurrentMetadata())
                                        names = NamesOf(*model->GetUserTables()) + NamesOf(*model->GetVirtualTables());
                                }};
    proposal.OnGetViewNames = {&main, [&main](QObject*, QStringList& names) {
                                   if (const TDLSQLiteMetadata* model = main.GetCurrentMetadata())
                                       names = NamesOf(*model->GetViews());
                               }};
    proposal.OnGetIndexNames =
        from([](auto& database) { return MayReadCatalog(database) ? database.GetIndexNames() : QStringList(); });
    proposal.OnGetTriggerNames =
        from([](auto& database) { return MayReadCatalog(database) ? database.GetTriggerNames() : QStringList(); });
    proposal.OnGetFieldNames = {&main, [&main](QObject*, const QString& text, QStringList& names) {
                                    AskUnlessLocked(main, [&](TDLSQLiteDatabase& database) {
                                        // For a name that it doesn't know, SQLite looks into the files.
                                        const auto query = database.TryPrepareSQL("select * from " + text);
                                        names = query ? query->ColumnNames() : QStringList();
                                    });
                                }};
}

} // namespace

void ServeCompletion(TLumbraMainViewModel& main)
{
    QObject* settings = &main.Settings();
    PropertyBinding().Add(settings, "CodeTemplateEnabled", &GetAutoComplete(), "Enabled");
    PropertyBinding().Add(settings, "CodeTemplates", &GetAutoComplete(), "Text");

    const std::shared_ptr<ICompletionProposal> proposal = TryGetService<ICompletionProposal>();
    if (!proposal)
        return;
    AnswerEvents(*proposal, main);
    QObject* target = CheckedCast<QObject>(proposal.get());
    PropertyBinding().Add(settings, "CodeCompletionEnabled", target, "Enabled");
    PropertyBinding().Add(settings, "CodeCompletionAutoInvoke", target, "AutoInvoke");
    PropertyBinding().Add(settings, "CodeCompletionDelay", target, "TimerInterval");
    PropertyBinding().Add(settings, "EditorFont", target, "Font");
}
