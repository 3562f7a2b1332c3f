#pragma once

#include <QProcessEnvironment>
#include <QString>

/// Starts and stops services, named as the texts of the system name them ("TorvaleVaultkeep", in any case).
/// No call waits for the service. Any thread may call; failures raise ESystemError.
class IServiceManager {
public:
    virtual ~IServiceManager() = default;

    /// Also while it is starting or stopping.
    virtual bool IsRunning(const QString& service) const = 0;
    /// Does nothing when it runs, also when two programs ask at the same moment.
    virtual void Start(const QString& service) const = 0;
    /// Asks it to end after its current piece of work.
    virtual void Stop(const QString& service) const = 0;
    /// Whether a service can run under another account than the caller's, as one that installs packages must.
    virtual bool CanChangeAccount() const = 0;

    /// Empty for an unknown service.
    virtual QString GetDescription(const QString& service) const = 0;
    virtual void SetDescription(const QString& service, const QString& description) const = 0;
};

/// "torvalevaultkeep.service".
QString ServiceUnitName(const QString& service);
bool IsSystemdRunning();

/// Services as units of systemd.
class TSystemdServices : public IServiceManager {
public:
    bool IsRunning(const QString& service) const override;
    void Start(const QString& service) const override;
    void Stop(const QString& service) const override;
    bool CanChangeAccount() const override { return true; }
    QString GetDescription(const QString& service) const override;
    /// Changes nothing: the description stands in the unit's file, which came with the program's package.
    void SetDescription(const QString&, const QString&) const override {}

    /// Restarts it, from its unit file as that is now, if it runs a program that has been replaced. Only root may do
    /// this.
    void RestartIfReplaced(const QString& service) const;
};

/// Services as plain detached processes, for containers and development. The programs of one installation
/// share a folder; a program of the same name elsewhere belongs to another and is left alone.
class TProcessServices : public IServiceManager {
public:
    /// `stateFolder` takes lock files and descriptions; started programs get `environment`.
    TProcessServices(QString programFolder, QString stateFolder, QProcessEnvironment environment);

    bool IsRunning(const QString& service) const override;
    void Start(const QString& service) const override;
    void Stop(const QString& service) const override;
    bool CanChangeAccount() const override { return false; }
    QString GetDescription(const QString& service) const override;
    void SetDescription(const QString& service, const QString& description) const override;

private:
    QString ProgramPath(const QString& service) const;
    QString StatePath(const QString& service, const QString& suffix) const;

    QString FProgramFolder;
    QString FStateFolder;
    QProcessEnvironment FEnvironment;
};
