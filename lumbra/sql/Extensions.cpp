#include "lumbra/sql/Extensions.h"

#include "platform/rtl/Rtti.h"
#include "platform/rtl/Text.h"

namespace {

template <class List>
void AssignCopies(List& target, const TZentObjectList<TSQLiteExtension>& source)
{
    if (&target == &source)
        return;
    target.Clear();
    for (const TSQLiteExtension* entry : source) {
        auto copy = std::make_unique<TSQLiteExtension>(entry->GetFileName(), entry->GetEntryPoint());
        copy->SetAuto(entry->GetAuto());
        target.Add(std::move(copy));
    }
}

} // namespace

bool TSQLiteExtension::Is(const QString& fileName, const QString& entryPoint) const
{
    return FFileName == fileName && SameText(FEntryPoint, entryPoint);
}

int TExtensionList::Add(QObject* item)
{
    const auto* added = CheckedCast<TSQLiteExtension>(item);
    Assert(added != nullptr, "An extension list cannot hold an empty entry");
    const auto isEqual = [added](const TSQLiteExtension* entry) {
        return entry->Is(added->GetFileName(), added->GetEntryPoint()) && entry->GetAuto() == added->GetAuto();
    };
    return FindFirst(isEqual) ? -1 : TZentObjectList::Add(item);
}

int TExtensionList::Add(std::unique_ptr<TSQLiteExtension> item)
{
    TSQLiteExtension* entry = item.release();
    const int index = Add(entry);
    if (index < 0)
        item.reset(entry);
    return index;
}

void TExtensionList::Assign(const TZentObjectList<TSQLiteExtension>& source)
{
    AssignCopies(*this, source);
}

TSQLiteExtension* TExtensionList::Find(const QString& fileName, const QString& entryPoint) const
{
    return FindFirst([&](const TSQLiteExtension* entry) { return entry->Is(fileName, entryPoint); });
}

TSQLiteExtension* TExtensionList::FindByEntryPointAddr(const void* entryPointAddr) const
{
    return FindFirst([=](const TSQLiteExtension* entry) { return entry->EntryPointAddr == entryPointAddr; });
}

void TExtensionListExt::Assign(const TZentObjectList<TSQLiteExtension>& source)
{
    AssignCopies(*this, source);
}

void RegisterExtensionClasses()
{
    RegisterClass<TSQLiteExtension>();
    RegisterClass<TExtensionListExt>();
}
