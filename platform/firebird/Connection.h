#pragma once

#include "platform/firebird/Rows.h"
#include "platform/firebird/ServerWatch.h"

#include <QVariant>

#include <chrono>
#include <functional>

/// Values for the `:NAME`s of a statement, by name without the colon and without regard to case: NULL (an
/// invalid variant), Booleans, numbers, Currency, texts, bytes, QDate, QTime and QDateTime.
using TFirebirdParams = QList<std::pair<QString, QVariant>>;

enum class TFirebirdRead {
    /// The last committed version of each row.
    Committed,
    /// Waits for rows that another transaction is changing. Whoever walks by a change counter needs this:
    /// the counter is drawn before the commit, so a row committed late would be passed for good. Refused by a server
    /// that would not wait.
    WaitForChanges
};

struct TFirebirdTransactionOptions {
    TFirebirdRead Read = TFirebirdRead::Committed;
    std::chrono::seconds LockTimeout{60};
};

/// An open Firebird database, in dialect 3. A statement outside an explicit transaction commits itself; a
/// transaction still open at the end is rolled back. One thread at a time may use a connection; several
/// connections work side by side. Failures raise EFirebirdError, a silent server too (see TFirebirdPatience).
class TFirebirdConnection {
public:
    TFirebirdConnection(const TFirebirdServer& server, const QString& path,
                        TFirebirdCharset charset = TFirebirdCharset::Latin1);
    ~TFirebirdConnection();
    Q_DISABLE_COPY_MOVE(TFirebirdConnection)

    const QString& GetConnectionText() const { return FConnectionText; }

    bool InTransaction() const { return FTransaction != 0; }
    void StartTransaction(const TFirebirdTransactionOptions& options = {});
    void Commit();
    void Rollback();
    /// Commits what `work` does, or rolls it back when it raises.
    void RunInTransaction(const std::function<void()>& work, const TFirebirdTransactionOptions& options = {});

    TFirebirdRows Open(const QString& sql, const TFirebirdParams& params = {});
    /// Returns the number of rows inserted, changed or deleted.
    qint64 ExecSQL(const QString& sql, const TFirebirdParams& params = {});

    /// Deletes the database, which nobody else may have open. The connection is of no use afterwards.
    void DropDatabase();

private:
    friend class TFirebirdQuery;
    void AbandonTransaction() noexcept;
    bool PassesChanges();

    QString FConnectionText;
    TFirebirdCharset FCharset;
    TServerWatch FWatch;
    unsigned FDatabase = 0;
    unsigned FTransaction = 0;
};
