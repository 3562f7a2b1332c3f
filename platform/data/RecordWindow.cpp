#include "platform/data/RecordWindow.h"

#include "platform/rtl/Exceptions.h"

void TRecordWindow::SetCapacity(int capacity)
{
    FCapacity = std::max(capacity, 1);
    Trim();
}

void TRecordWindow::SetActiveSlot(int slot)
{
    CheckIndex(slot, GetCount());
    FActiveSlot = slot;
}

bool TRecordWindow::MoveTo(qint64 index)
{
    const qint64 slot = index - FFirstIndex;
    if (FCapacity == 1 || FBuffers.empty() || slot < -1 || slot > GetCount())
        return Reload(index, slot < 0 ? 0 : FCapacity - 1);

    if ((slot == -1 && !ReadBefore()) || (slot == GetCount() && !ReadAfter()))
        return false;
    FActiveSlot = int(index - FFirstIndex);
    Trim();
    return true;
}

bool TRecordWindow::Reload(qint64 index, int slot)
{
    std::unique_ptr<TRecordBuffer> record = Read(index);
    if (!record)
        return false;
    Restart(index, std::move(record));
    while (FActiveSlot < std::min(slot, FCapacity - 1) && ReadBefore()) {
    }
    Fill();
    return true;
}

void TRecordWindow::Fill()
{
    while (!FBuffers.empty() && GetCount() < FCapacity && ReadAfter()) {
    }
    FillBefore();
}

void TRecordWindow::FillBefore()
{
    while (!FBuffers.empty() && GetCount() < FCapacity && ReadBefore()) {
    }
}

void TRecordWindow::Insert(qint64 index, std::unique_ptr<TRecordBuffer> record)
{
    const qint64 slot = index - FFirstIndex;
    if (FBuffers.empty() || slot < 0 || slot > GetCount()) {
        Restart(index, std::move(record));
        FillBefore();
        return;
    }
    FBuffers.insert(FBuffers.begin() + slot, std::move(record));
    FActiveSlot = int(slot);
    if (GetCount() > FCapacity && FActiveSlot < GetCount() - 1)
        FBuffers.pop_back();
    Trim();
}

void TRecordWindow::Clear()
{
    FBuffers.clear();
    FSpare.reset();
    FFirstIndex = 0;
    FActiveSlot = 0;
}

void TRecordWindow::Restart(qint64 index, std::unique_ptr<TRecordBuffer> record)
{
    FBuffers.resize(1);
    FSpare = std::exchange(FBuffers.front(), std::move(record));
    FFirstIndex = index;
    FActiveSlot = 0;
}

std::unique_ptr<TRecordBuffer> TRecordWindow::Read(qint64 index)
{
    if (index < 0)
        return nullptr;
    // The buffer leaves the window for the time of the read, which may close the dataset before it raises.
    std::unique_ptr<TRecordBuffer> buffer = FSpare ? std::move(FSpare) : FSource.Create();
    if (FSource.Read(*buffer, index))
        return buffer;
    FSpare = std::move(buffer);
    return nullptr;
}

bool TRecordWindow::ReadBefore()
{
    std::unique_ptr<TRecordBuffer> record = Read(FFirstIndex - 1);
    if (!record)
        return false;
    FBuffers.insert(FBuffers.begin(), std::move(record));
    --FFirstIndex;
    ++FActiveSlot;
    return true;
}

bool TRecordWindow::ReadAfter()
{
    std::unique_ptr<TRecordBuffer> record = Read(FFirstIndex + GetCount());
    if (!record)
        return false;
    FBuffers.push_back(std::move(record));
    return true;
}

/// Drops rows from the end that is farther from the active one.
void TRecordWindow::Trim()
{
    while (GetCount() > FCapacity) {
        if (FActiveSlot < GetCount() / 2) {
            FSpare = std::move(FBuffers.back());
            FBuffers.pop_back();
        } else {
            FSpare = std::move(FBuffers.front());
            FBuffers.erase(FBuffers.begin());
            ++FFirstIndex;
            --FActiveSlot;
        }
    }
}
