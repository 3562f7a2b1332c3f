#pragma once

#include "platform/firebird/Server.h"

#include <QStringList>

#include <functional>

class QIODevice;

/// A restored database has all its rows, but lacks indexes, mostly because some rows contradict them. It stays, open to
/// everybody unless the last reason says that it could not be opened.
class EIndexesMissing : public EFirebirdError {
public:
    EIndexesMissing(const QString& database, const QStringList& reasons)
        : EFirebirdError("Indexes are missing in " + database + ": " + reasons.join("; ")), Database(database),
          Reasons(reasons)
    {}

    const QString Database;
    /// The server's lines, which name each index and say what is wrong.
    const QStringList Reasons;
};

/// What a Firebird server does with whole databases. Backups pass over the connection as a stream, so the
/// server needs no right on our folders, may run on another machine, and stops when we do.
/// Database paths are the server's. Each call has a connection of its own and blocks until the work is done,
/// so any thread may call. Failures raise EFirebirdError, a silent server too (see TFirebirdPatience); a callback
/// cancels the work by raising.
class TFirebirdServices {
public:
    using TBytesEvent = std::function<void(qint64 bytesSoFar)>;
    using TLineEvent = std::function<void(const QString& line)>;

    explicit TFirebirdServices(TFirebirdServer server) : FServer(std::move(server)) {}

    QString ServerVersion() const;
    /// In bytes.
    qint64 DatabaseSize(const QString& database) const;

    /// After a failure the target holds the start of a backup, which is worth nothing.
    void Backup(const QString& database, QIODevice& target, const TBytesEvent& onProgress = {}) const;

    /// The server writes the file itself, on its own machine and over an older one, and tells what it does.
    void BackupOnServer(const QString& database, const QString& backupFile, const TLineEvent& onLine) const;

    /// Creates `newDatabase`, which must not exist. What a failed restore has created is dropped again:
    /// it would open, with part of its rows. Raises EIndexesMissing for one that has them all.
    void Restore(QIODevice& source, const QString& newDatabase, const TLineEvent& onLine = {}) const;

    /// Closes a database to everybody; refused while somebody is connected.
    void CloseDatabase(const QString& database) const;
    void ReopenDatabase(const QString& database) const;
    void DropDatabase(const QString& database) const;

    /// Renames `newDatabase` over `database`, both on this machine. The old one is closed first: users
    /// who stayed connected would go on committing into a deleted file.
    void ReplaceDatabase(const QString& database, const QString& newDatabase) const;

private:
    void DropUnfinished(const QString& database, const QString& failure) const;

    TFirebirdServer FServer;
};
