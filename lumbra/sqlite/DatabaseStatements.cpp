#include "lumbra/sqlite/Database.h"

#include "lumbra/core/logging/Logging.h"
#include "lumbra/sql/KeyMasking.h"
#include "lumbra/sql/Parser.h"
#include "lumbra/sql/Splitter.h"
#include "lumbra/sqlite/ReadableRows.h"
#include "lumbra/sqlite/WorkerConnections.h"
#include "lumbra/sqlite/dataset/FieldParams.h"
#include "lumbra/sqlite/statements/TableCount.h"
#include "platform/rtl/Guard.h"
#include "platform/rtl/Localize.h"
#include "platform/rtl/Text.h"

#include <QScopedValueRollback>

namespace {

constexpr int RowsPerProgress = 100;
constexpr int MostCachedHandles = 32;

/// SQLite quotes the token at which it gave up, and that may be a key.
QString MaskQuotedToken(const QString& message, const QString& maskedSQL)
{
    const qsizetype start = message.indexOf(u'"') + 1;
    const qsizetype size = message.lastIndexOf(u'"') - start;
    if (size <= 0 || maskedSQL.contains(message.sliced(start, size)))
        return message;
    return QString(message).replace(start, size, "***");
}

} // namespace

void TDLSQLiteDatabase::CheckReady() const
{
    CheckConnected();
    if (FRunning)
        throw CreateError(Localize("The database is busy with another statement."), SQLITE_LOCKED);
}

void TDLSQLiteDatabase::Interrupt()
{
    // With nothing running, an idle statement would keep the request alive for whatever runs next.
    if (FRunning)
        FSQLite3Driver->sqlite3_interrupt(GetHandle());
}

ESQLiteException TDLSQLiteDatabase::CreateError(const QString& message, int errorCode, const QString& sql) const
{
    const QString masked = MaskKeys(sql);
    QString text = masked == sql ? message : MaskQuotedToken(message, masked);
    if (!Trim(masked).isEmpty())
        text += CrLf + CrLf + Localize("SQL Statement:") + CrLf + CrLf + AbbreviateSQL(masked);
    ESQLiteException failure(text);
    if (errorCode != SQLITE_OK)
        failure.SetParam("ErrorCode", QString::number(errorCode));
    failure.SetParam("Database Alias", GetAliasName());
    failure.SetParam("File", FFileName);
    if (!masked.isEmpty())
        failure.SetParam("SQL", masked);
    return failure;
}

void TDLSQLiteDatabase::CheckError(int errorCode, const QString& sql) const
{
    if (errorCode != SQLITE_OK && errorCode != SQLITE_ROW && errorCode != SQLITE_DONE)
        throw CreateError(FSQLite3Driver->sqlite3drv_get_error_msg(GetHandle(), errorCode), errorCode, sql);
}

/// Every call during which SQLite may call us back goes through here.
template <class Call>
int TDLSQLiteDatabase::RunMarked(Call call)
{
    const bool noWaiting = FNoWaitingCount > 0;
    if (noWaiting)
        FSQLite3Driver->sqlite3_busy_timeout(GetHandle(), 0);
    FRunning = true;
    const auto restore = qScopeGuard([&] {
        FRunning = false;
        if (noWaiting)
            FSQLite3Driver->sqlite3_busy_timeout(GetHandle(), FBusyTimeout);
    });
    return call();
}

std::unique_ptr<TSQLHandle> TDLSQLiteDatabase::CreateSQLHandle(const QString& sql)
{
    return std::make_unique<TSQLHandle>(*this, SplitSQL(sql));
}

int TDLSQLiteDatabase::InternalPrepare(TSQLHandle& handle)
{
    CheckReady();
    FinalizeOrphans();
    handle.Finalize();
    if (handle.Complete())
        return SQLITE_OK;
    const QString sql = handle.NextStatement();
    handle.FInfo = TStatementInfo(sql);
    BeforePrepare(this, handle.FInfo.MaskedSQL);

    const TKeyPragmaCatcher catcher(*FSQLite3Driver, GetHandle(), handle.FInfo);
    const QByteArray text = sql.toUtf8();
    const char* tail = nullptr;
    handle.FDriver = FSQLite3Driver;
    const int result = RunMarked([&] {
        return FSQLite3Driver->sqlite3_prepare_v2(GetHandle(), text.constData(), -1, &handle.FStatement, &tail);
    });
    if (FCallbackFailure)
        std::rethrow_exception(std::exchange(FCallbackFailure, nullptr));
    if (result != SQLITE_OK)
        return result;

    handle.FKeyPragma = catcher.Caught();
    if (handle.FKeyPragma && handle.ColumnCount() > 0)
        throw CreateError(Localize("A pragma that changes an encryption key cannot be explained."));
    handle.FIsQuery = handle.ColumnCount() > 0 && FSQLite3Driver->sqlite3_stmt_readonly(handle.FStatement);
    handle.DropNextStatement();
    // Where the splitter and SQLite disagree about the end of a statement, the rest must not get lost.
    if (const QString rest = QString::fromUtf8(tail, text.cend() - tail); HoldsStatement(rest)) {
        handle.FLeftOver = rest.startsWith(QChar::Null) ? rest.sliced(1) : rest;
        handle.FInfo = TStatementInfo(QString::fromUtf8(text.constData(), tail - text.constData()));
    }
    return result;
}

void TDLSQLiteDatabase::Prepare(TSQLHandle& handle)
{
    const int result = InternalPrepare(handle);
    // Before the listener, who may run statements and so replace SQLite's message.
    const QString message =
        result == SQLITE_OK ? QString() : FSQLite3Driver->sqlite3drv_get_error_msg(GetHandle(), result);
    if (result == SQLITE_INTERRUPT)
        ResetHandles();
    AfterPrepare(this, handle.Info().MaskedSQL, result);
    if (result != SQLITE_OK)
        throw CreateError(message, result, handle.CurrentStatement());
}

std::unique_ptr<TSQLHandle> TDLSQLiteDatabase::PrepareSQL(const QString& sql)
{
    auto handle = std::make_unique<TSQLHandle>(*this, TStatementList(sql));
    Prepare(*handle);
    return handle;
}

std::shared_ptr<TSQLHandle> TDLSQLiteDatabase::PrepareCached(const QString& sql, const QVariantList& values)
{
    CheckReady();
    std::shared_ptr<TSQLHandle> handle = FCachedHandles.value(sql);
    // One that is in use further up the stack is left alone.
    constexpr int CacheAndWe = 2;
    if (!handle || handle.use_count() > CacheAndWe) {
        handle = PrepareSQL(sql);
        if (FCachedHandles.size() >= MostCachedHandles)
            FCachedHandles.clear();
        FCachedHandles.insert(sql, handle);
    }
    handle->BindValues(values);
    return handle;
}

void TDLSQLiteDatabase::FinalizeWhenIdle(sqlite3_stmt* statement) noexcept
{
    if (FRunning)
        FOrphans.append(statement);
    else
        FSQLite3Driver->sqlite3_finalize(statement);
}

void TDLSQLiteDatabase::FinalizeOrphans() noexcept
{
    while (!FOrphans.isEmpty())
        FSQLite3Driver->sqlite3_finalize(FOrphans.takeLast());
}

int TDLSQLiteDatabase::StepWithCare(TSQLHandle& handle)
{
    const TWorkerConnections::TPause pause(handle.IsQuery() ? nullptr : GetWorkerConnections());
    // A file cannot leave WAL mode while anybody else has it open.
    if (handle.Info().SetsPragma(u"journal_mode"))
        pause.CloseConnections();
    const auto step = [&] { return FSQLite3Driver->sqlite3_step(handle.FStatement); };
    return handle.Info().LoadsExtension ? WithExtensionLoading(step) : step();
}

bool TDLSQLiteDatabase::Step(TSQLHandle& handle)
{
    CheckReady();
    if (handle.FKeyPragma) {
        ObeyKeyPragma(*handle.FKeyPragma);
        return false;
    }
    const bool wasInTransaction = GetInTransaction();
    FTransactionUsed = wasInTransaction && (FTransactionUsed || !handle.Info().ControlsTransaction());
    FTransactionOutdated = wasInTransaction && FTransactionOutdated;
    const bool harmless = handle.IsQuery() && !handle.Info().LoadsExtension;
    const auto countsTable = [&] {
        const QScopedValueRollback quiet(FProfiling, false);
        return MayCountTable(*handle.FDriver, GetHandle(), handle);
    };
    const bool stepsAside = harmless && OnProgress && countsTable();
    const int result = RunMarked([&] {
        if (stepsAside)
            return StepAside(*handle.FDriver, GetHandle(), handle.FStatement, [&] { return !ProgressCallback(this); });
        return harmless ? handle.FDriver->sqlite3_step(handle.FStatement) : StepWithCare(handle);
    });
    if (result == SQLITE_ROW) {
        // Whoever steps by himself is not idle either. Not at every row: the clock costs more than a step.
        if (handle.FLastSteppedRecNo++ % RowsPerProgress == 1)
            FSinceLastRead.start();
        return true;
    }
    const auto restart = qScopeGuard([&] { handle.Reset(); });
    if (result == SQLITE_DONE)
        return false;
    if (wasInTransaction && !GetInTransaction()) {
        FSavepoints.Clear();
        NoteRollback();
    }
    QString message = FSQLite3Driver->sqlite3drv_get_error_msg(GetHandle(), result);
    // Unlike a lock, this never passes: the transaction goes on reading the file as it was, and may not write to it.
    if (GetInTransaction() && FSQLite3Driver->sqlite3_extended_errcode &&
        FSQLite3Driver->sqlite3_extended_errcode(GetHandle()) == SQLITE_BUSY_SNAPSHOT) {
        FTransactionOutdated = true;
        message +=
            ". " + Localize("Another program has written since the transaction began. Roll back and begin again.");
    }
    // SQLite goes on interrupting every statement for as long as any is open.
    if (result == SQLITE_INTERRUPT)
        ResetHandles();
    if (FCallbackFailure)
        std::rethrow_exception(std::exchange(FCallbackFailure, nullptr));
    if (result == SQLITE_READONLY) {
        for (const TOpenSchema& schema : std::as_const(FDatabases))
            CheckInPlace(schema);
    }
    throw CreateError(message, result, handle.CurrentStatement());
}

void TDLSQLiteDatabase::RunToEnd(TSQLHandle& handle)
{
    DoBeforeExecute(handle);
    try {
        // Only its last step commits, and tells whether that worked.
        while (handle.Step() && !handle.IsQuery()) {
        }
        handle.Reset();
    } catch (...) {
        // A failed statement may have changed rows (OR FAIL), or taken its transaction with it.
        Guard([this] { CheckChanges(); });
        throw;
    }
}

void TDLSQLiteDatabase::ExecuteNext(TSQLHandle& handle)
{
    CheckReady();
    if (!handle.Prepared())
        return;
    {
        const auto finalize = qScopeGuard([&] { handle.Finalize(); });
        RunToEnd(handle);
    }
    DoAfterExecute(TStatementInfo(handle.Info()));
}

void TDLSQLiteDatabase::Execute(const QString& sql, const TParams& params)
{
    CheckReady();
    for (const auto handle = CreateSQLHandle(sql); !handle->Complete();) {
        Prepare(*handle);
        BindParams(*handle, params);
        ExecuteNext(*handle);
    }
}

void TDLSQLiteDatabase::Execute(const QString& sql, const QVariantList& values)
{
    TParams params;
    for (const QVariant& value : values)
        params.Add().SetValue(value);
    Execute(sql, params);
}

bool TDLSQLiteDatabase::ReportProgress()
{
    if (++FStepCounter < RowsPerProgress)
        return true;
    FStepCounter = 0;
    bool goOn = true;
    const QScopedValueRollback running(FRunning, true);
    OnProgress(this, goOn);
    return goOn;
}

TReadResult TDLSQLiteDatabase::ReadRows(TSQLHandle& handle, const std::function<bool()>& onRow)
{
    CheckReady();
    DoBeforeExecute(handle);
    TReadResult result = TReadResult::AtEnd;
    try {
        const QScopedValueRollback reading(FReaderCount, FReaderCount + 1);
        while (result == TReadResult::AtEnd && handle.Step()) {
            if (!onRow())
                result = TReadResult::Paused;
            else if (!ReportProgress())
                result = TReadResult::Aborted;
        }
    } catch (const ESQLiteException& failure) {
        handle.Reset();
        if (handle.IsQuery() && failure.ErrorCode() == SQLITE_INTERRUPT)
            result = TReadResult::Aborted;
        else if (!handle.IsQuery() || !TReadableRows::EndAt(failure, *this))
            throw;
    } catch (...) {
        handle.Reset();
        throw;
    }
    if (result == TReadResult::Aborted)
        handle.Reset();
    FSinceLastRead.start();
    if (!FLockTimer.isActive())
        FLockTimer.start();
    DoAfterExecute(TStatementInfo(handle.Info()));
    return result;
}

bool TDLSQLiteDatabase::ReadRow(const QString& sql, const QVariantList& values, const TRowVisitor& read)
{
    const std::shared_ptr<TSQLHandle> handle = PrepareCached(sql, values);
    const QScopedValueRollback quiet(FProfiling, false);
    const auto release = qScopeGuard([&] { handle->Reset(); });
    if (!handle->Step())
        return false;
    if (read)
        read(*handle);
    return true;
}

QVariant TDLSQLiteDatabase::ReadValue(const QString& sql, const QVariantList& values)
{
    QVariant value;
    ReadRow(sql, values, [&](const TSQLHandle& row) { value = row.ColumnValue(0); });
    return value;
}

void TDLSQLiteDatabase::BindParams(TSQLHandle& handle, const TParams& params)
{
    if (!handle.Prepared())
        return;
    int position = 0;
    for (const TParam& param : params) {
        const int index = handle.ParameterIndex(param.GetName(), ++position);
        if (index == 0 || index > handle.ParameterCount())
            continue;
        handle.Bind(index, ValueToParam(param.GetDataType(), param.GetValue(), {}));
    }
}

QStringList TDLSQLiteDatabase::GetParamNames(const QString& sql)
{
    // Most pragmas take effect when they are prepared, and none has parameters.
    if (!GetConnected() || TSQLiteParser::GetParser(sql)->GetMainSQLCommand() == scPragma)
        return {};
    const std::unique_ptr<TSQLHandle> handle = TryPrepareSQL(sql);
    return handle ? handle->ParameterNames() : QStringList();
}

TParams TDLSQLiteDatabase::CreateParams(const QString& sql)
{
    TParams params;
    for (const QString& name : GetParamNames(sql))
        params.Add(name);
    return params;
}

void TDLSQLiteDatabase::RunQuery(const QString& sql, const QVariantList& values,
                                 const std::function<void(TSQLHandle&)>& readRows)
{
    const std::unique_ptr<TSQLHandle> handle = PrepareSQL(sql);
    if (!handle->Prepared())
        return;
    handle->BindValues(values);
    // Looking something up disturbs nobody; whatever else comes this way is tracked like any statement.
    const TStatementInfo& info = handle->Info();
    const bool onlyReads = handle->IsQuery() || (info.Command == scPragma && !info.PragmaValue);
    if (!onlyReads)
        DoBeforeExecute(*handle);
    readRows(*handle);
    while (!handle->IsQuery() && handle->IsActive() && handle->Step()) {
    }
    handle->Reset();
    if (!onlyReads)
        DoAfterExecute(info);
}

QString TDLSQLiteDatabase::GetStringValue(const QString& sql, const QVariantList& values)
{
    QString value;
    if (GetConnected())
        RunQuery(sql, values, [&](TSQLHandle& handle) { value = handle.Step() ? handle.ColumnText(0) : QString(); });
    return value;
}

QStringList TDLSQLiteDatabase::GetValues(const QString& sql, const QVariantList& values)
{
    const auto trace = TLogging::BeginProc("TDLSQLiteDatabase.InternalGetStringValues");
    QStringList texts;
    RunQuery(sql, values, [&](TSQLHandle& handle) {
        while (handle.Step())
            texts.append(handle.ColumnText(0));
    });
    return texts;
}

TRecordSet TDLSQLiteDatabase::GetRecordSet(const QString& sql)
{
    TRecordSet rows;
    RunQuery(sql, {}, [&](TSQLHandle& handle) {
        // After the first step, which prepares the statement anew if the schema has changed.
        bool hasRow = handle.Step();
        for (const QString& name : handle.ColumnNames())
            rows.AddField(name);
        for (; hasRow; hasRow = handle.Step()) {
            rows.Append();
            for (int column = 0; column < rows.GetNames().size(); ++column)
                rows.SetValue(rows.GetRecordCount() - 1, column, handle.ColumnText(column));
        }
    });
    return rows;
}

qint64 TDLSQLiteDatabase::GetRecordCount(const QString& sql, const TBinder& bind)
{
    if (!HasSQLCursor(sql))
        return 0;
    // Only a SELECT fits between the parentheses. The new line ends a comment.
    std::unique_ptr<TSQLHandle> handle;
    if (TSQLiteParser::GetParser(sql)->GetMainSQLCommand() != scPragma)
        handle = TryPrepareSQL("select count(*) from (" + StripTerminators(SplitSQL(sql).value(0)) + "\n)");
    const bool sqliteCounts = handle != nullptr;
    if (!sqliteCounts)
        handle = PrepareSQL(sql);
    if (bind)
        bind(*handle);
    qint64 count = 0;
    while (handle->Step())
        count += sqliteCounts ? handle->ColumnInteger(0) : 1;
    return count;
}

std::unique_ptr<TSQLHandle> TDLSQLiteDatabase::TryPrepareSQL(const QString& sql)
{
    try {
        return PrepareSQL(sql);
    } catch (const ESQLiteException& failure) {
        // The other codes say nothing about the text: the file is locked, damaged or closed.
        if (failure.ErrorCode() != SQLITE_ERROR)
            throw;
        return nullptr;
    }
}

bool TDLSQLiteDatabase::HasSQLCursor(const QString& sql)
{
    const ISQLiteParser parser = TSQLiteParser::GetParser(sql);
    switch (parser->GetMainSQLCommand()) {
    case scUnknown: return PrepareSQL(sql)->ColumnCount() > 0;
    case scExplain:
    case scPragma: return true;
    case scSelect:
        return parser->GetTokens().size() > 1 && !SameText(parser->GetTokens()[1].CurrentString, "icu_load_collation");
    default: return false;
    }
}

bool TDLSQLiteDatabase::IsSelectSQL(const QString& sql)
{
    return TSQLiteParser::GetParser(sql)->IsSelectSQL();
}

bool TDLSQLiteDatabase::IsSimpleSelect(const QString& sql)
{
    // Of a text that was only half read, the other half may be a join.
    const ISQLiteParser parser = TSQLiteParser::GetParser(sql);
    return parser->GetSuccessful() && parser->IsSimpleSelect();
}

bool TDLSQLiteDatabase::HasOrderBy(const QString& sql)
{
    return TSQLiteParser::GetParser(sql)->HasOrderBy();
}

QStringList TDLSQLiteDatabase::GetFieldNamesFromTable(const QString& tableName)
{
    return GetFieldNamesFromSQL("select * from " + QuoteTableName(tableName));
}
