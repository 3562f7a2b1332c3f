#pragma once

#include <algorithm>
#include <vector>

/// A vector whose spare room lies where it was last changed. Edits cluster, so inserting a line at
/// the top of a million costs as little as appending one, except for the first time.
template <typename T>
class TGapVector {
public:
    TGapVector() = default;
    explicit TGapVector(std::vector<T> items) : FItems(std::move(items)), FGapStart(int(FItems.size())) {}

    int Count() const { return int(FItems.size()) - FGapLength; }
    T& operator[](int index) { return FItems[Slot(index)]; }
    const T& operator[](int index) const { return FItems[Slot(index)]; }

    /// Puts `items` in the place of the `count` items from `index` on.
    void Replace(int index, int count, std::vector<T> items)
    {
        MoveGapTo(index + count);
        std::fill_n(FItems.begin() + index, count, T());
        FGapStart = index;
        FGapLength += count;

        const int added = int(items.size());
        if (added > FGapLength) {
            const int growth = added - FGapLength + Count() / SpareShare;
            FItems.insert(FItems.begin() + FGapStart, growth, T());
            FGapLength += growth;
        }
        std::move(items.begin(), items.end(), FItems.begin() + FGapStart);
        FGapStart += added;
        FGapLength -= added;
    }

private:
    static constexpr int SpareShare = 16;

    int Slot(int index) const { return index < FGapStart ? index : index + FGapLength; }

    void MoveGapTo(int index)
    {
        const auto items = FItems.begin();
        if (FGapLength > 0 && index < FGapStart)
            std::move_backward(items + index, items + FGapStart, items + FGapStart + FGapLength);
        else if (FGapLength > 0)
            std::move(items + FGapStart + FGapLength, items + index + FGapLength, items + FGapStart);
        FGapStart = index;
    }

    std::vector<T> FItems;
    int FGapStart = 0;
    int FGapLength = 0;
};
