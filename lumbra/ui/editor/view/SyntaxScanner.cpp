#include "lumbra/ui/editor/view/SyntaxScanner.h"

void TSyntaxScanner::Reset(const TSynEditStringList& lines)
{
    FLines = &lines;
    FRangeAtEnd.clear();
}

void TSyntaxScanner::SetHighlighter(TSynCustomHighlighter* value)
{
    FHighlighter = value;
    FRangeAtEnd.clear();
}

bool TSyntaxScanner::LinesReplaced(const TLineChange& change)
{
    const int line = change.Start.Line;
    if (!FHighlighter || line > int(FRangeAtEnd.size()))
        return false;
    if (change.StaysInOneLine() && ScanToEnd(line) == FRangeAtEnd[line - 1])
        return false;
    FRangeAtEnd.resize(line - 1);
    return true;
}

void TSyntaxScanner::Feed(int line) const
{
    if (line == 1)
        FHighlighter->ResetRange();
    else
        FHighlighter->SetRange(FRangeAtEnd[line - 2]);
    FHighlighter->SetLine(FLines->Line(line));
}

TSynRange TSyntaxScanner::ScanToEnd(int line) const
{
    Feed(line);
    FHighlighter->NextToEol();
    return FHighlighter->GetRange();
}

TSynCustomHighlighter* TSyntaxScanner::StartLine(int line) const
{
    if (!FHighlighter || line < 1 || line > FLines->Count())
        return nullptr;
    while (int(FRangeAtEnd.size()) < line - 1)
        FRangeAtEnd.push_back(ScanToEnd(int(FRangeAtEnd.size()) + 1));
    Feed(line);
    return FHighlighter;
}

std::optional<TSynToken> TSyntaxScanner::TokenAt(TBufferCoord position) const
{
    TSynCustomHighlighter* tokens = position.Char >= 1 ? StartLine(position.Line) : nullptr;
    for (; tokens && !tokens->GetEol(); tokens->Next()) {
        if (position.Char <= tokens->GetTokenEnd()) {
            return TSynToken{tokens->GetToken().toString(), tokens->GetTokenKind(), tokens->GetTokenPos() + 1,
                             tokens->GetTokenAttribute()};
        }
    }
    return std::nullopt;
}

std::vector<int> TSyntaxScanner::BracketsIn(int line, QChar opening, QChar closing) const
{
    const QString& text = FLines->Line(line);
    std::vector<int> indexes;
    TSynCustomHighlighter* tokens = nullptr;
    for (int i = 0; i < text.size(); ++i) {
        if (text[i] != opening && text[i] != closing)
            continue;
        tokens = tokens ? tokens : StartLine(line);
        while (tokens && tokens->GetTokenEnd() <= i)
            tokens->Next();
        const TSynHighlighterAttributes* look = tokens ? tokens->GetTokenAttribute() : nullptr;
        const bool isQuoted = look && (look == tokens->GetDefaultAttribute(TDefaultAttribute::String) ||
                                       look == tokens->GetDefaultAttribute(TDefaultAttribute::Comment));
        if (!isQuoted)
            indexes.push_back(i);
    }
    return indexes;
}

std::optional<TBufferCoord> TSyntaxScanner::MatchingBracket(TBufferCoord position) const
{
    constexpr QStringView pairs = u"()[]{}<>";
    const QString& text = FLines->Line(position.Line);
    const int start = position.Char - 1;
    const qsizetype kind = start >= 0 && start < text.size() ? pairs.indexOf(text[start]) : -1;
    if (kind < 0)
        return std::nullopt;

    const bool forward = kind % 2 == 0;
    const QChar own = pairs[kind];
    const QChar partner = pairs[forward ? kind + 1 : kind - 1];
    int depth = 1;
    for (int line = position.Line; line >= 1 && line <= FLines->Count(); line += forward ? 1 : -1) {
        std::vector<int> indexes = BracketsIn(line, own, partner);
        if (!forward)
            std::ranges::reverse(indexes);
        for (const int index : indexes) {
            if (line == position.Line && (forward ? index <= start : index >= start))
                continue;
            depth += FLines->Line(line)[index] == own ? 1 : -1;
            if (depth == 0)
                return TBufferCoord{index + 1, line};
        }
    }
    return std::nullopt;
}
