#include "lumbra/core/logging/ElapsedTimer.h"

void TElapsedTimer::Restart()
{
    FFinishedSpans = {};
    Start();
}

void TElapsedTimer::Start()
{
    FRunningSince = TClock::now();
}

void TElapsedTimer::Stop()
{
    FFinishedSpans = Total();
    FRunningSince.reset();
}

qint64 TElapsedTimer::TotalMilliseconds() const
{
    return std::chrono::duration_cast<std::chrono::milliseconds>(Total()).count();
}

TElapsedTimer::TClock::duration TElapsedTimer::Total() const
{
    return FRunningSince ? FFinishedSpans + (TClock::now() - *FRunningSince) : FFinishedSpans;
}

QString FormatMilliseconds(qint64 milliseconds)
{
    return QString::number(milliseconds) + " ms";
}
