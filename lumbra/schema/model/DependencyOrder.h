#pragma once

#include "lumbra/schema/items/Items.h"

#include <algorithm>
#include <numeric>
#include <set>

/// Kinds of objects by their SortOrder, those of one kind by name.
int CompareMetadataItems(const TMetadataBaseItem* a, const TMetadataBaseItem* b);
/// Whether the References of `a` hold `b`.
bool DependsOn(const TMetadataBaseItem* a, const TMetadataBaseItem* b);

/// Sorts by CompareMetadataItems and then moves what an object refers to in front of it, in one pass over the
/// references. False when some refer to each other in a circle; the others are in order all the same.
bool SortMetadataByDependencies(QList<TMetadataBaseItem*>& items);

/// The same for items of any kind, whose dependencies can only be asked pair by pair, so every pass takes the
/// square of their number. `compare` answers negative, zero or positive. False when the order never settles.
template <class T, class Compare, class Depends>
bool SortByDependencies(QList<T>& items, Compare compare, Depends dependsOn)
{
    std::stable_sort(items.begin(), items.end(), [&](const T& a, const T& b) { return compare(a, b) < 0; });

    // An order that was there before will only lead here again.
    QList<qsizetype> order(items.size());
    std::iota(order.begin(), order.end(), 0);
    std::set<QList<qsizetype>> seen;
    for (qsizetype passes = 0; passes <= 2 * items.size() && seen.insert(order).second; ++passes) {
        bool moved = false;
        for (qsizetype i = 0; i < items.size(); ++i) {
            for (qsizetype j = i + 1; j < items.size(); ++j) {
                if (!dependsOn(items.at(i), items.at(j)))
                    continue;
                items.move(j, i);
                order.move(j, i);
                moved = true;
            }
        }
        if (!moved)
            return true;
    }
    return false;
}
