#include "lumbra/shell/commands/SearchCommands.h"

#include "lumbra/schema/viewmodels/DataViewModel.h"
#include "lumbra/shell/MainViewModel.h"
#include "lumbra/shell/commands/CommandState.h"
#include "lumbra/shell/commands/FindDialog.h"
#include "lumbra/shell/tabs/Tabs.h"
#include "lumbra/ui/controls/Edits.h"
#include "lumbra/ui/editor/SynEdit.h"
#include "lumbra/ui/objecteditor/dialogs/DataSearchDialog.h"

namespace {

bool CanSearchRows(const TCommandState& state)
{
    return state.Records && state.NoDesign && !state.FilterRowFocus;
}

} // namespace

template <class Control>
Control* TSearchCommands::Focused() const
{
    return qobject_cast<Control*>(FMain.GetActiveControl());
}

TSearchCommands::TSearchCommands(TLumbraMainViewModel& main) : TCommandGroup(main)
{
    const auto canFind = [this](const TCommandState& state) {
        return Focused<TSynMemo>() || Focused<TZentRichEdit>() || CanSearchRows(state) ||
               (state.NoDesign && IsBesideRows());
    };
    const auto canFindPrev = [this](const TCommandState& state) { return CanSearchAgain(state); };
    const auto canFindNext = [this](const TCommandState& state) {
        return CanSearchAgain(state) ||
               (Focused<TZentRichEdit>() && FMemoSearch && !FMemoSearch->GetFindText().isEmpty());
    };
    const auto canReplace = [this](const TCommandState&) {
        return Focused<TSynMemo>() && !Focused<TSynMemo>()->GetReadOnly();
    };
    Answer("acFind", std::bind_front(&TSearchCommands::Find, this), canFind);
    Answer("acFindNext", std::bind_front(&TSearchCommands::FindAgain, this, TSearchDirection::Forward), canFindNext);
    Answer("acFindPrev", std::bind_front(&TSearchCommands::FindAgain, this, TSearchDirection::Backward), canFindPrev);
    Answer("acReplace", std::bind_front(&TSearchCommands::Replace, this), canReplace);
}

TSearchCommands::~TSearchCommands() = default;

TDataSet* TSearchCommands::CurrentRows() const
{
    TDataSet* rows = FMain.GetCurrentDataSet();
    return rows && rows->GetActive() && !rows->IsEmpty() ? rows : nullptr;
}

/// A click on a table or on the Data tab shows its rows, but leaves the focus outside.
bool TSearchCommands::IsBesideRows() const
{
    const auto* tab = qobject_cast<TLumbraDataViewModel*>(FMain.Tabs().TabOnShow());
    // What is typed into an empty table becomes a record.
    return tab && !FMain.GetCurrentDataSet() && tab->GetDataSet()->GetActive() && !tab->GetDataSet()->IsEmpty();
}

bool TSearchCommands::CanSearchAgain(const TCommandState& state) const
{
    if (Focused<TSynMemo>())
        return !FTextSearch.SearchOptions.gsSearchText.isEmpty();
    return CanSearchRows(state) && !FDataSearch.SearchOptions.gsSearchText.isEmpty();
}

void TSearchCommands::Find()
{
    // What is typed after the search is meant for the record that it has found.
    if (!Focused<TSynMemo>() && !Focused<TZentRichEdit>() && IsBesideRows())
        FMain.Tabs().Show(*FMain.Tabs().TabOnShow());
    if (auto* editor = Focused<TSynMemo>()) {
        FTextSearch.ShowSearchReplaceDialog(*editor, TSearchPurpose::Find);
    } else if (TDataSet* rows = CurrentRows()) {
        ShowSearchDialog(FDataSearch, *rows);
    } else if (auto* memo = Focused<TZentRichEdit>()) {
        QTextCursor start = memo->textCursor();
        start.setPosition(start.selectionStart());
        memo->setTextCursor(start);
        MemoSearch().Execute();
    }
}

void TSearchCommands::FindAgain(TSearchDirection direction)
{
    const bool forward = direction == TSearchDirection::Forward;
    if (auto* editor = Focused<TSynMemo>())
        FTextSearch.DoSearchReplaceText(*editor, TSearchPurpose::Find, direction);
    else if (TDataSet* rows = CurrentRows())
        RunDataSearch(FDataSearch, forward ? &TDataSearch::SearchNext : &TDataSearch::SearchPrev, *rows);
    else if (auto* memo = Focused<TZentRichEdit>(); memo && forward)
        MemoSearch().FindIn(*memo);
}

void TSearchCommands::Replace()
{
    auto* editor = Focused<TSynMemo>();
    if (!editor || editor->GetReadOnly())
        return;
    editor->OnReplaceText = {&FTextSearch, &TSynSearch::SynEditorReplaceText};
    FTextSearch.ShowSearchReplaceDialog(*editor, TSearchPurpose::Replace);
}

TFindDialog& TSearchCommands::MemoSearch()
{
    if (!FMemoSearch) {
        FMemoSearch = std::make_unique<TFindDialog>();
        FMemoSearch->OnChange = {&FMain.ActionStates(), &TActionStates::RequestUpdate};
        FMemoSearch->OnFind = {this, [this](QObject*) {
                                   if (auto* memo = Focused<TZentRichEdit>())
                                       FMemoSearch->FindIn(*memo);
                               }};
    }
    return *FMemoSearch;
}
