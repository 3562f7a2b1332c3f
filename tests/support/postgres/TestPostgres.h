#pragma once

#include <QProcess>
#include <QTemporaryDir>

/// A PostgreSQL server of its own, reached through a socket in a temporary folder, which ends with this object.
/// Under root it runs as "nobody". What cannot be done raises.
class TTestPostgres {
public:
    static constexpr const char* Password = "open-sesame";

    explicit TTestPostgres(const QString& script = {});
    ~TTestPostgres();

    /// With psql.
    void Run(const QString& script) const;
    QString GetServer() const { return FFolder.path(); }
    /// Stops all its processes, which then neither answer nor close their connections.
    void FallSilent() const;
    void Resume() const;
    QString ConnectionString(const QString& password = Password) const;

private:
    void Start(QProcess& process, const QString& tool, const QStringList& arguments) const;
    void SendToAll(int signal) const;
    void RunTool(const QString& tool, const QStringList& arguments) const;

    /// Not below the test's own folder, which "nobody" cannot enter.
    QTemporaryDir FFolder{"/tmp/postgres-XXXXXX"};
    QProcess FServer;
};
