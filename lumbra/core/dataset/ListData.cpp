#include "lumbra/core/dataset/ListData.h"

#include <algorithm>

TDLRecData* TDLListData::GetItems(qint64 position)
{
    return position >= 0 && position < GetListCount() ? FList[position].get() : nullptr;
}

qint64 TDLListData::Append(std::unique_ptr<TDLRecData> item)
{
    FList.push_back(std::move(item));
    return GetListCount();
}

void TDLListData::Insert(qint64 position, std::unique_ptr<TDLRecData> item)
{
    CheckIndex(position, GetListCount() + 1);
    FList.insert(FList.begin() + position, std::move(item));
}

void TDLListData::Update(qint64 position, const TDLRecData& edited)
{
    CheckIndex(position, GetListCount());
    FList[position]->Assign(edited);
}

void TDLListData::Delete(qint64 position)
{
    CheckIndex(position, GetListCount());
    FList.erase(FList.begin() + position);
}

void TDLListData::Sort(const TField& field, Qt::SortOrder order)
{
    std::ranges::stable_sort(FList, [&](const auto& a, const auto& b) {
        const int comparison = a->CompareTo(*b, field);
        return order == Qt::AscendingOrder ? comparison < 0 : comparison > 0;
    });
}
