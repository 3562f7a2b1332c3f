#include "lumbra/binding/ViewModel.h"

#include "lumbra/binding/Actions.h"
#include "lumbra/binding/Menus.h"
#include "lumbra/binding/Version.h"
#include "lumbra/core/AppFolders.h"
#include "tests/support/Testing.h"

using testing::ElementsAre;

namespace {

class ViewModelList : public testing::Test {
protected:
    ViewModelList()
    {
        A->SetSelected(true);
        List.AddObserver([this](QObject* sender, const QString& name) {
            EXPECT_EQ(sender, &List);
            EXPECT_EQ(name, "Selected");
            Announced.append(List.GetSelected());
        });
    }

    QString Flags() const
    {
        QString flags;
        for (const TViewModel* item : List)
            flags += item->GetSelected() ? u'x' : u'-';
        return flags;
    }

    QList<TViewModel*> Announced;
    TViewModelList List;
    TViewModel* A = List.Add(std::make_unique<TViewModel>());
    TViewModel* B = List.Add(std::make_unique<TViewModel>());
};

TEST_F(ViewModelList, EachNewSelectionIsTheOnlyOneAndIsAnnouncedOnce)
{
    B->SetSelected(true);
    EXPECT_EQ(Flags(), "-x");
    List.SetSelected(A);
    List.SetSelected(A);
    EXPECT_EQ(Flags(), "x-");
    auto flagged = std::make_unique<TViewModel>();
    flagged->SetSelected(true);
    TViewModel* added = List.Add(std::move(flagged));
    EXPECT_EQ(Flags(), "--x");
    List.SetSelected(nullptr);
    EXPECT_EQ(Flags(), "---");
    EXPECT_THAT(Announced, ElementsAre(B, A, added, nullptr));
}

TEST_F(ViewModelList, ItemThatClearsItsFlagStaysSelectedUntilTheListChanges)
{
    A->SetSelected(false);
    EXPECT_EQ(List.GetSelected(), A);
    List.Exchange(0, 1);
    EXPECT_EQ(List.GetSelected(), nullptr);
}

TEST_F(ViewModelList, LeavingItemCountsAsGoneWhateverObserversDo)
{
    List.AddObserver([&](QObject*, QObject*, TZentCollectionNotification action) {
        if (action == vnExtracted)
            B->SetTitle("changed meanwhile");
    });
    const std::unique_ptr<TViewModel> extracted(List.Extract(A));
    EXPECT_THAT(Announced, ElementsAre(nullptr));
    B->SetSelected(true);
    List.Delete(0);
    EXPECT_THAT(Announced, ElementsAre(nullptr, testing::NotNull(), nullptr));
}

TEST_F(ViewModelList, HandlerMayCloseTheItemThatLosesTheSelection)
{
    A->AddObserver([&](QObject*, const QString&) { List.Remove(A); });
    List.SetSelected(B);
    EXPECT_EQ(Flags(), "x");
    EXPECT_THAT(Announced, ElementsAre(B));
}

TEST_F(ViewModelList, StrangerIsSelectedUntouchedAndOnlyUntilItsEnd)
{
    auto stranger = std::make_unique<TViewModel>();
    List.SetSelected(stranger.get());
    EXPECT_EQ(List.GetSelected(), stranger.get());
    EXPECT_EQ(Flags(), "--");
    EXPECT_FALSE(stranger->GetSelected());
    stranger.reset();
    EXPECT_EQ(List.GetSelected(), nullptr);
}

struct TEditor : TObject {
    void Save(QObject*) { ++Saves; }

    int Saves = 0;
};

TEST(Actions, NotifyRealChangesAndFollowTheHandlersObject)
{
    TEditor first;
    TEditor second;
    TZentActionList actions;
    TZentAction* save = actions.Add("Save", "&Save", "save", {&first, &TEditor::Save}, QKeySequence("Ctrl+S"));
    EXPECT_EQ(actions.GetItemByName("Save"), save);
    EXPECT_EQ(actions.GetItemByName("save"), nullptr);

    QStringList changes;
    save->AddObserver([&](QObject*, const QString& name) { changes.append(name); });
    save->SetEnabled(true);
    save->SetOnExecute({&first, &TEditor::Save});
    save->SetDefaultCaption("Store");
    save->SetOnExecute({&second, &TEditor::Save});
    save->GetOnExecute()(save);
    EXPECT_THAT(changes, ElementsAre("DefaultCaption", "Caption", "OnExecute"));
    EXPECT_EQ(save->GetCaption(), "Store");
    EXPECT_EQ(second.Saves, 1);
}

TEST(Menus, ParentsComeBeforeTheirChildren)
{
    TZentMenu menu;
    EXPECT_RAISES(menu.Add("Open", "File", "Open"), EAssertionFailed, "Assertion failure");
    const TZentMenuItem* file = menu.AddSubItem("File", "", "&File");
    menu.Add("Open", "FILE", "Open");
    menu.AddSeparator("File");
    EXPECT_EQ(menu.GetItemByName("file"), file);
    EXPECT_EQ(menu.ChildCount("file"), 2);
    EXPECT_EQ(menu.ChildCount(""), 1);
}

TEST(Version, OnlyTheRunningProgramHasOne)
{
    EXPECT_EQ(GetFileVersionInfo(GetExecutablePath()).FileVersion.count(u'.'), 3);
    EXPECT_EQ(GetFileVersionInfo(GetExecutablePath().toUpper()).FileVersion, "");
    EXPECT_EQ(GetFileVersionInfo("/bin/sh").FileVersion, "");
}

} // namespace
