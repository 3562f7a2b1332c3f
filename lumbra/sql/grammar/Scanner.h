#pragma once

#include "lumbra/sql/grammar/Terminals.h"
#include "platform/parsing/Scanner.h"

/// Cuts SQL into the terminals of the grammar, skipping blanks and comments.
/// Whatever would make the grammar and SQLite read a text differently is `sym::NoSymbol`, which no rule accepts:
/// an unclosed quote, a NUL anywhere, a number that runs into a word.
class TSQLiteBaseParserScanner final : public TCocoRScanner {
public:
    TSymbol Scan(QStringView source, qsizetype from) const override;
};

inline const TSQLiteBaseParserScanner& SQLiteScanner()
{
    static constexpr TSQLiteBaseParserScanner scanner;
    return scanner;
}

/// In the list of CREATE TABLE; whatever else stands there begins a column.
inline constexpr TSymbolSet TableConstraintStarts = {sym::Constraint, sym::Primary, sym::Unique, sym::Check,
                                                     sym::Foreign};
