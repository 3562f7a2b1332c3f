#pragma once

#include <QtGlobal>

#include <algorithm>
#include <functional>
#include <vector>

/// Adds up a size that every line has (its rows, its characters), as far down as anybody has asked.
/// An edit only forgets the totals below it, so typing never pays for the rest of the text.
class TRunningTotals {
public:
    /// `sizeOf` takes a line number, counted from 1.
    explicit TRunningTotals(std::function<qint64(int)> sizeOf) : FSizeOf(std::move(sizeOf)) {}

    /// The size of all lines above `line`.
    qint64 Above(int line) const
    {
        while (Known() < line)
            AddLine();
        return FAbove[line - 1];
    }

    /// The line that covers `offset`, counted from 0; at most `lineCount`.
    int LineAt(qint64 offset, int lineCount) const
    {
        while (Known() < lineCount && FAbove.back() <= offset)
            AddLine();
        const auto behind = std::upper_bound(FAbove.begin(), FAbove.end(), offset);
        return std::clamp(int(behind - FAbove.begin()), 1, lineCount);
    }

    /// To be called when the size of `line`, or of anything below it, has changed.
    void ForgetFrom(int line) { FAbove.resize(std::min(Known(), line)); }

private:
    int Known() const { return int(FAbove.size()); }
    void AddLine() const { FAbove.push_back(FAbove.back() + FSizeOf(Known())); }

    std::function<qint64(int)> FSizeOf;
    mutable std::vector<qint64> FAbove{0};
};
