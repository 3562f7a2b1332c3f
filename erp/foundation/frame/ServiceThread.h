#pragma once

#include "erp/foundation/frame/ServiceFrame.h"
#include "platform/firebird/Connection.h"

/// Raised by a station's work to end the whole walk at once, without a further line in the log.
class EWalkEnded : public EAbort {
public:
    using EAbort::EAbort;
};

/// What a program does with the stations in one tick.
struct TStationWork {
    /// Logged when the program's row lets it run.
    QStringList StartLines;
    std::function<bool(const TModelEstacao&)> Serves;
    std::function<void(const TModelEstacao&, TFirebirdConnection&)> Work;
    /// Logged at the start of each tick, also when the program may not run.
    QStringList TickLines = {};
    /// Changes the order in which the active stations are served.
    std::function<void(QList<TModelEstacao>&)> Arrange = {};
};

/// One thread of a service, with its own connection to the configuration database and its own timers.
/// Its ticks never overlap. Only the thread that made it may call it.
class TServiceThread {
public:
    explicit TServiceThread(TServiceFrame& frame);

    TServiceFrame& GetFrame() const { return FFrame; }
    TFrmDM& GetDM() const { return *FDM; }
    void Log(const QString& message) const { FFrame.GetLog().Registra(message); }
    bool Stopping() const { return FFrame.GetStop().IsSet(); }
    /// Ends early when the service is stopped.
    void Pause(std::chrono::milliseconds time) const { FFrame.GetStop().Wait(time); }

    /// The tick runs one period after the start and one period after each of its ends; with a period of 0
    /// only on request. Its failure is logged, and the timer goes on.
    void AddTimer(std::chrono::milliseconds period, std::function<void()> tick);
    /// With the period of a row of TEMPORIZADOR, as it is now.
    void AddTimer(const QString& temporizador, std::function<void()> tick);
    /// The same, but the row is read anew after each tick.
    void AddFollowingTimer(const QString& temporizador, std::function<void()> tick);
    /// Until the service is stopped.
    void RunTimers();

    /// Whether this program's row lets it work.
    bool PodeExecutar() const;
    /// Every service looks after the watchdog. A failure is logged: it is no reason to leave the work undone.
    void IniciarWatchpost() const;

    /// The tick of a program that works on the ERP's databases. A station that cannot be opened, or whose
    /// work fails, is logged, and the next one follows.
    void WalkStations(const TStationWork& work) const;
    /// The walk alone, for a program with a tick of its own. False when the work has ended it.
    bool ServeStations(const TStationWork& work) const;
    /// As the frame's, but null when both servers failed, which is logged.
    std::unique_ptr<TFirebirdConnection> OpenStation(const TModelEstacao& estacao) const;

private:
    using TClock = std::chrono::steady_clock;

    struct TTimer {
        std::chrono::milliseconds Period;
        std::function<void()> Tick;
        TClock::time_point Due;
        /// The row that gives the period after each tick, if there is one.
        QString Follows = {};
    };

    TServiceFrame& FFrame;
    std::unique_ptr<TFrmDM> FDM;
    std::vector<TTimer> FTimers;
};
