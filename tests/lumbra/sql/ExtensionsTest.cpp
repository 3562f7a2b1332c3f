#include "lumbra/sql/Extensions.h"
#include "tests/support/Testing.h"

namespace {

std::unique_ptr<TSQLiteExtension> Entry(const QString& fileName, const QString& entryPoint = {})
{
    return std::make_unique<TSQLiteExtension>(fileName, entryPoint);
}

TEST(Extensions, AListHoldsEachEntryOnce)
{
    TExtensionList list;
    auto automatic = Entry("a.so", "init");
    automatic->SetAuto(true);
    automatic->EntryPointAddr = &list;
    EXPECT_EQ(list.Add(Entry("a.so", "init")), 0);
    EXPECT_EQ(list.Add(Entry("a.so", "INIT")), -1);
    EXPECT_EQ(list.Add(std::move(automatic)), 1);
    EXPECT_EQ(list.Add(Entry("A.so", "init")), 2);

    EXPECT_EQ(list.Find("a.so", "Init"), list[0]);
    EXPECT_EQ(list.Find("a.so", ""), nullptr);
    EXPECT_EQ(list.FindByEntryPointAddr(&list), list[1]);
}

TEST(Extensions, CopiesHaveNoHandles)
{
    TExtensionListExt source;
    for (int i = 0; i < 2; ++i) {
        TSQLiteExtension* entry = source.Add(Entry("a.so"));
        entry->SetAuto(true);
        entry->ExtensionHandle = entry->EntryPointAddr = &source;
    }
    TExtensionListExt stored;
    stored.Assign(source);
    EXPECT_EQ(stored.Count(), 2);

    TExtensionList list;
    list.Add(Entry("former.so"));
    list.Assign(source);
    list.Assign(list);
    ASSERT_EQ(list.Count(), 1);
    EXPECT_TRUE(list[0]->Is("a.so", "") && list[0]->GetAuto());
    EXPECT_FALSE(list[0]->ExtensionHandle || list[0]->EntryPointAddr);
}

} // namespace
