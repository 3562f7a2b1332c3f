#pragma once

#include <QStringView>

#include <array>
#include <cstdint>
#include <initializer_list>
#include <vector>

/// The terminal number of the end of the text, in every grammar.
inline constexpr int EndOfText = 0;

/// One token: its terminal number and its place in the source, in UTF-16 code units from 0.
struct TSymbol {
    int Kind = EndOfText;
    qsizetype Pos = 0;
    qsizetype Len = 0;

    qsizetype End() const { return Pos + Len; }
    QStringView TextIn(QStringView source) const { return source.sliced(Pos, Len); }
};

/// A set of terminal numbers below 256, made at compile time.
class TSymbolSet {
public:
    constexpr TSymbolSet(std::initializer_list<int> kinds)
    {
        for (const int kind : kinds)
            FWords[kind / WordBits] |= std::uint64_t{1} << (kind % WordBits);
    }

    constexpr bool Contains(int kind) const { return (FWords[kind / WordBits] >> (kind % WordBits)) & 1; }

    constexpr TSymbolSet operator|(TSymbolSet other) const
    {
        for (std::size_t i = 0; i < FWords.size(); ++i)
            other.FWords[i] |= FWords[i];
        return other;
    }

private:
    static constexpr int WordBits = 64;
    std::array<std::uint64_t, 4> FWords{};
};

/// The token rules of one language. A scanner has no state, so one object serves all parsers and threads.
/// It never fails: what it cannot classify gets a terminal number that no grammar rule expects.
class TCocoRScanner {
public:
    /// The first token at or after `from`; at the end, an empty `EndOfText` token. No other token may be empty.
    virtual TSymbol Scan(QStringView source, qsizetype from) const = 0;

    /// Every token of the source, the last one being `EndOfText`.
    std::vector<TSymbol> ScanAll(QStringView source) const;

protected:
    ~TCocoRScanner() = default;
};
