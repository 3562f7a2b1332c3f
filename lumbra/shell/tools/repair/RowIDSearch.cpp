#include "lumbra/shell/tools/repair/RowIDSearch.h"

#include <algorithm>
#include <limits>
#include <numeric>

namespace {

constexpr quint64 SingleSteps = 8192;
constexpr quint64 StepsPerDoubling = 256;

/// That of the lowest and the highest row id does not fit a signed number.
quint64 Distance(qint64 a, qint64 b)
{
    return quint64(std::max(a, b)) - quint64(std::min(a, b));
}

} // namespace

std::optional<qint64> TRowIDSearch::FindReadable(qint64 first)
{
    // Most tables begin near 0, where a walk from the lowest id would arrive with giant steps.
    if (const std::optional<qint64> negative = first < 0 ? FindBetween(first, -1) : std::nullopt)
        return negative;
    return FindBetween(std::max<qint64>(first, 0), std::numeric_limits<qint64>::max());
}

std::optional<qint64> TRowIDSearch::FindBetween(qint64 first, qint64 last)
{
    std::optional<qint64> found = Walk(first, last);
    while (found && Distance(first, *found) > SingleSteps) {
        const qint64 edge = Bisect(first, *found);
        // The steps were long by then, and may have passed over good pages just before this one.
        found = Walk(edge - 1, first);
        if (!found)
            return edge;
    }
    return found;
}

std::optional<qint64> TRowIDSearch::Walk(qint64 from, qint64 to)
{
    const quint64 length = Distance(from, to);
    for (quint64 offset = 0; FAttemptsLeft > 0;) {
        const auto rowID = qint64(from < to ? quint64(from) + offset : quint64(from) - offset);
        if (Passes(rowID))
            return rowID;
        if (offset == length)
            break;
        const quint64 step = offset < SingleSteps ? 1 : 1 + (offset - SingleSteps) / StepsPerDoubling;
        offset += std::min(step, length - offset);
    }
    return std::nullopt;
}

qint64 TRowIDSearch::Bisect(qint64 failing, qint64 passing)
{
    while (Distance(failing, passing) > 1) {
        const qint64 middle = std::midpoint(failing, passing);
        (Passes(middle) ? passing : failing) = middle;
    }
    return passing;
}
