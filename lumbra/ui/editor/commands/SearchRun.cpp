#include "lumbra/ui/editor/commands/SearchRun.h"

#include "lumbra/ui/editor/commands/Blocks.h"
#include "lumbra/ui/editor/text/Errors.h"
#include "platform/rtl/Localize.h"

namespace {

/// Follows the text behind the replacements that a forward search has made so far.
struct TDrift {
    /// The end of the last match as it was found, and the end of what replaced it.
    TBufferCoord Before;
    TBufferCoord Now;

    TLineSpan Apply(TLineSpan span) const
    {
        const int chars = span.Line == Before.Line ? Now.Char - Before.Char : 0;
        return {span.Line + Now.Line - Before.Line, span.From + chars, span.To + chars};
    }
};

} // namespace

TSearchRun::TSearchRun(TCustomSynEdit& editor, TSearchRequest request)
    : TEditorCommands(editor), FRequest(std::move(request)),
      FReplaces((Wants(ssoReplace) || Wants(ssoReplaceAll)) && !editor.GetReadOnly())
{
    if (!Wants(ssoSelectedOnly))
        FRequest.Range.reset();
    else if (!FRequest.Range && editor.GetSelAvail())
        FRequest.Range = editor.GetSelection();
    if (!FRequest.From && !FRequest.Range && !Wants(ssoEntireScope))
        FRequest.From = Caret();
}

TTextSearchResult TSearchRun::Run()
{
    if (!FEditor.GetSearchEngine())
        throw ESynEditError(Localize("No search engine has been assigned"));
    if (FRequest.Search.isEmpty())
        return {};
    FEditor.GetSearchEngine()->Prepare(FRequest.Search, FRequest.Replace, FRequest.Options);

    TMatches matches = FindMatches();
    if (matches.empty()) {
        FEditor.OnSearchNotFound(&FEditor, FRequest.Search);
        return {.Range = FRequest.Range};
    }
    if (FReplaces)
        return ReplaceInRange(matches);
    Show(matches.front().Span);
    return {.Count = 1, .AnyMatch = true, .Range = FRequest.Range};
}

TTextSearchResult TSearchRun::ReplaceInRange(TMatches& matches) const
{
    // The text behind the range stays, so its end keeps its distance from the ends of text and line.
    const TSelection range = FRequest.Range.value_or(TSelection());
    const int linesBehind = FLines.Count() - range.End().Line;
    const int charsBehind = FLines.EndOfLine(range.End().Line).Char - range.End().Char;

    TTextSearchResult result{.Count = ReplaceMatches(matches), .AnyMatch = true};
    const TBufferCoord lineEnd = FLines.EndOfLine(FLines.Count() - linesBehind);
    if (FRequest.Range)
        result.Range = {range.Begin(), {lineEnd.Char - charsBehind, lineEnd.Line}, range.Mode};
    return result;
}

std::vector<TLineSpan> TSearchRun::Scope() const
{
    std::vector<TLineSpan> spans = SpansOf(FEditor, FRequest.Range.value_or(TSelection{{1, 1}, FLines.End()}));
    if (FRequest.From) {
        const TBufferCoord from = FLines.Clamp(*FRequest.From);
        const bool backwards = Wants(ssoBackwards);
        std::erase_if(spans, [&](TLineSpan span) { return backwards ? span.Begin() > from : span.End() < from; });
        if (!spans.empty() && backwards)
            spans.back().To = std::min(spans.back().End(), from).Char;
        else if (!spans.empty())
            spans.front().From = std::max(spans.front().Begin(), from).Char;
    }
    if (Wants(ssoBackwards))
        std::reverse(spans.begin(), spans.end());
    return spans;
}

TSearchRun::TMatches TSearchRun::FindMatches() const
{
    const bool wantsAll = FReplaces && (Wants(ssoReplaceAll) || Wants(ssoPrompt));
    TMatches matches;
    for (const TLineSpan& span : Scope()) {
        std::vector<TSearchMatch> inLine = FEditor.GetSearchEngine()->FindAll(FLines.Line(span.Line));
        if (Wants(ssoBackwards))
            std::reverse(inLine.begin(), inLine.end());
        for (TSearchMatch& match : inLine) {
            const TLineSpan found{span.Line, match.Start + 1, match.Start + match.Length + 1};
            // An empty match is a place to insert at, but "find next" would never get past it.
            if (found.From < span.From || found.To > span.To || (match.Length == 0 && !FReplaces))
                continue;
            matches.push_back({found, std::move(match.Replacement)});
            if (!wantsAll)
                return matches;
        }
    }
    return matches;
}

void TSearchRun::Show(TLineSpan match) const
{
    FEditor.Update([&] {
        const TDisplayCoord origin = FEditor.GetView().Origin();
        // Both ends in turn, so that the whole match is seen if it fits.
        const auto [anchor, caret] =
            Wants(ssoBackwards) ? std::pair(match.End(), match.Begin()) : std::pair(match.Begin(), match.End());
        FEditor.GoTo(anchor, TCaretMove::Plain);
        FEditor.SetCaretState({caret, {anchor, caret, smNormal}});
        FEditor.SetTopLine(origin.Row);
        FEditor.EnsureCursorPosVisible(TCaretPlacing::MiddleIfHidden);
    });
}

int TSearchRun::ReplaceMatches(TMatches& matches) const
{
    int count = 0;
    TDrift drift;
    for (auto match = matches.begin(); match != matches.end(); ++match) {
        const TSpanReplacement current{drift.Apply(match->Span), match->Text};
        const TSynReplaceAction action = Ask(current);
        if (action == raCancel)
            break;
        if (action == raReplaceAll) {
            matches.erase(matches.begin(), match);
            for (TSpanReplacement& rest : matches)
                rest.Span = drift.Apply(rest.Span);
            count += int(matches.size());
            Replace(std::move(matches));
            break;
        }
        if (action == raReplace) {
            const TBufferCoord end = Replace({current});
            ++count;
            if (!Wants(ssoReplaceAll))
                break;
            if (!Wants(ssoBackwards))
                drift = {match->Span.End(), end};
        }
    }
    return count;
}

TSynReplaceAction TSearchRun::Ask(const TSpanReplacement& match) const
{
    if (!Wants(ssoPrompt) || !FEditor.OnReplaceText)
        return Wants(ssoReplaceAll) ? raReplaceAll : raReplace;
    Show(match.Span);
    const qint64 revision = FEditor.GetDocument().GetRevision();
    TSynReplaceAction action = raCancel;
    FEditor.OnReplaceText(&FEditor, {FLines.View(match.Span).toString(), match.Text, match.Span.Begin()}, action);
    // If the text was changed while the question was open, the matches are no longer where they were.
    return FEditor.GetDocument().GetRevision() == revision ? action : raCancel;
}

TBufferCoord TSearchRun::Replace(TMatches matches) const
{
    if (Wants(ssoBackwards))
        std::reverse(matches.begin(), matches.end());
    TBufferCoord end;
    FEditor.InUndoBlock([&] {
        end = FEditor.GetDocument().ReplaceSpans(matches, crInsert);
        PlaceCaret(Wants(ssoBackwards) ? matches.front().Span.Begin() : end);
    });
    return end;
}
