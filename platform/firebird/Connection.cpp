#include "platform/firebird/Connection.h"

#include "platform/firebird/ClientLibrary.h"
#include "platform/firebird/Query.h"

TFirebirdConnection::TFirebirdConnection(const TFirebirdServer& server, const QString& path, TFirebirdCharset charset)
    : FConnectionText(server.ConnectionText(path)), FCharset(charset), FWatch(server)
{
    PrepareClientLibrary();
    // A Firebird 4 server has wider types, also for sums of money, and describes them in older ones when asked to.
    // Older headers have no name for the request, and older servers ignore it.
    constexpr int setBind = 93;
    TParameterBlock block;
    block.Tag(isc_dpb_version1)
        .Text(isc_dpb_utf8_filename, {})
        .Text(isc_dpb_user_name, server.User.toUtf8())
        .Text(isc_dpb_password, server.Password.toUtf8())
        .Text(isc_dpb_lc_ctype, CharsetName(charset))
        .Number(isc_dpb_sql_dialect, SQL_DIALECT_V6)
        .Text(setBind, "int128 to legacy; decfloat to legacy; time zone to legacy");
    TStatus status(FWatch);
    isc_attach_database(status, 0, FConnectionText.toUtf8().constData(), &FDatabase, static_cast<short>(block.Size()),
                        block.Data());
    status.Check("open " + FConnectionText);
}

TFirebirdConnection::~TFirebirdConnection()
{
    AbandonTransaction();
    if (FDatabase)
        isc_detach_database(TStatus(FWatch), &FDatabase);
}

void TFirebirdConnection::StartTransaction(const TFirebirdTransactionOptions& options)
{
    if (InTransaction())
        throw EFirebirdError("A transaction is already active on " + FConnectionText);
    TParameterBlock block;
    block.Tag(isc_tpb_version3)
        .Tag(isc_tpb_write)
        .Tag(isc_tpb_read_committed)
        .Tag(options.Read == TFirebirdRead::WaitForChanges ? isc_tpb_no_rec_version : isc_tpb_rec_version)
        .Tag(isc_tpb_wait)
        .Number(isc_tpb_lock_timeout, static_cast<quint32>(options.LockTimeout.count()));
    TStatus status(FWatch);
    isc_start_transaction(status, &FTransaction, 1, &FDatabase, block.Size(), block.Data());
    status.Check("start a transaction");
    if (options.Read == TFirebirdRead::WaitForChanges && PassesChanges()) {
        AbandonTransaction();
        throw EFirebirdError("The Firebird server of " + FConnectionText +
                             " passes over rows that are still being written. Set ReadConsistency = 0 in its "
                             "firebird.conf, and restart it");
    }
}

/// Whether the transaction reads past open rows. With a Firebird 4 server all do, whatever they have asked for, unless
/// its own settings forbid that.
bool TFirebirdConnection::PassesChanges()
{
    // Older headers have no name for the second.
    constexpr char readConsistency[] = {isc_info_tra_read_committed, 2};
    constexpr char isolation = isc_info_tra_isolation;
    QByteArray reply(16, '\0');
    isc_transaction_info(TStatus(FWatch), &FTransaction, sizeof isolation, &isolation, static_cast<short>(reply.size()),
                         reply.data());
    TInfoReader reader(reply);
    return reader.Tag() == isolation && reader.Value() == QByteArrayView(readConsistency, sizeof readConsistency);
}

void TFirebirdConnection::Commit()
{
    TStatus status(FWatch);
    isc_commit_transaction(status, &FTransaction);
    status.Check("commit");
}

void TFirebirdConnection::Rollback()
{
    TStatus status(FWatch);
    isc_rollback_transaction(status, &FTransaction);
    status.Check("roll back");
}

void TFirebirdConnection::RunInTransaction(const std::function<void()>& work,
                                           const TFirebirdTransactionOptions& options)
{
    StartTransaction(options);
    try {
        work();
        Commit();
    } catch (...) {
        AbandonTransaction();
        throw;
    }
}

// A rollback fails only when the connection is lost, and then the server has rolled back by itself.
void TFirebirdConnection::AbandonTransaction() noexcept
{
    if (FTransaction)
        isc_rollback_transaction(TStatus(FWatch), &FTransaction);
    FTransaction = 0;
}

TFirebirdRows TFirebirdConnection::Open(const QString& sql, const TFirebirdParams& params)
{
    return TFirebirdQuery(*this, sql).Open(params);
}

qint64 TFirebirdConnection::ExecSQL(const QString& sql, const TFirebirdParams& params)
{
    return TFirebirdQuery(*this, sql).ExecSQL(params);
}

void TFirebirdConnection::DropDatabase()
{
    AbandonTransaction();
    TStatus status(FWatch);
    isc_drop_database(status, &FDatabase);
    status.Check("drop " + FConnectionText);
}
