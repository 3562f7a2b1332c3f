#include "bench/support/Comparison.h"

#include "platform/rtl/Text.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include <sys/resource.h>

namespace {

double CpuMilliseconds(int who)
{
    rusage usage{};
    getrusage(who, &usage);
    const auto milliseconds = [](const timeval& time) {
        return double(time.tv_sec) * 1e3 + double(time.tv_usec) / 1e3;
    };
    return milliseconds(usage.ru_utime) + milliseconds(usage.ru_stime);
}

double Milliseconds(TComparison::TClock clock)
{
    if (clock == TComparison::TClock::Cpu)
        return CpuMilliseconds(RUSAGE_SELF) + CpuMilliseconds(RUSAGE_CHILDREN);
    return std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

double Measure(const TComparison& comparison, const std::function<void()>& work)
{
    if (comparison.Prepare)
        comparison.Prepare();
    const double start = Milliseconds(comparison.Clock);
    work();
    return Milliseconds(comparison.Clock) - start;
}

double Median(std::vector<double> times)
{
    std::sort(times.begin(), times.end());
    return (times[(times.size() - 1) / 2] + times[times.size() / 2]) / 2;
}

} // namespace

void Compare(const TComparison& comparison)
{
    if (!comparison.Name.contains(qEnvironmentVariable("BENCH_FILTER")))
        return;
    std::vector<double> ours;
    std::vector<double> reference;
    for (int round = 0; round < comparison.Rounds; ++round) {
        ours.push_back(Measure(comparison, comparison.Ours));
        reference.push_back(Measure(comparison, comparison.Reference));
    }
    const QString name = comparison.Name + (comparison.Clock == TComparison::TClock::Wall ? " (wall)" : "");
    std::printf("%-56s %12.2f %14.2f %8.2f\n", qUtf8Printable(name), Median(ours), Median(reference),
                Median(ours) / Median(reference));
    std::fflush(stdout);
}

qint64 ScaledSize(qint64 fullSize)
{
    const double scale = TryStrToFloat(qEnvironmentVariable("BENCH_SCALE")).value_or(1);
    return std::max<qint64>(1, qint64(double(fullSize) * scale));
}
