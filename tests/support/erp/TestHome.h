#pragma once

#include "erp/foundation/frame/ServiceThread.h"
#include "tests/support/Testing.h"
#include "tests/support/firebird/TestFirebird.h"

/// An installation of the back office in a temporary folder, which TORVALE_HOME names while this object
/// lives. Its services are plain processes from its own "bin", so no test reaches those of the machine.
/// Those that still run at the end are killed.
class TTestHome : public TTempFolder {
public:
    TTestHome();
    ~TTestHome();

    TSettings Settings() const { return TSettings::Load(Path()); }
    void Set(const TSettingKey& key, const QString& value) const { Settings().Store(key, value); }

    /// Opened and migrated at the first call. What it reports goes into `Errors`.
    TFrmDM& DM();
    QStringList Errors;
    /// The first column of each row, as texts.
    QStringList Column(const QString& sql);

    /// An active station of contract "12342019", branch 1 and platform 1, but for the given columns of ESTACAO.
    TModelEstacao AddStation(const QVariantMap& columns = {});
    TModelEstacao AddStation(const TFirebirdServer& server, const QString& database, QVariantMap columns = {});
    /// A service that may run, but for the given columns of SERVICO.
    void AddProgram(TEnumSistema sistema, const QVariantMap& columns = {});
    void SetTimer(const QString& name, qint64 milliseconds);

    /// For calling a service's ticks directly, on a TServiceThread made of it.
    std::unique_ptr<TServiceFrame> CreateFrame(TEnumSistema sistema) const;
    /// Puts a built program into "bin" and answers its path there.
    QString InstallProgram(const QString& builtProgram, const QString& name) const;
    /// The messages of a program's log, without their time stamps.
    QStringList Log(TEnumSistema sistema) const;

private:
    void Insert(const QString& table, QVariantMap defaults, const QVariantMap& columns);

    std::unique_ptr<TFrmDM> FDM;
};

/// A program that runs in the foreground of a test; killed at the end if it still runs.
class TTestProcess : public QProcess {
public:
    explicit TTestProcess(const QString& program, const QStringList& arguments = {});
    ~TTestProcess() override;

    /// The exit code, or -1 when a signal ended it or it does not end.
    int Wait();
    /// Sends SIGTERM first.
    int Terminate();
};
