#include "platform/parsing/Scanner.h"

#include <algorithm>

std::vector<TSymbol> TCocoRScanner::ScanAll(QStringView source) const
{
    // Room for a short text at once. A long one may be a single literal, so there the list grows by need.
    constexpr qsizetype CharactersPerToken = 3;
    constexpr qsizetype MostReserved = 512;
    std::vector<TSymbol> symbols;
    symbols.reserve(std::min(source.size() / CharactersPerToken + 2, MostReserved));

    symbols.push_back(Scan(source, 0));
    while (symbols.back().Kind != EndOfText)
        symbols.push_back(Scan(source, symbols.back().End()));
    return symbols;
}
