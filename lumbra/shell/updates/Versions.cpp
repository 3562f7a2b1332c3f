#include "lumbra/shell/updates/Versions.h"

#include <array>

namespace {

std::array<int, 4> ParseVersion(const QString& text)
{
    std::array<int, 4> numbers{};
    for (int index = 0; int& number : numbers) {
        number = text.trimmed().section(u'.', index, index).toInt();
        ++index;
    }
    return numbers;
}

} // namespace

int CompareVersions(const QString& a, const QString& b)
{
    const auto order = ParseVersion(a) <=> ParseVersion(b);
    return (order > 0) - (order < 0);
}
