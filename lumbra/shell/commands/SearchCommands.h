#pragma once

#include "lumbra/shell/commands/CommandGroup.h"
#include "lumbra/ui/editor/search/SynSearch.h"
#include "lumbra/ui/forms/DataSearch.h"

class TFindDialog;

/// Find and replace, in whatever the user is at: a text editor, else the current rows, else a memo.
/// Each of the three remembers its own last search until the program ends.
class TSearchCommands : public TCommandGroup {
public:
    explicit TSearchCommands(TLumbraMainViewModel& main);
    ~TSearchCommands() override;

private:
    template <class Control>
    Control* Focused() const;
    /// Null unless it has records.
    TDataSet* CurrentRows() const;
    bool IsBesideRows() const;
    bool CanSearchAgain(const TCommandState& state) const;

    void Find();
    void FindAgain(TSearchDirection direction);
    void Replace();
    TFindDialog& MemoSearch();

    TSynSearch FTextSearch;
    TDataSearch FDataSearch;
    /// Null until it is first needed.
    std::unique_ptr<TFindDialog> FMemoSearch;
};
