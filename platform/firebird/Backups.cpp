#include "platform/firebird/Backups.h"

#include "platform/firebird/ClientLibrary.h"
#include "platform/firebird/Connection.h"
#include "platform/rtl/Streams.h"

#include <QDeadlineTimer>
#include <QFile>
#include <QThread>

#include <filesystem>

namespace {

// Measured: on a busy machine a backup takes several times as long with replies of 64 KB.
constexpr qsizetype ReplySize = 16384;
constexpr qint64 LargestInput = 65500;
constexpr int DropLimitMs = 10'000;
constexpr int DropPauseMs = 100;
/// How a server says that a restored database lacks indexes.
constexpr char NotOnline[] = "Database is not online";

struct TServiceReply {
    QByteArrayView Output; ///< valid until the next request
    qint64 BytesWanted = 0;
    bool MoreToCome = false;

    bool IsLast() const { return Output.isEmpty() && BytesWanted == 0 && !MoreToCome; }
};

/// One connection to a server's service manager, for one job.
class TServiceSession {
public:
    TServiceSession(const TFirebirdServer& server, QString action) : FAction(std::move(action)), FWatch(server)
    {
        PrepareClientLibrary();
        TParameterBlock block;
        block.Tag(isc_spb_version)
            .Tag(isc_spb_current_version)
            .Text(isc_spb_utf8_filename, {})
            .Text(isc_spb_user_name, server.User.toUtf8())
            .Text(isc_spb_password, server.Password.toUtf8());
        TStatus status(FWatch);
        isc_service_attach(status, 0, server.ConnectionText("service_mgr").toUtf8().constData(), &FHandle, block.Size(),
                           block.Data());
        status.Check(FAction);
    }
    ~TServiceSession() { isc_service_detach(TStatus(FWatch), &FHandle); }
    Q_DISABLE_COPY_MOVE(TServiceSession)

    void Start(const TParameterBlock& job)
    {
        TStatus status(FWatch);
        isc_service_start(status, &FHandle, nullptr, job.Size(), job.Data());
        status.Check(FAction);
    }

    /// A job's failure shows here, not at its start.
    TServiceReply Ask(const QByteArray& items, const QByteArray& input = {})
    {
        TParameterBlock sent;
        if (FLastWanted > 0)
            sent.ServiceText(isc_info_svc_line, input);
        TStatus status(FWatch);
        isc_service_query(status, &FHandle, nullptr, sent.Size(), sent.Data(),
                          static_cast<unsigned short>(items.size()), items.constData(), ReplySize, FReply.data());
        status.Check(FAction);
        const TServiceReply reply = ParseReply();
        FLastWanted = reply.BytesWanted;
        return reply;
    }

    void Run(const TParameterBlock& job, const TFirebirdServices::TLineEvent& onLine = {})
    {
        Start(job);
        for (TServiceReply reply; !(reply = Ask({1, isc_info_svc_line})).IsLast();) {
            if (onLine && !reply.Output.isEmpty())
                onLine(DecodeMessage(reply.Output));
        }
    }

private:
    TServiceReply ParseReply() const
    {
        TServiceReply reply;
        TInfoReader reader(FReply);
        for (int tag = reader.Tag(); tag != isc_info_end; tag = reader.Tag()) {
            if (tag == isc_info_svc_stdin)
                reply.BytesWanted = reader.BareNumber();
            else if (tag == isc_info_svc_timeout || tag == isc_info_data_not_ready || tag == isc_info_truncated)
                reply.MoreToCome = true;
            else
                reply.Output = reader.Value();
            if (tag == isc_info_truncated)
                break;
        }
        return reply;
    }

    QString FAction;
    TServerWatch FWatch;
    isc_svc_handle FHandle = 0;
    QByteArray FReply{ReplySize, '\0'};
    qint64 FLastWanted = 0;
};

TParameterBlock Job(int action, const QString& database)
{
    TParameterBlock job;
    job.Tag(action).ServiceText(isc_spb_dbname, database.toUtf8());
    return job;
}

/// Empty at the end of the source.
QByteArray ReadSome(QIODevice& source, qint64 count)
{
    QByteArray bytes(count, Qt::Uninitialized);
    const qint64 read = source.read(bytes.data(), count);
    if (read < 0)
        throw EFirebirdError("Cannot read the backup: " + source.errorString());
    bytes.truncate(read);
    return bytes;
}

void FeedRestore(TServiceSession& session, QIODevice& source, const TFirebirdServices::TLineEvent& onLine)
{
    const QByteArray demand(1, isc_info_svc_stdin);
    const QByteArray demandAndLine = demand + char{isc_info_svc_line};
    const auto inputFor = [&](const TServiceReply& reply) {
        return ReadSome(source, std::min(reply.BytesWanted, LargestInput));
    };
    for (TServiceReply reply = session.Ask(demandAndLine); !reply.IsLast();) {
        if (!reply.Output.isEmpty())
            onLine(DecodeMessage(reply.Output));
        QByteArray input = inputFor(reply);
        // Asked for a line, the server answers only when it has one or has run out of input. Asked for none, it
        // answers at once and takes one block in reserve, which then travels while the server works.
        if (!input.isEmpty())
            input = inputFor(session.Ask(demand, input));
        reply = session.Ask(demandAndLine, input);
    }
}

} // namespace

QString TFirebirdServices::ServerVersion() const
{
    TServiceSession session(FServer, "ask the Firebird server for its version");
    return QString::fromUtf8(session.Ask({1, isc_info_svc_server_version}).Output);
}

qint64 TFirebirdServices::DatabaseSize(const QString& database) const
{
    TFirebirdConnection connection(FServer, database);
    return connection.Open("select mon$pages * mon$page_size from mon$database").Row(0).Field(0).AsInt64();
}

void TFirebirdServices::Backup(const QString& database, QIODevice& target, const TBytesEvent& onProgress) const
{
    TServiceSession session(FServer, "back up " + FServer.ConnectionText(database));
    session.Start(Job(isc_action_svc_backup, database).ServiceText(isc_spb_bkp_file, "stdout"));
    qint64 total = 0;
    for (TServiceReply reply; !(reply = session.Ask({1, isc_info_svc_to_eof})).IsLast();) {
        WriteBuffer(target, reply.Output);
        total += reply.Output.size();
        if (onProgress)
            onProgress(total);
    }
    if (total == 0)
        throw EFirebirdError("Cannot back up " + FServer.ConnectionText(database) + ": the server sent nothing");
}

void TFirebirdServices::BackupOnServer(const QString& database, const QString& backupFile,
                                       const TLineEvent& onLine) const
{
    TServiceSession(FServer, "back up " + FServer.ConnectionText(database))
        .Run(Job(isc_action_svc_backup, database)
                 .ServiceText(isc_spb_bkp_file, backupFile.toUtf8())
                 .Tag(isc_spb_verbose),
             onLine);
}

void TFirebirdServices::Restore(QIODevice& source, const QString& newDatabase, const TLineEvent& onLine) const
{
    const QString action = "restore into " + FServer.ConnectionText(newDatabase);
    bool created = false;
    bool finished = false;
    bool closed = false;
    QStringList complaints;
    try {
        TServiceSession session(FServer, action);
        session.Start(Job(isc_action_svc_restore, newDatabase)
                          .ServiceText(isc_spb_bkp_file, "stdin")
                          .ServiceNumber(isc_spb_options, isc_spb_res_create)
                          .Tag(isc_spb_verbose));
        const auto note = [&](const QString& line) {
            created |= line.contains("created database");
            finished |= line.contains("finishing, closing, and going home");
            closed |= line.contains(NotOnline);
            if (line.contains("cannot commit index") || line.contains("gbak: ERROR:"))
                complaints << line;
            if (onLine)
                onLine(line);
        };
        try {
            FeedRestore(session, source, note);
        } catch (const EFirebirdError& failure) {
            // Newer servers raise what others say in their last lines.
            if (!failure.Message().contains(NotOnline))
                throw;
            note(failure.Message());
        }
        if (!finished)
            throw EFirebirdError("Cannot " + action + ": the server stopped before the end of the backup");
    } catch (const std::exception& failure) {
        if (created)
            DropUnfinished(newDatabase, QString::fromUtf8(failure.what()));
        throw;
    }
    if (closed) {
        try {
            ReopenDatabase(newDatabase);
        } catch (const EFirebirdError& failure) {
            complaints << failure.Message();
        }
        throw EIndexesMissing(newDatabase, complaints);
    }
}

// The server's side of a cancelled restore keeps the file for a moment after we have hung up.
void TFirebirdServices::DropUnfinished(const QString& database, const QString& failure) const
{
    for (const QDeadlineTimer deadline(DropLimitMs);;) {
        try {
            return DropDatabase(database);
        } catch (const EFirebirdError& error) {
            if (deadline.hasExpired())
                throw EFirebirdError(failure + ". The unfinished database remains. " + error.Message());
        }
        QThread::msleep(DropPauseMs);
    }
}

void TFirebirdServices::CloseDatabase(const QString& database) const
{
    // A service that is just looking in is gone by then; new connections are refused meanwhile.
    constexpr int SecondsForAttachments = 30;
    TServiceSession(FServer, "close " + FServer.ConnectionText(database))
        .Run(Job(isc_action_svc_properties, database)
                 .Tag(isc_spb_prp_shutdown_mode)
                 .Tag(isc_spb_prp_sm_full)
                 .ServiceNumber(isc_spb_prp_attachments_shutdown, SecondsForAttachments));
}

void TFirebirdServices::ReopenDatabase(const QString& database) const
{
    TServiceSession(FServer, "reopen " + FServer.ConnectionText(database))
        .Run(Job(isc_action_svc_properties, database).Tag(isc_spb_prp_online_mode).Tag(isc_spb_prp_sm_normal));
}

void TFirebirdServices::DropDatabase(const QString& database) const
{
    TFirebirdConnection(FServer, database).DropDatabase();
}

void TFirebirdServices::ReplaceDatabase(const QString& database, const QString& newDatabase) const
{
    const bool replacing = QFile::exists(database);
    if (replacing)
        CloseDatabase(database);
    std::error_code error;
    std::filesystem::rename(newDatabase.toStdString(), database.toStdString(), error);
    if (!error)
        return;
    if (replacing)
        ReopenDatabase(database);
    throw EFirebirdError(QString("Cannot rename %1 to %2: %3").arg(newDatabase, database, error.message().c_str()));
}
