#include "lumbra/views/completion/Rules.h"

#include <algorithm>

namespace Completion {

using enum TSQLTokenType;

namespace {

bool EndsAt(TDepth depth, const TTokens& tokens)
{
    const auto open = std::ranges::count(tokens, stOpenParen, &TSQLToken::SQLToken) -
                      std::ranges::count(tokens, stCloseParen, &TSQLToken::SQLToken);
    return depth == TDepth::Outermost ? open <= 0 : open == 1;
}

bool Matches(const TRule& rule, const TTokens& tokens)
{
    const qsizetype count = std::ssize(rule.LastTokens);
    const auto hasType = [](TSQLTokenType type, const TSQLToken& token) { return token.SQLToken == type; };
    return (!rule.Statement || rule.Statement == tokens.first().SQLToken) &&
           (!rule.Section || rule.Section == tokens.last().Section) && count <= tokens.size() &&
           std::equal(rule.LastTokens.begin(), rule.LastTokens.end(), tokens.end() - count, hasType) &&
           (rule.Depth == TDepth::Any || EndsAt(rule.Depth, tokens));
}

} // namespace

TTokenTypes::TTokenTypes(std::initializer_list<TSQLTokenType> types)
{
    for (const TSQLTokenType type : types)
        FBits.set(size_t(type));
}

TTokenTypes TTokenTypes::All()
{
    TTokenTypes all{stUnknown};
    all.FBits.set();
    return all;
}

TTokenTypes ProposedTypes(const TTokens& tokens)
{
    if (tokens.isEmpty()) {
        return {stAlterTable,  stAnalyze,     stAttach,        stBegin,      stCommit,
                stCreateIndex, stCreateTable, stCreateTrigger, stCreateView, stCreateVirtualTable,
                stDelete,      stDetach,      stDropIndex,     stDropTable,  stDropTrigger,
                stDropView,    stEnd,         stExplain,       stInsert,     stPragma,
                stReindex,     stRelease,     stReplace,       stRollback,   stSavepoint,
                stSelect,      stUpdate,      stVacuum};
    }
    const auto rule = std::ranges::find_if(Rules(), [&](const TRule& each) { return Matches(each, tokens); });
    return rule == Rules().end() ? TTokenTypes::All() : rule->Proposes;
}

} // namespace Completion
