#include "lumbra/schema/model/DependencyOrder.h"

#include <QHash>

int CompareMetadataItems(const TMetadataBaseItem* a, const TMetadataBaseItem* b)
{
    const int kinds = a->GetSortOrder() - b->GetSortOrder();
    return kinds != 0 ? kinds : CompareUnquotedText(a->GetName(), b->GetName());
}

bool DependsOn(const TMetadataBaseItem* a, const TMetadataBaseItem* b)
{
    return a->GetReferences()->IndexOf(b) >= 0;
}

bool SortMetadataByDependencies(QList<TMetadataBaseItem*>& items)
{
    enum class TState { NotListed, Waiting, OnPath, Placed };
    struct TStep {
        TMetadataBaseItem* Item;
        int NextReference;
    };

    std::stable_sort(items.begin(), items.end(), [](auto* a, auto* b) { return CompareMetadataItems(a, b) < 0; });
    QHash<const QObject*, TState> states;
    for (const TMetadataBaseItem* item : std::as_const(items))
        states.insert(item, TState::Waiting);

    // A stack of our own, because a chain of references may be as long as the schema.
    std::vector<TStep> path;
    const auto enter = [&](QObject* item) {
        if (states.value(item) != TState::Waiting)
            return;
        states[item] = TState::OnPath;
        path.push_back({static_cast<TMetadataBaseItem*>(item), 0});
    };
    bool settled = true;
    for (TMetadataBaseItem* first : std::exchange(items, {})) {
        for (enter(first); !path.empty();) {
            TStep& step = path.back();
            if (step.NextReference < step.Item->GetReferences()->Count()) {
                QObject* used = step.Item->GetReferences()->GetItem(step.NextReference++);
                settled = settled && (used == step.Item || states.value(used) != TState::OnPath);
                enter(used);
            } else {
                states[step.Item] = TState::Placed;
                items.append(step.Item);
                path.pop_back();
            }
        }
    }
    return settled;
}
