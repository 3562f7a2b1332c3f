#include "lumbra/sql/grammar/Scanner.h"

#include "lumbra/core/Identifiers.h"
#include "platform/rtl/Text.h"

#include <algorithm>

namespace {

constexpr char16_t EndOfFileMark = 26;
constexpr char16_t Delete = 127;
constexpr char16_t ByteOrderMark = 0xFEFF;

constexpr bool IsBlank(char16_t c)
{
    return (c <= u' ' && c != 0 && c != EndOfFileMark) || c == ByteOrderMark;
}

constexpr bool IsHexDigit(char16_t c)
{
    return IsAsciiDigit(c) || (UpCase(c) >= u'A' && UpCase(c) <= u'F');
}

constexpr bool StartsWord(char16_t c)
{
    return IsAsciiLetter(c) || c == u'_' || c >= Delete || c == u'#' || c == u'\\' || c == u'^' || c == u'{' ||
           c == u'}';
}

constexpr bool ContinuesParameter(char16_t c)
{
    return StartsWord(c) || IsAsciiDigit(c) || c == u'$';
}

constexpr bool ContinuesWord(char16_t c)
{
    return ContinuesParameter(c) || c == u'@';
}

/// The keywords and operators by their text: a hash table with linear probing, filled at compile time.
class TTerminalTable {
public:
    constexpr TTerminalTable()
    {
        for (int terminal = 0; terminal < sym::NoSymbol; ++terminal) {
            if (!sym::HasFixedText(terminal))
                continue;
            const std::string_view text = sym::Texts[terminal];
            std::size_t slot = Hash(text.front(), text.back(), text.size());
            while (FSlots[slot] != sym::Eof)
                slot = (slot + 1) % Size;
            FSlots[slot] = static_cast<std::uint8_t>(terminal);
        }
    }

    int Find(std::u16string_view text, int otherwise) const
    {
        const auto sameLetter = [](char16_t written, char known) { return UpCase(written) == known; };
        std::size_t slot = Hash(UpCase(text.front()), UpCase(text.back()), text.size());
        for (; FSlots[slot] != sym::Eof; slot = (slot + 1) % Size) {
            const std::string_view known = sym::Texts[FSlots[slot]];
            if (std::equal(text.begin(), text.end(), known.begin(), known.end(), sameLetter))
                return FSlots[slot];
        }
        return otherwise;
    }

private:
    static constexpr std::size_t Size = 1024;

    static constexpr std::size_t Hash(std::size_t first, std::size_t last, std::size_t length)
    {
        return (first * 131 + last * 17 + length * 59) % Size;
    }

    std::array<std::uint8_t, Size> FSlots{};
};

constexpr TTerminalTable Terminals;

/// Reads one token. Each `Read…` starts at the token's first character and answers its terminal.
class TTokenReader {
public:
    TTokenReader(QStringView source, qsizetype from) : FSource(source), FAt(from) {}

    TSymbol Read()
    {
        SkipBlanksAndComments();
        FStart = FAt;
        const int kind = FAt < FSource.size() ? ReadToken() : sym::Eof;
        return {kind, FStart, FAt - FStart};
    }

private:
    /// 0 behind the end.
    char16_t Char(qsizetype ahead = 0) const { return FAt + ahead < FSource.size() ? FSource.utf16()[FAt + ahead] : 0; }
    std::u16string_view Token() const { return {FSource.utf16() + FStart, static_cast<std::size_t>(FAt - FStart)}; }

    template <class Predicate>
    void SkipWhile(Predicate accepts)
    {
        while (accepts(Char()))
            ++FAt;
    }

    /// A comment stops short at a NUL, which so becomes a token.
    void SkipBlanksAndComments()
    {
        for (SkipWhile(IsBlank);; SkipWhile(IsBlank)) {
            if (Char() == u'-' && Char(1) == u'-') {
                SkipWhile([](char16_t c) { return c != u'\n' && c != 0; });
            } else if (Char() == u'/' && Char(1) == u'*') {
                FAt += 2;
                SkipWhile([this](char16_t c) { return c != 0 && (c != u'*' || Char(1) != u'/'); });
                FAt += Char() == u'*' ? 2 : 0;
            } else {
                return;
            }
        }
    }

    int ReadToken()
    {
        const char16_t c = Char();
        if (UpCase(c) == u'X' && Char(1) == u'\'')
            return ReadBlob();
        if (StartsWord(c)) {
            SkipWhile(ContinuesWord);
            return Terminals.Find(Token(), sym::Ident);
        }
        if (IsAsciiDigit(c) || (c == u'.' && IsAsciiDigit(Char(1))))
            return ReadNumber();
        switch (c) {
        case u'\'': return SkipQuoted() ? sym::StringLiteral : sym::NoSymbol;
        case u'`': return ReadQuotedName(u"");
        case u'"': return ReadQuotedName(u"\n");
        case u'[': return ReadQuotedName(u"\n[");
        case u'?':
        case u':':
        case u'@':
        case u'$': return ReadParameter();
        default: return ReadOperator();
        }
    }

    /// False when the quote is never closed, or holds a NUL, at which SQLite would stop reading.
    bool SkipQuoted()
    {
        const QStringView rest = FSource.sliced(FAt);
        const auto size = QuotedSize(rest);
        FAt += size.value_or(rest.size());
        return size && !rest.first(*size).contains(QChar::Null);
    }

    int ReadQuotedName(std::u16string_view forbidden)
    {
        const bool isName = SkipQuoted() && Token().find_first_of(forbidden, 1) == std::u16string_view::npos;
        return isName ? sym::Ident : sym::NoSymbol;
    }

    int ReadBlob()
    {
        FAt += 2;
        SkipWhile(IsHexDigit);
        const bool isHex = Char() == u'\'';
        SkipWhile([](char16_t c) { return c != u'\'' && c != 0; });
        FAt += Char() == u'\'' ? 1 : 0;
        return isHex ? sym::BlobLiteral : sym::NoSymbol;
    }

    int ReadNumber()
    {
        int kind = sym::IntegerLiteral;
        if (Char() == u'0' && UpCase(Char(1)) == u'X' && IsHexDigit(Char(2))) {
            FAt += 2;
            SkipWhile(IsHexDigit);
        } else {
            kind = ReadDecimal();
        }
        // Newer SQLite reads 1_000 as one number; as a number and an alias it would be written back as 1.
        if (!ContinuesWord(Char()))
            return kind;
        SkipWhile(ContinuesWord);
        return sym::NoSymbol;
    }

    int ReadDecimal()
    {
        SkipWhile(IsAsciiDigit);
        const qsizetype integerEnd = FAt;
        if (Char() == u'.') {
            ++FAt;
            SkipWhile(IsAsciiDigit);
        }
        const qsizetype exponentDigits = Char(1) == u'+' || Char(1) == u'-' ? 2 : 1;
        if (UpCase(Char()) == u'E' && IsAsciiDigit(Char(exponentDigits))) {
            FAt += exponentDigits;
            SkipWhile(IsAsciiDigit);
        }
        return FAt == integerEnd ? sym::IntegerLiteral : sym::FloatingPointLiteral;
    }

    int ReadParameter()
    {
        const bool isNumbered = Char() == u'?';
        ++FAt;
        if (isNumbered)
            SkipWhile(IsAsciiDigit);
        else if (StartsWord(Char()))
            SkipWhile(ContinuesParameter);
        else
            return sym::NoSymbol;
        return sym::BindParam;
    }

    int ReadOperator()
    {
        ++FAt;
        if (const char16_t second = Char(); second == u'=' || second == u'<' || second == u'>' || second == u'|') {
            ++FAt;
            if (const int pair = Terminals.Find(Token(), sym::NoSymbol); pair != sym::NoSymbol)
                return pair;
            --FAt;
        }
        return Terminals.Find(Token(), sym::NoSymbol);
    }

    QStringView FSource;
    qsizetype FAt;
    qsizetype FStart = 0;
};

} // namespace

TSymbol TSQLiteBaseParserScanner::Scan(QStringView source, qsizetype from) const
{
    return TTokenReader(source, from).Read();
}
