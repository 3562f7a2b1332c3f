#pragma once

#include "lumbra/ui/editor/text/Document.h"
#include "lumbra/ui/highlighters/Highlighter.h"

#include <QPointer>

struct TSynToken {
    QString Text;
    int Kind = 0;
    /// Counted from 1.
    int Start = 1;
    TSynHighlighterAttributes* Attribute = nullptr;
};

/// Runs a highlighter over the lines of one editor. It remembers the state in which each line ends
/// (inside a comment, inside a string), but only as far down as anybody has looked: opening a text
/// scans nothing, and an edit at most what is on the screen.
class TSyntaxScanner {
public:
    explicit TSyntaxScanner(const TSynEditStringList& lines) : FLines(&lines) {}

    void Reset(const TSynEditStringList& lines);
    /// Returns whether the lines below the change may look different now.
    bool LinesReplaced(const TLineChange& change);

    TSynCustomHighlighter* GetHighlighter() const { return FHighlighter; }
    void SetHighlighter(TSynCustomHighlighter* value);

    /// The highlighter, standing on the first token of `line`; none if there is none.
    TSynCustomHighlighter* StartLine(int line) const;
    std::optional<TSynToken> TokenAt(TBufferCoord position) const;
    /// The partner of the bracket at `position`. Brackets in strings and comments don't count.
    std::optional<TBufferCoord> MatchingBracket(TBufferCoord position) const;

private:
    void Feed(int line) const;
    TSynRange ScanToEnd(int line) const;
    std::vector<int> BracketsIn(int line, QChar opening, QChar closing) const;

    const TSynEditStringList* FLines;
    QPointer<TSynCustomHighlighter> FHighlighter;
    mutable std::vector<TSynRange> FRangeAtEnd;
};
