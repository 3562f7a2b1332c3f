#include "platform/net/rest/RestSessions.h"

#include <QRandomGenerator>

namespace {

QByteArray RandomGroup()
{
    // Three groups of 50 bits, each of which a client can hold in a double.
    return QByteArray::number(QRandomGenerator::system()->generate64() >> 14);
}

} // namespace

std::shared_ptr<TRestSession> TRestSessions::Open()
{
    const std::shared_ptr<TRestSession> session(
        new TRestSession{RandomGroup() + '.' + RandomGroup() + '.' + RandomGroup()});
    const std::lock_guard lock(FMutex);
    const TClock::time_point now = TClock::now();
    // Not at each call: a client may open a session for every one.
    if (now >= FNextSweep) {
        FEntries.removeIf([now](decltype(FEntries)::iterator entry) { return entry->End <= now; });
        FNextSweep = now + FLifetime / 10;
    }
    FEntries.insert(session->Number, {session, now + FLifetime});
    return session;
}

std::shared_ptr<TRestSession> TRestSessions::Find(const QByteArray& number)
{
    const std::lock_guard lock(FMutex);
    const auto entry = FEntries.find(number);
    if (entry == FEntries.end() || entry->End <= TClock::now())
        return nullptr;
    entry->End = TClock::now() + FLifetime;
    return entry->Session;
}
