#pragma once

#include "platform/firebird/Backups.h"

/// "LOJA_RESTORE.FDB" beside "LOJA.FDB", "LOJA.FBK" or "LOJA.ZIP", in whatever case they are written.
QString ProposedTarget(const QString& path);

/// One restore of a backup, or of an archive that holds one, into a database of a Firebird server.
struct TFirebirdRestore {
    TFirebirdServer Server;
    QString Source;
    /// A path on the server.
    QString Target;

    bool SourceIsArchive() const;
    /// The target is a file on this machine. Any other that exists is refused by its server.
    bool WouldReplace() const;

    enum class TExisting { IsRefused, IsReplaced };
    /// Blocks. Answers the backup file, which for an archive lies in a new folder beside it. After a failure, which
    /// raises, every file and database is as it was; but a restored database stays when it lacks indexes, or could not
    /// take the old one's place, beside which it then lies.
    QString Run(TExisting existing, const TFirebirdServices::TLineEvent& onLine) const;
};
