// Random bytes seldom leave SQL valid, so most changes here move whole tokens.

#include "lumbra/sql/grammar/Scanner.h"

#include <QString>

#include <algorithm>
#include <random>

extern "C" std::size_t LLVMFuzzerMutate(std::uint8_t* data, std::size_t size, std::size_t maxSize);

extern "C" std::size_t LLVMFuzzerCustomMutator(std::uint8_t* data, std::size_t size, std::size_t maxSize, unsigned seed)
{
    std::minstd_rand random(seed);
    const auto below = [&random](std::size_t limit) { return random() % limit; };
    if (below(4) == 0)
        return LLVMFuzzerMutate(data, size, maxSize);

    const QString sql = QString::fromUtf8(reinterpret_cast<const char*>(data), static_cast<qsizetype>(size));
    const std::vector<TSymbol> tokens = SQLiteScanner().ScanAll(sql);
    const auto someTokens = [&](std::size_t most) {
        const std::size_t first = below(tokens.size());
        const std::size_t behind = std::min(first + below(most + 1), tokens.size() - 1);
        return TSymbol{sym::NoSymbol, tokens[first].Pos, tokens[behind].Pos - tokens[first].Pos};
    };

    const QString terminal = QString::fromLatin1(sym::Texts[below(sym::Texts.size())].data()) + u' ';
    const QString inserted = below(2) == 0 ? terminal : someTokens(6).TextIn(sql).toString();
    const TSymbol removed = someTokens(2);
    const QByteArray mutated = QString(sql).replace(removed.Pos, removed.Len, inserted).toUtf8().left(maxSize);
    std::copy(mutated.begin(), mutated.end(), data);
    return mutated.size();
}
