#pragma once

#include "lumbra/sql/SQLTokenType.h"

#include <QStringView>

#include <optional>
#include <span>

namespace Classifier {

/// One keyword, or several separated by blanks that become one token.
struct TKeyword {
    QStringView Words;
    TSQLTokenType Kind;
};

/// Where a token stands. In a rule, what is left empty is not tested.
struct TTokenContext {
    std::optional<TSQLTokenType> Statement = {};
    std::optional<TSQLTokenType> Section = {};
    std::optional<TSQLTokenType> BeforePrevious = {};
    std::optional<TSQLTokenType> Previous = {};
    bool DotFollows = false;
};

struct TContextRule {
    TSQLTokenType NewKind;
    TTokenContext When;
};

/// The tables of TSQLParser. The order of their rows matters.
struct TClassifierRules {
    /// The first that matches wins.
    std::span<const TKeyword> Keywords;
    /// Places where even a keyword is a name; the first that matches wins.
    std::span<const TContextRule> BeforeKeywords;
    // Each of these that matches overwrites the kind found so far.
    std::span<const TContextRule> Clauses;
    std::span<const TContextRule> ColumnLists;
    std::span<const TContextRule> KeyLists;
    /// For tokens that are still unknown; the first that matches wins.
    std::span<const TContextRule> Names;
};

extern const TClassifierRules ClassifierRules;

} // namespace Classifier
