#include "lumbra/core/objects/Collections.h"

#include "tests/lumbra/core/RecordedLog.h"
#include "tests/lumbra/core/SampleObjects.h"
#include "tests/support/Testing.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class TListener : public TObject {
public:
    void PropertyChanged(QObject*, const QString& name) { Heard.append(name); }
    void ListChanged(QObject*, QObject* item, TZentCollectionNotification action)
    {
        static const QStringList names = {"added", "removed", "extracted", "modified", "list", "begin", "end"};
        Heard.append(item ? names[action] + u' ' + static_cast<TSampleItem*>(item)->GetName() : names[action]);
    }
    QStringList Take() { return std::exchange(Heard, {}); }

    QStringList Heard;
};

TEST(NotifyProperty, ObserverHearsEachRealChangeOnceUntilItEnds)
{
    TSampleItem item;
    auto listener = std::make_unique<TListener>();
    item.AddObserver({listener.get(), &TListener::PropertyChanged});
    item.AddObserver({listener.get(), &TListener::PropertyChanged});
    item.SetName("a");
    item.SetName("a");
    EXPECT_THAT(listener->Heard, ElementsAre("Name"));
    listener.reset();
    item.SetName("b");
}

TEST(NotifyProperty, HandlerMayRemoveItselfWithoutCostingTheNextItsCall)
{
    TSampleItem item;
    TListener listener;
    TPropertyChangedEvent once;
    once = [&](QObject*, const QString&) { item.RemoveObserver(once); };
    item.AddObserver(once);
    item.AddObserver({&listener, &TListener::PropertyChanged});
    item.SetName("a");
    EXPECT_THAT(listener.Heard, ElementsAre("Name"));
}

TEST(ValidObject, DestroyedObjectIsRecognisedWithoutBeingRead)
{
    const TRecordedLog log;
    auto item = std::make_unique<TSampleItem>();
    const TValidObject* volatile address = item.get();
    EXPECT_TRUE(IsObjectValid(address, "TSampleItem", "Test"));
    EXPECT_TRUE(IsObjectValid(nullptr, "TSampleItem", "Test"));
    item.reset();
    EXPECT_FALSE(IsObjectValid(address, "TSampleItem", "Test"));
    EXPECT_THAT(log.Lines(), ElementsAre("***** Error 100224. Accessing destroyed object. [TSampleItem] [Test]"));
}

class Collections : public testing::Test {
protected:
    Collections()
    {
        List->AddNamed("a");
        List->AddNamed("b");
        List->AddObserver({&Listener, &TListener::ListChanged});
    }

    TListener Listener;
    std::unique_ptr<TSampleList> List = std::make_unique<TSampleList>();
};

TEST_F(Collections, EachOperationSendsItsNotifications)
{
    List->Insert(0, new TSampleItem("c"));
    List->Exchange(0, 2);
    List->Delete(2);
    EXPECT_THAT(Listener.Take(), ElementsAre("added c", "list", "removed c", "list"));
    List->Remove(List->AddNamed("d"));
    EXPECT_EQ(List->Remove(nullptr), -1);
    EXPECT_EQ(List->Extract(static_cast<TSampleItem*>(nullptr)), nullptr);
    EXPECT_THAT(Listener.Take(), ElementsAre("added d", "removed d"));
    List->Clear();
    EXPECT_THAT(Listener.Take(), ElementsAre("begin", "removed a", "removed b", "list", "end"));
    List->Clear();
    EXPECT_THAT(Listener.Take(), ElementsAre("begin", "end"));
}

TEST_F(Collections, OnlyOwnedItemsReportTheirChanges)
{
    List->GetItems(0)->SetName("x");
    const std::unique_ptr<TSampleItem> extracted(List->Extract(List->GetItems(0)));
    TSampleList references(TOwnership::RefersOnly);
    references.Add(extracted.get());
    references.AddObserver({&Listener, &TListener::ListChanged});
    extracted->SetName("y");
    List.reset();
    EXPECT_THAT(Listener.Take(), ElementsAre("modified x", "extracted x"));
}

TEST_F(Collections, BracketsFoldModificationsButNotArrivals)
{
    List->BeginUpdate();
    List->Update([&] { List->AddNamed("c")->SetName("d"); });
    EXPECT_THAT(Listener.Take(), ElementsAre("begin", "added c"));
    List->EndUpdate();
    List->EndUpdate();
    EXPECT_THAT(Listener.Take(), ElementsAre("list", "end"));

    EXPECT_THROW(List->Update([&] { List->Delete(9); }), EListError);
    EXPECT_THAT(Listener.Take(), ElementsAre("begin", "end"));
}

TEST_F(Collections, CopyFollowsTheSourcesOwnership)
{
    TSampleList references(TOwnership::RefersOnly);
    references.Add(List->GetItems(1));
    TSampleList copy;
    copy.CopyFrom(&references);
    EXPECT_EQ(copy[0], List->GetItems(1));
    copy.CopyFrom(List.get());
    EXPECT_TRUE(copy.GetOwnsObjects());
    EXPECT_NE(copy[1], List->GetItems(1));
    EXPECT_THAT(copy.Names(), ElementsAre("a", "b"));
}

TEST_F(Collections, CopyOfItselfOrOneThatFailsLosesNothing)
{
    List->CopyFrom(List.get());
    TSampleList uncopyable;
    uncopyable.AddNamed("fine");
    uncopyable.AddNamed("refused");
    EXPECT_THROW(List->CopyFrom(&uncopyable), Exception);
    EXPECT_THAT(List->Names(), ElementsAre("a", "b"));
    EXPECT_THAT(Listener.Heard, IsEmpty());
}

TEST_F(Collections, ForeignClassesStayOut)
{
    TObject foreign;
    EXPECT_THROW(List->Add(&foreign), EInvalidCast);
    List->SetItemClass(TClass::Of<TSampleFile>());
    List->SetItemClass(TClass::Of<TObject>());
    EXPECT_EQ(List->GetItemClass().Name(), "TSampleFile");
}

TEST_F(Collections, DeleteTakesTheAnnouncedItemEvenIfAnObserverMovesIt)
{
    List->AddObserver([&](QObject*, QObject*, TZentCollectionNotification action) {
        if (action == vnRemoved)
            List->Insert(0, new TSampleItem("new"));
    });
    List->Delete(0);
    EXPECT_THAT(List->Names(), ElementsAre("new", "b"));
}

TEST_F(Collections, ObserverMayFreeTheList)
{
    List->AddObserver([&](QObject*, QObject*, TZentCollectionNotification action) {
        if (action == vnRemoved)
            List.reset();
    });
    List->Clear();
    EXPECT_THAT(Listener.Take(), ElementsAre("begin", "removed b"));
}

} // namespace
