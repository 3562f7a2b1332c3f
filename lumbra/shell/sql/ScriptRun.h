#pragma once

#include "lumbra/core/logging/ElapsedTimer.h"
#include "platform/data/Params.h"

#include <QHash>

#include <functional>
#include <span>

class Exception;
class TDLSQLiteDatabase;

/// One run of a script on one connection, which has no transaction of its own: a statement that fails raises,
/// and those before it stay executed, as the message says. It asks the user for the parameters that the script doesn't
/// set. It lives on the stack of the command. Main thread only.
class TScriptRun {
public:
    struct THandlers {
        /// Runs the last statement that returns rows, and shows them.
        std::function<void(const QString& sql, const TParams& params)> OpenResult;
        /// Inside long statements and between short ones.
        std::function<void()> Progress;
    };

    /// `typedValues` has the texts that were last typed for parameters, and gets the new ones.
    TScriptRun(TDLSQLiteDatabase& database, QHash<QString, QString>& typedValues, THandlers handlers);

    void Execute(QStringView script);
    /// Interrupts the statement that is running, and leaves out the rest.
    void Abort() { FAborted = true; }

    bool GetAborted() const { return FAborted; }
    /// Without the time spent at prompts.
    qint64 GetMilliseconds() const { return FTimer.TotalMilliseconds(); }
    qint64 GetRowsAffected() const { return GetTotalChanges() - FChangesAtStart; }
    qint64 GetTotalChanges() const;

private:
    using TEntries = std::span<const QStringView>;

    bool ReturnsRows(QStringView entry) const;
    bool GoesOn();
    void CountChange();
    [[noreturn]] void RethrowWithCount(const Exception& failure) const;
    void ExecuteEntries(TEntries entries);
    void ExecuteStatement(QStringView sql);
    void ExecuteResult(const QString& sql);
    /// Nothing when the user cancels a prompt, which ends the run.
    std::optional<TParams> GetParams(const QStringList& names, bool isExplain);
    bool AskForValue(TParam& param);

    TDLSQLiteDatabase& FDatabase;
    QHash<QString, QString>& FTypedValues;
    THandlers FHandlers;
    /// Those that dot commands have set.
    TParams FParams;
    TElapsedTimer FTimer;
    qint64 FChangesAtStart;
    /// The statements so far that may have changed something, and how many of them no rollback takes back.
    int FChangeCount = 0;
    int FCommittedCount = 0;
    bool FAborted = false;
    bool FCancelled = false;
    bool FWasInTransaction = false;
};
