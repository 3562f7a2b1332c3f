#include "lumbra/shell/sql/ScriptRun.h"

#include "lumbra/shell/common/TypedValues.h"
#include "lumbra/shell/sql/DotCommands.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/Tokenizer.h"
#include "lumbra/sqlite/Database.h"
#include "lumbra/ui/objecteditor/dialogs/InputQuery.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QScopeGuard>
#include <QScopedValueRollback>

namespace {

bool IsOneOf(QStringView word, std::initializer_list<QStringView> words)
{
    return std::ranges::any_of(words, [word](QStringView other) { return SameText(word, other); });
}

bool HasReturningClause(QStringView statement)
{
    if (!ContainsText(statement, u"RETURNING"))
        return false;
    for (TTokenScanner scanner(statement); const auto token = scanner.Next();) {
        if (SameText(token->Text, u"RETURNING"))
            return true;
    }
    return false;
}

} // namespace

TScriptRun::TScriptRun(TDLSQLiteDatabase& database, QHash<QString, QString>& typedValues, THandlers handlers)
    : FDatabase(database), FTypedValues(typedValues), FHandlers(std::move(handlers)),
      FChangesAtStart(database.GetTotalChanges())
{}

qint64 TScriptRun::GetTotalChanges() const
{
    return FDatabase.GetTotalChanges();
}

void TScriptRun::Execute(QStringView script)
{
    FTimer.Restart();
    const auto stopTimer = qScopeGuard([this] { FTimer.Stop(); });
    const QScopedValueRollback<TProgressEvent> progress(FDatabase.OnProgress, [this](QObject*, bool& goOn) {
        FHandlers.Progress();
        goOn = !FAborted;
    });

    const QList<QStringView> entries = SplitScript(script);
    const TEntries all(entries.constData(), size_t(entries.size()));
    const auto last = std::find_if(all.rbegin(), all.rend(), [this](QStringView entry) { return ReturnsRows(entry); });
    const size_t afterResult = all.rend() - last;
    try {
        if (afterResult > 0) {
            ExecuteEntries(all.first(afterResult - 1));
            if (GoesOn())
                ExecuteResult(last->toString());
        }
        ExecuteEntries(all.subspan(afterResult));
    } catch (const ESQLiteException& failure) {
        if (!FAborted || failure.ErrorCode() != SQLITE_INTERRUPT)
            RethrowWithCount(failure);
        if (FWasInTransaction && !FDatabase.GetInTransaction())
            throw Exception(Localize("Stopping the statement has rolled back the open transaction."));
    } catch (const EAbort&) {
        throw;
    } catch (const Exception& failure) {
        RethrowWithCount(failure);
    }
}

void TScriptRun::CountChange()
{
    ++FChangeCount;
    if (!FDatabase.GetInTransaction())
        FCommittedCount = FChangeCount;
}

/// Whoever corrects the statement runs the whole script again, and must know that this does the others twice.
void TScriptRun::RethrowWithCount(const Exception& failure) const
{
    // The failure may have rolled its transaction back.
    const int kept = FDatabase.GetInTransaction() ? FChangeCount : FCommittedCount;
    if (kept == 0)
        throw;
    ESQLiteException told(failure.Message() + CrLf + CrLf +
                              Localize("%d statement(s) of the script were carried out before. Running the whole "
                                       "script again would repeat them.",
                                       kept),
                          std::current_exception());
    if (const auto* detailed = dynamic_cast<const ECustomException*>(&failure)) {
        for (const QString& name : detailed->GetNames())
            told.SetParam(name, detailed->GetParam(name));
    }
    throw told;
}

bool TScriptRun::ReturnsRows(QStringView entry) const
{
    // By the first word where that is enough: a dump has a million statements, and none of them is parsed here.
    const auto first = TTokenScanner(entry).Next();
    const QStringView word = first ? first->Text : QStringView();
    if (IsOneOf(word, {u"INSERT", u"REPLACE", u"UPDATE", u"DELETE"}))
        return HasReturningClause(entry);
    if (!IsOneOf(word, {u"SELECT", u"VALUES", u"WITH", u"EXPLAIN", u"PRAGMA"}))
        return false;
    try {
        return FDatabase.HasSQLCursor(entry.toString()) || HasReturningClause(entry);
    } catch (const ESQLiteException& failure) {
        // It may name a table that the script has yet to create; if not, it fails again in its turn.
        if (failure.ErrorCode() != SQLITE_ERROR)
            throw;
        return true;
    }
}

bool TScriptRun::GoesOn()
{
    // Short statements end before SQLite reports any progress.
    FHandlers.Progress();
    FWasInTransaction = FDatabase.GetInTransaction();
    return !FAborted && !FCancelled;
}

void TScriptRun::ExecuteEntries(TEntries entries)
{
    if (entries.empty())
        return;
    FDatabase.DisableChangeNotifications();
    const auto enable = qScopeGuard([this] { Guard([this] { FDatabase.EnableChangeNotifications(); }); });
    for (auto entry = entries.begin(); entry != entries.end() && GoesOn(); ++entry) {
        if (IsSQLStatement(*entry))
            ExecuteStatement(*entry);
        else
            ExecuteDotCommand(*entry, FParams);
    }
}

void TScriptRun::ExecuteStatement(QStringView sql)
{
    for (TSQLHandle handle(FDatabase, TStatementList(sql.toString())); !handle.Complete();) {
        FDatabase.Prepare(handle);
        if (handle.Prepared() && handle.ParameterCount() > 0) {
            const auto params = GetParams(handle.ParameterNames(), handle.Info().Command == scExplain);
            if (!params)
                return;
            FDatabase.BindParams(handle, *params);
        }
        const bool mayChange = handle.Prepared() && handle.RunsOnce();
        FDatabase.ExecuteNext(handle);
        if (mayChange)
            CountChange();
    }
}

void TScriptRun::ExecuteResult(const QString& sql)
{
    if (const auto params = GetParams(FDatabase.GetParamNames(sql), TSQLiteParser::GetParser(sql)->IsExplainSQL()))
        FHandlers.OpenResult(sql, *params);
    if (HasReturningClause(sql))
        CountChange();
}

std::optional<TParams> TScriptRun::GetParams(const QStringList& names, bool isExplain)
{
    TParams params;
    for (const QString& name : names)
        params.Add(name.isEmpty() ? Format("?%d", params.GetCount() + 1) : name);
    params.AssignValues(FParams);
    for (TParam& param : params) {
        FCancelled = !param.GetBound() && !isExplain && !AskForValue(param);
        if (FCancelled)
            return std::nullopt;
    }
    return params;
}

bool TScriptRun::AskForValue(TParam& param)
{
    FTimer.Stop();
    const auto resume = qScopeGuard([this] { FTimer.Start(); });
    const QString& name = param.GetName();
    QString text;
    if (!InputQuery(Localize("Missing parameter value"), Localize("Please enter the value for ") + name + u':', text,
                    TInputStyle::Multiline, TSameValue::Accept, FTypedValues.value(name)))
        return false;
    FTypedValues.insert(name, text);
    param.SetValue(TextToVariant(text));
    return true;
}
