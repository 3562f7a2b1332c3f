#include "erp/vendora/adapters/Silence.h"

#include "erp/vendora/adapters/Endpoint.h"

void TSilenceRule::RaiseAgain(const ENetError& failure, int unansweredBefore)
{
    constexpr int MostUnansweredInARow = 3;
    if (!IsSilence(failure) || FSession.Stopping())
        throw;
    FUnansweredInARow = unansweredBefore + 1;
    if (FUnansweredInARow == MostUnansweredInARow)
        throw;
    throw EUnanswered(failure.Message(), std::current_exception());
}
