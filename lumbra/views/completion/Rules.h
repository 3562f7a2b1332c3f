#pragma once

#include "lumbra/sql/Classifier.h"

#include <bitset>
#include <optional>
#include <vector>

// What may follow the tokens that have been typed. Nothing here knows a database or a window.
namespace Completion {

using Classifier::TSQLToken;
using Classifier::TSQLTokenType;
using TTokens = QList<TSQLToken>;

/// A set of token types.
class TTokenTypes {
public:
    TTokenTypes(std::initializer_list<TSQLTokenType> types);
    static TTokenTypes All();

    bool Contains(TSQLTokenType type) const { return FBits[size_t(type)]; }
    bool Intersects(const TTokenTypes& other) const { return (FBits & other.FBits).any(); }

private:
    std::bitset<256> FBits;
};

enum class TDepth { Any, Outermost, OneParenthesis };

/// What is left empty is not tested.
struct TRule {
    /// The type of the first token.
    std::optional<TSQLTokenType> Statement;
    std::vector<TSQLTokenType> LastTokens;
    TTokenTypes Proposes;
    /// The clause in which the last token stands.
    std::optional<TSQLTokenType> Section = {};
    /// Whether the last token must stand outside all parentheses, or inside one pair.
    TDepth Depth = TDepth::Any;
};

/// The first that matches wins.
const std::vector<TRule>& Rules();

/// Without tokens, what begins a statement; where no rule matches, everything.
TTokenTypes ProposedTypes(const TTokens& tokens);

} // namespace Completion
