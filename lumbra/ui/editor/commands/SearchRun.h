#pragma once

#include "lumbra/ui/editor/commands/EditorCommands.h"

struct TSearchRequest {
    QString Search;
    QString Replace;
    TSynSearchOptions Options;
    /// What `ssoSelectedOnly` searches in, if that is not the present selection.
    std::optional<TSelection> Range = {};
    /// Where the search starts. Else the caret, unless the options name the scope.
    std::optional<TBufferCoord> From = {};
};

struct TTextSearchResult {
    /// The matches that were found or replaced, without those that the user skipped.
    int Count = 0;
    bool AnyMatch = false;
    /// The selection that was searched in, around the same text as before the replacements.
    std::optional<TSelection> Range = {};
};

/// One search or replacement with an editor's search engine. All matches are found before anything is
/// replaced, so a regular expression that fails half-way leaves the text as it was.
/// A read-only editor is only searched.
class TSearchRun : private TEditorCommands {
public:
    TSearchRun(TCustomSynEdit& editor, TSearchRequest request);

    TTextSearchResult Run();

private:
    using TMatches = std::vector<TSpanReplacement>;

    bool Wants(TSynSearchOption option) const { return FRequest.Options.testFlag(option); }
    /// In the order of the search.
    std::vector<TLineSpan> Scope() const;
    TMatches FindMatches() const;
    void Show(TLineSpan match) const;
    TTextSearchResult ReplaceInRange(TMatches& matches) const;
    int ReplaceMatches(TMatches& matches) const;
    TSynReplaceAction Ask(const TSpanReplacement& match) const;
    /// Returns where the last new text ends.
    TBufferCoord Replace(TMatches matches) const;

    TSearchRequest FRequest;
    bool FReplaces;
};
