#pragma once

#include "erp/vendora/adapters/Shop.h"

#include <utility>

/// One request got no answer, which does not say yet that the shop has fallen silent.
class EUnanswered : public Exception {
public:
    using Exception::Exception;
};

/// For a step that asks a shop about one thing after another. A shop may choke on a single request in every pass, so
/// one without an answer fails only what it was about, with EUnanswered. The third in a row is raised as it came, and
/// ends the step: each further one would cost a time-out, during which all other stations wait.
class TSilenceRule {
public:
    explicit TSilenceRule(const TShopSession& session) : FSession(session) {}

    /// Runs all requests about one thing. Other failures pass unchanged.
    template <class TRequests>
    auto Ask(const TRequests& requests)
    {
        const int unansweredBefore = std::exchange(FUnansweredInARow, 0);
        try {
            return requests();
        } catch (const ENetError& failure) {
            RaiseAgain(failure, unansweredBefore);
        }
    }

private:
    [[noreturn]] void RaiseAgain(const ENetError& failure, int unansweredBefore);

    const TShopSession& FSession;
    int FUnansweredInARow = 0;
};
