#include "platform/firebird/ServerWatch.h"

#include "platform/firebird/ServerSockets.h"

#include <QHash>

#include <condition_variable>
#include <mutex>
#include <optional>

namespace {

using TClock = std::chrono::steady_clock;

constexpr std::chrono::milliseconds LookInterval(200);
/// A second connection is tried when this share of the patience is spent.
constexpr int ProbeDivisor = 6;
/// A server that has just been found silent gets this share only: a second attempt and a report follow each failure,
/// and each would hold up the work on other servers for as long again.
constexpr int KnownSilentDivisor = 12;

/// What all watches of the process share.
class TSharedPatience {
public:
    void Set(TFirebirdPatience patience)
    {
        const std::lock_guard lock(FMutex);
        FPatience = std::move(patience);
        FEndingSince.reset();
        FFoundSilent.clear();
    }

    bool IsTimeToEnd()
    {
        const std::lock_guard lock(FMutex);
        if (!FEndingSince && FPatience.IsEnding && FPatience.IsEnding())
            FEndingSince = TClock::now();
        return FEndingSince && TClock::now() - *FEndingSince >= FPatience.AtTheEnd;
    }

    TClock::duration SilenceOf(const QString& server)
    {
        const std::lock_guard lock(FMutex);
        return IsKnownSilent(server) ? FPatience.Silence / KnownSilentDivisor : FPatience.Silence;
    }

    void NoteSilent(const QString& server)
    {
        const std::lock_guard lock(FMutex);
        if (!IsKnownSilent(server))
            FFoundSilent[server] = TClock::now();
    }

private:
    bool IsKnownSilent(const QString& server) const
    {
        return FFoundSilent.contains(server) && TClock::now() - FFoundSilent[server] < FPatience.Silence;
    }

    std::mutex FMutex;
    TFirebirdPatience FPatience;
    std::optional<TClock::time_point> FEndingSince;
    QHash<QString, TClock::time_point> FFoundSilent;
};

TSharedPatience& Patience()
{
    static TSharedPatience patience;
    return patience;
}

/// False as soon as the watch is to end.
bool Pause(const std::stop_token& stop)
{
    std::mutex mutex;
    std::unique_lock lock(mutex);
    std::condition_variable_any().wait_for(lock, stop, LookInterval, [] { return false; });
    return !stop.stop_requested();
}

} // namespace

void SetFirebirdPatience(TFirebirdPatience patience)
{
    Patience().Set(std::move(patience));
}

TServerWatch::TServerWatch(const TFirebirdServer& server) : FServer(server)
{
    if (server.Protocol != TFirebirdProtocol::Embedded)
        FThread = std::jthread([this](const std::stop_token& stop) { Run(stop); });
}

void TServerWatch::Run(const std::stop_token& stop)
{
    // Most connections end before the first look. The others must know the addresses before the network fails.
    if (!Pause(stop))
        return;
    const TServerSockets sockets(FServer);
    do {
        if (FWaits > 0 && !FVerdict)
            Follow(sockets, stop);
        // Again at each look: the library may have gone on to the host's next address.
        if (FWaits > 0 && FVerdict)
            sockets.HangUp();
    } while (Pause(stop));
}

void TServerWatch::Follow(const TServerSockets& sockets, const std::stop_token& stop)
{
    const QString name = FServer.ConnectionText({});
    const TClock::duration silence = Patience().SilenceOf(name);
    const quint64 call = FCalls;
    TClock::time_point heard = TClock::now();
    const auto isOpen = [&] { return FWaits > 0 && FCalls == call; };
    const auto keepWaiting = [&] { return !Patience().IsTimeToEnd() && isOpen() && TClock::now() - heard < silence; };

    for (TClock::time_point asked = heard; keepWaiting() && Pause(stop);) {
        if (TClock::now() - asked < silence / ProbeDivisor)
            continue;
        sockets.KeepAsking();
        if (sockets.Answers(keepWaiting))
            heard = TClock::now();
        asked = TClock::now();
    }

    if (Patience().IsTimeToEnd()) {
        FVerdict = "the program is ending, and the server has not finished";
    } else if (isOpen() && TClock::now() - heard >= silence) {
        Patience().NoteSilent(name);
        FVerdict = "the server has stopped answering";
    }
}
