#include "lumbra/sql/Tokenizer.h"

#include "lumbra/core/Identifiers.h"
#include "platform/rtl/Exceptions.h"
#include "platform/rtl/Text.h"

namespace {

using enum TTokenType;

constexpr int TokensPerLine = 20;

char16_t At(QStringView text, qsizetype index)
{
    return index < text.size() ? text[index].unicode() : u'\0';
}

template <class Predicate>
qsizetype SkipWhile(QStringView text, qsizetype index, Predicate belongs)
{
    while (index < text.size() && belongs(text[index].unicode()))
        ++index;
    return index;
}

bool IsBlank(char16_t c)
{
    return c == u' ' || c == u'\t' || c == u'\n' || c == u'\r' || c == u'\f';
}

bool IsPredicateSign(char16_t c)
{
    return c == u'<' || c == u'=' || c == u'>' || c == u'|';
}

bool ContinuesWord(char16_t c)
{
    switch (c) {
    case u'\0':
    case u'(':
    case u')':
    case u',':
    case u';':
    case u'-':
    case u'/':
    case u'.': return false;
    default: return !IsBlank(c) && !IsOpeningQuote(c) && !IsPredicateSign(c);
    }
}

bool IsDigitOrDot(char16_t c)
{
    return IsAsciiDigit(c) || c == u'.';
}

qsizetype NumberSize(QStringView text)
{
    if (StartsText(u"0x", text))
        return SkipWhile(text, 2,
                         [](char16_t c) { return IsDigitOrDot(c) || (UpCase(c) >= u'A' && UpCase(c) <= u'F'); });
    const qsizetype end = SkipWhile(text, 0, IsDigitOrDot);
    const qsizetype exponent = end + (At(text, end + 1) == u'+' || At(text, end + 1) == u'-' ? 2 : 1);
    const bool hasExponent = UpCase(At(text, end)) == u'E' && IsAsciiDigit(At(text, exponent));
    return hasExponent ? SkipWhile(text, exponent, IsAsciiDigit) : end;
}

} // namespace

qsizetype CommentSize(QStringView text)
{
    const char16_t first = At(text, 0);
    const char16_t second = At(text, 1);
    if (first == u'-' && second == u'-')
        return SkipWhile(text, 2, [](char16_t c) { return c != u'\r' && c != u'\n'; });
    if (first == u'/' && second == u'/')
        return SkipWhile(text, 2, [](char16_t c) { return c != u'\r' && c != u'\n' && c != u'\t'; });
    if (first != u'/' || second != u'*')
        return 0;
    const qsizetype closing = text.indexOf(u"*/", 2);
    return closing < 0 ? text.size() : closing + 2;
}

std::optional<TTokenScanner::TSpan> TTokenScanner::Next()
{
    SkipBlanksAndComments();
    const char16_t first = At(FRest, 0);
    if (IsOpeningQuote(first))
        return TakeQuoted();
    if (IsPredicateSign(first))
        return Take(ttPredicate, SkipWhile(FRest, 0, IsPredicateSign));
    if (IsAsciiDigit(At(FRest, first == u'.' ? 1 : 0)))
        return Take(ttNumber, NumberSize(FRest));
    switch (first) {
    case u'\0': return std::nullopt;
    case u'(': return Take(ttOpenParen, 1);
    case u')': return Take(ttCloseParen, 1);
    case u',': return Take(ttComma, 1);
    case u';': return Take(ttSemicolon, 1);
    case u'.': return Take(ttDot, 1);
    case u'/': return Take(ttPredicate, 1);
    case u'$':
    case u':':
    case u'?':
    case u'@': return TakeWord(ttParam);
    default: return TakeWord(ttUnknown);
    }
}

void TTokenScanner::SkipBlanksAndComments()
{
    // SQLite passes over a byte-order mark too: scripts put together from files hold them anywhere.
    const auto isSkipped = [](char16_t c) { return IsBlank(c) || c == QChar::ByteOrderMark; };
    for (qsizetype comment = 1; comment > 0; FRest = FRest.sliced(comment)) {
        FRest = FRest.sliced(SkipWhile(FRest, 0, isSkipped));
        comment = CommentSize(FRest);
    }
}

TTokenScanner::TSpan TTokenScanner::Take(TTokenType type, qsizetype size)
{
    return {type, false, std::exchange(FRest, FRest.sliced(size)).first(size)};
}

TTokenScanner::TSpan TTokenScanner::TakeWord(TTokenType type)
{
    return Take(type, SkipWhile(FRest, 1, ContinuesWord));
}

TTokenScanner::TSpan TTokenScanner::TakeQuoted()
{
    const bool isBracket = FRest[0] == u'[';
    const auto size = isBracket && FNoClosingBracket ? std::nullopt : QuotedSize(FRest);
    if (!size) {
        FNoClosingBracket |= isBracket;
        return TakeWord(ttUnknown);
    }
    TSpan span = Take(FRest[0] == u'\'' ? ttLiteral : ttUnknown, *size);
    span.IsQuoted = true;
    return span;
}

QList<TToken> Tokenize(QStringView text)
{
    QList<TToken> tokens;
    for (TTokenScanner scanner(text); const auto span = scanner.Next();)
        tokens.append({span->TokenType, span->IsQuoted, span->Text.toString(), span->Text.begin() - text.begin() + 1,
                       span->Text.size()});
    return tokens;
}

void TTokenizer::SetText(const QString& text)
{
    if (text != FText)
        *this = TTokenizer(text);
}

const QList<TToken>& TTokenizer::Tokens() const
{
    if (!FTokens)
        FTokens = Tokenize(FText);
    return *FTokens;
}

const TToken& TTokenizer::GetTokens(qsizetype index) const
{
    CheckIndex(index, GetTokenCount());
    return Tokens()[index];
}

QString RebuildSQLFromTokens(const QString& text)
{
    QString rebuilt;
    int tokensInLine = 0;
    bool afterDot = false;
    for (TTokenScanner scanner(text); const auto span = scanner.Next(); ++tokensInLine) {
        const bool isDot = span->TokenType == ttDot;
        if (!std::exchange(afterDot, isDot) && !isDot) {
            const bool lineIsFull = tokensInLine > TokensPerLine;
            rebuilt += lineIsFull ? QStringView(CrLf) : u" ";
            if (lineIsFull)
                tokensInLine = 0;
        }
        rebuilt += span->Text;
    }
    return Trim(rebuilt);
}
