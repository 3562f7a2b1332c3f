#pragma once

#include "platform/firebird/Connection.h"

#include <QProcess>
#include <QTemporaryDir>

#include <memory>

/// The ERP's two editions have the tables and triggers of erp-test-database.sql, and no rows but its seeds.
enum class TTestDatabase { Empty, Lantix, Merrant };

/// A real Firebird for one test, with a folder, a configuration and accounts of its own: the engine inside
/// this process, or a server on a free loopback port that ends with this object. One for the protocol Local listens
/// where Debian's does: on [::1] alone, where there is IPv6. Failures raise.
class TTestFirebird {
public:
    explicit TTestFirebird(TFirebirdProtocol protocol = TFirebirdProtocol::TcpIp);
    ~TTestFirebird();

    const TFirebirdServer& Server() const { return FServer; }
    /// For a file that the server may create.
    QString Path(const QString& name) const { return FFolder.filePath(name); }

    /// A fresh copy, named "EMPTY.FDB", "LANTIX.FDB" or "MERRANT.FDB" unless a name is given. Answers its path.
    QString Create(TTestDatabase database, const QString& name = {}) const;
    std::unique_ptr<TFirebirdConnection> Connect(const QString& path) const;

    /// Every row of every table as a line of text, sorted: equal for a database and its restored backup.
    QStringList Dump(const QString& path) const;

    /// Ends the server as a power cut would.
    void Kill();
    /// Kills the server and starts it again on the same port.
    void Restart();
    /// The server keeps its connections and accepts new ones, but answers nothing any more.
    void Freeze() const;

private:
    bool StartServer(int port);

    QTemporaryDir FFolder;
    TFirebirdServer FServer;
    QProcess FProcess;
};

/// Runs statements that have ";" between them.
void RunScript(TFirebirdConnection& connection, const QString& script);
/// Each row of a select as its values with blanks between them; null is "-".
QStringList SelectLines(TFirebirdConnection& connection, const QString& sql);

/// Overwrites the start of the first stored value that begins so, as a power cut may: the indexes of its row know
/// nothing of that. Nobody may be connected.
void DamageValue(const QString& database, const QByteArray& value, const QByteArray& damaged);

/// While it lives, a server counts as silent after two seconds.
struct TLittlePatience {
    TLittlePatience() { SetFirebirdPatience({.Silence = std::chrono::seconds(2)}); }
    ~TLittlePatience() { SetFirebirdPatience({}); }
};

/// A loopback port on which nothing listens just now.
int FreeLoopbackPort();
